/*
 * Runs the making of a task room against a fake engine and checks the requests, the notices and
 * the channel that gets selected. The tests share module state and must run in order, as the last
 * one uses the task that the second leaves unlinked.
 */
import { ENGINE_URL_GLOBAL } from "@shared/origins";
import { render, screen } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { afterAll, expect, it, onTestFinished, vi } from "vitest";
import { type EngineAnswer, startFakeEngine } from "../../core/session/testing/fake-engine";

const engine = await startFakeEngine();
Reflect.set(globalThis, ENGINE_URL_GLOBAL, engine.url);
/**
 * Loaded after the engine's address is set on the global object, so that modules which read it
 * while loading find it.
 */
const { createTaskRoomFromMessage, TaskRoomNoticeToast, taskRoomNotice } = await import(".");
afterAll(engine.stop);

const ROOM = { channelId: "ch_room", slug: "probe-14", state: "open" };
const MESSAGE = { id: "cmsg_2", parentId: "cmsg_1", content: "**Replace** probe 14\nby Thursday" };

/**
 * Answers by the end of the path: the room, then the task, and anything else counts as the bind.
 * What a test does not name succeeds.
 */
function answering(answers: { room?: EngineAnswer; task?: EngineAnswer; bind?: EngineAnswer }) {
  const room = { json: { room: ROOM } };
  engine.answer(({ path }) => {
    if (path.endsWith("/task-room")) return answers.room ?? room;
    return path.endsWith("/tasks")
      ? (answers.task ?? { json: { data: { id: "t1", taskKey: "TASK-7" } } })
      : (answers.bind ?? room);
  });
}
const requested = () => engine.requests.map(({ method, path }) => `${method} ${path.replace(/^\/api\//, "")}`);

function watchSelected() {
  const onSelect = vi.fn();
  const listener = (event: Event) => event instanceof CustomEvent && onSelect(event.detail.slug);
  window.addEventListener("qor:select-channel", listener);
  // Without this the listener would outlive its test and also hear the next one's events.
  onTestFinished(() => window.removeEventListener("qor:select-channel", listener));
  return onSelect;
}

it("opens a room with one task, however often it is pressed", async () => {
  answering({});
  const onSelect = watchSelected();
  // The second call starts while the first still waits for its room, and returns without a
  // request.
  await Promise.all([createTaskRoomFromMessage("lab", MESSAGE), createTaskRoomFromMessage("lab", MESSAGE)]);
  expect(requested()).toEqual([
    "POST channels/lab/messages/cmsg_2/task-room",
    "POST crewline/tasks",
    "PUT task-rooms/probe-14/bind",
  ]);
  // The title is the first line without its markup, while the description keeps the whole text and
  // names the parent cmsg_1 as the origin.
  expect(JSON.parse(engine.requests[1]?.body ?? "")).toEqual({
    title: "Replace probe 14",
    description: "**Replace** probe 14\nby Thursday\n\norigin: lab/cmsg_1",
  });
  expect(onSelect.mock.calls).toEqual([["probe-14"]]);
  expect(taskRoomNotice.getState().notice).toBeNull();

  answering({ room: { json: { room: { ...ROOM, cwlTaskId: "t1" } } } });
  await createTaskRoomFromMessage("lab", MESSAGE);
  // The record of requests starts afresh with each answering call, so 1 counts this run alone: the
  // room came with a task, and nothing was made or linked.
  expect(engine.requests).toHaveLength(1);
});

it("says what failed and offers the room that is there", async () => {
  const onSelect = watchSelected();
  render(<TaskRoomNoticeToast />);
  answering({ room: { status: 400 } });
  await createTaskRoomFromMessage("lab", MESSAGE);
  expect(await screen.findByText("A task room can't be created from a message inside another task room.")).toBeTruthy();
  // No room was made, so there is none to offer.
  expect(screen.queryByRole("button", { name: "Open room" })).toBeNull();

  answering({ task: { status: 503, json: { error: { code: "down", message: "Boards are closed" } } } });
  await createTaskRoomFromMessage("lab", MESSAGE);
  expect(await screen.findByText(/Crewline API 503 .* — Boards are closed\. You can link one/)).toBeTruthy();

  // The task is made but the link is refused, which leaves TASK-7 stored for this room.
  answering({ bind: { status: 409, json: { code: "bind_conflict" } } });
  await createTaskRoomFromMessage("lab", MESSAGE);
  expect(await screen.findByText(/^TASK-7 was created in Crewline but could not be linked/)).toBeTruthy();
  await userEvent.click(screen.getByRole("button", { name: "Open room" }));
  expect(onSelect).toHaveBeenCalledWith("probe-14");
  expect(screen.queryByTestId("task-room-notice")).toBeNull();
});

it("links a task that was left over instead of making a second one", async () => {
  answering({});
  await createTaskRoomFromMessage("lab", MESSAGE);
  // No request goes to the task boards, since the stored task is used.
  expect(requested()).toEqual(["POST channels/lab/messages/cmsg_2/task-room", "PUT task-rooms/probe-14/bind"]);
});

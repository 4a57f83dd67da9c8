/*
 * Runs the task notice poll against a fake engine and a fake host, with the real store of watch
 * events in between. A test sets the engine's answers, awaits one or more polls and then looks at
 * the stored events, the calls to the host or the requests made. Engine and modules are shared by
 * all tests, so the state they keep is reset before each one.
 */
import { waitFor } from "@testing-library/react";
import { afterAll, beforeEach, expect, it, vi } from "vitest";
import { startFakeEngine } from "../../../core/session/testing/fake-engine";
import { installFakeHost } from "../../../core/session/testing/fake-host";

const engine = await startFakeEngine();
vi.stubGlobal("qorEngineUrl", engine.url);
afterAll(() => engine.stop());
/**
 * Static imports would run before the global above is set; these load with the engine's address
 * already in place.
 */
const { clearUserAuth } = await import("../../../core/session");
const { createTaskNoticePoll } = await import("./poll-task-notices");
const { getWatchedTask, listWatchedTaskIds, listWatchEvents, pushWatchEvent, setOpenCrewlineTask, watchCrewlineTask } =
  await import("../../../crewline");

/**
 * Good for minutes 0 to 59; the tests rely on the order of the times, not on the date.
 */
const at = (minute: number) => `2026-03-10T09:${String(minute).padStart(2, "0")}:00.000Z`;
/**
 * `more` is spread last, so a test can replace any of the defaults.
 */
const notification = (id: string, minute: number, more = {}) => ({
  id,
  type: "comment",
  title: "**Mast**",
  message: "ready",
  taskId: "task-1",
  createdAt: at(minute),
  ...more,
});

const notifyCrewline = vi.fn(async () => ({ ok: true as const }));
/**
 * Each call starts with an empty memory of handled ids, while the time mark and the events are
 * stored outside the poll and outlive it.
 */
const newPoll = () => createTaskNoticePoll(() => false);
const shown = () => listWatchEvents().map(({ id }) => id);

beforeEach(() => {
  // The plain host has to be in place before the sign-out: with one that has keepText, watched
  // tasks outlive clearUserAuth, as a test below shows, and would leak into the next test.
  installFakeHost({ notifyCrewline });
  clearUserAuth();
  setOpenCrewlineTask(null);
  notifyCrewline.mockClear();
});

it("announces what comes after the first poll, each once", async () => {
  const poll = newPoll();
  const first = notification("1", 1);
  engine.answer([{ json: { data: [first] } }]);
  await poll();
  // The first poll sets the mark to minute 1 and tells nothing.
  expect(shown()).toEqual([]);

  const change = notification("3", 3, { type: "status_change", metadata: { to: "in_review" } });
  engine.answer([{ json: { data: [change, notification("2", 2), first] } }]);
  await poll();
  // A repeat of the poll, so that anything told twice would show up below.
  await poll();
  expect(shown()).toEqual(["n:3", "n:2"]);
  // The host hears the older notice first although the engine listed it last. It gets neither the
  // notification's id nor its time, and markup is gone from the snippet but not from the title.
  expect(notifyCrewline.mock.calls).toEqual([
    [{ taskId: "task-1", taskKey: undefined, title: "**Mast**", kind: "inbox", snippet: "Mast — ready" }],
    [{ taskId: "task-1", taskKey: undefined, title: "**Mast**", kind: "status", status: "in_review" }],
  ]);
});

it("keeps no words of a comment that was deleted", async () => {
  const poll = newPoll();
  engine.answer([{ json: { data: [] } }, { json: { data: [notification("1", 1, { message: "Otto is ill" })] } }]);
  await poll();
  await poll();
  // Same id and same time, so this is no news for the poll; the stored words change because known
  // events are told anew.
  engine.answer([{ json: { data: [notification("1", 1, { message: "Jonas wrote a comment." })] } }]);
  await poll();
  expect(listWatchEvents()).toMatchObject([{ id: "n:1", snippet: "Mast — Jonas wrote a comment." }]);
});

it("takes an empty first answer for the baseline, and so announces the first notification ever", async () => {
  const poll = newPoll();
  // The empty answer still stores a mark of 1 instead of 0, so the second poll is not taken for a
  // first one.
  engine.answer([{ json: { data: [] } }, { json: { data: [notification("1", 1)] } }]);
  await poll();
  await poll();
  expect(shown()).toEqual(["n:1"]);
});

it("says nothing about the task on screen and marks its notification read", async () => {
  const poll = newPoll();
  engine.answer([{ json: { data: [] } }]);
  await poll();
  setOpenCrewlineTask("task-1");
  engine.answer([{ json: { data: [notification("1", 1)] } }]);
  await poll();
  // The poll does not wait for the request that marks a notification read, so the test has to.
  await waitFor(() => expect(engine.requests.at(-1)).toMatchObject({ method: "PATCH" }));
  expect(engine.requests.at(-1)?.path).toBe("/api/crewline/notifications/1/read");
  expect(shown()).toEqual([]);
});

it("looks through the watched tasks where the boards have no notifications", async () => {
  watchCrewlineTask({ id: "task-1", taskKey: "TASK-7", title: "Mast", status: "todo" });
  let comments: object[] = [];
  engine.answer(({ path }) => {
    // This status makes the poll turn from the feed to the watched tasks within the same run.
    if (path.includes("/notifications")) return { status: 501 };
    if (path.endsWith("/tasks")) return { json: { data: [{ id: "task-1", title: "Mast", status: "in_progress" }] } };
    return { json: { data: comments } };
  });
  const poll = newPoll();
  await poll();
  expect(listWatchEvents()).toMatchObject([{ kind: "status", status: "in_progress", title: "Mast" }]);

  // The newer comment, at minute 9, is from a human and is passed over; the agent's at minute 8 is
  // the one told.
  comments = [
    { authorType: "human", authorName: "Ines", content: "?", createdAt: at(9) },
    { authorType: "agent", authorName: "Solder", content: "## Done\n- *all* of it", createdAt: at(8) },
  ];
  await poll();
  await poll();
  expect(listWatchEvents()).toHaveLength(2);
  expect(listWatchEvents()[0]).toMatchObject({ kind: "agent_comment", agentName: "Solder", snippet: "Done all of it" });
  // Three polls but one request to the feed: after the refusal this poll does not ask there again.
  expect(engine.requests.filter(({ path }) => path.includes("/notifications"))).toHaveLength(1);
});

it("leaves nothing of the tasks to the next user", () => {
  watchCrewlineTask({ id: "task-1", title: "Secret" });
  pushWatchEvent({ taskId: "task-1", kind: "inbox", ts: 1 });
  // Written by hand, since no poll runs in this test that would leave a mark.
  localStorage.setItem("qor:cwlNotifHwm", "5");
  clearUserAuth();
  expect(shown()).toEqual([]);
  expect(Object.keys(localStorage).filter((key) => key.startsWith("qor:cwl"))).toEqual([]);
});

it("tells a user whose session had run out what came meanwhile, where the host keeps things for each user", async () => {
  installFakeHost({ notifyCrewline, keepText: async () => ({ ok: true }) });
  engine.answer([{ json: { data: [notification("before", 1)] } }]);
  // Makes a poll and runs it at once, which puts the mark at minute 1.
  await newPoll()();
  watchCrewlineTask({ id: "task-1", title: "Mast" });
  clearUserAuth();
  engine.answer([{ json: { data: [notification("meanwhile", 2), notification("before", 1)] } }]);
  // This poll has handled nothing yet, so the mark kept through the sign-out must do the work:
  // minute 2 lies above it and minute 1 does not. Had the mark been lost, this would count as a
  // first poll and tell nothing.
  await newPoll()();
  expect(shown()).toEqual(["n:meanwhile"]);
  expect(listWatchedTaskIds()).toEqual(["task-1"]);
});

it("follows the forty tasks that were added last, and tells the boards of each once", async () => {
  engine.answer([{}]);
  // Adds 41 tasks, 0 to 40, one more than are kept, so task-0 drops out.
  for (let at = 0; at <= 40; at += 1) watchCrewlineTask({ id: `task-${at}` }, { arm: true });
  // Adding a task again fills in the title, keeps the lastCommentTs of 1 and must not tell the
  // boards a second time.
  watchCrewlineTask({ id: "task-40", title: "Mast" });
  expect(listWatchedTaskIds()).toHaveLength(40);
  expect(getWatchedTask("task-0")).toBeUndefined();
  expect(getWatchedTask("task-40")).toMatchObject({ title: "Mast", lastCommentTs: 1 });
  const told = () => engine.requests.filter(({ path }) => path.endsWith("/task-40/watchers"));
  await waitFor(() => expect(told()).toHaveLength(1));
});

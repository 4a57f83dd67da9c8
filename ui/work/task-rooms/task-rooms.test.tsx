/*
 * Tests the task room rules and the panel against a fake engine, so requests and parsing run as in
 * the app. The rules are called directly with rooms that came through `getTaskRoom`. The panel
 * tests set answers with `serve`, work the buttons as a user would, and then read both the screen
 * and the requests the engine has recorded. The engine is shared by the whole file, so each test
 * sets its own answers first.
 */
import { ENGINE_URL_GLOBAL } from "@shared/origins";
import { fireEvent, render, screen, within } from "@testing-library/react";
import { afterAll, expect, it } from "vitest";
import { type EngineAnswer, startFakeEngine } from "../../core/session/testing/fake-engine";

const engine = await startFakeEngine();
// The address must be on the global before the modules under test load, in case one reads it while
// loading. That is why they come through `await import`; static imports would run before this
// line.
Reflect.set(globalThis, ENGINE_URL_GLOBAL, engine.url);
const { TaskRoomPanel } = await import("./task-room-panel");
const { latestTaskRoomRun, TASK_ROOM_OUTCOMES, taskRoomRunHealth, validateTaskRoomClose } = await import(
  "./task-room-rules"
);
const { getTaskRoom } = await import("../../channels");
const { parseCrewlineRun } = await import("../../crewline");
afterAll(engine.stop);

const ROOM = { channelId: "ch_1", slug: "probe-14", name: "Replace probe 14", state: "open" };
/**
 * Goes through the real parser, so a run without `startedAt` has the shape the app would give it.
 */
const run = (id: string, status: string, startedAt?: string) =>
  parseCrewlineRun({ id, status, startedAt, agentName: "Solder" });

/**
 * Lets `getTaskRoom` build the room, so odd field values are normalised before a rule sees them.
 */
const roomWith = async (fields: object) => {
  engine.answer([{ json: { ...ROOM, ...fields } }]);
  const answer = await getTaskRoom("probe-14");
  if (!answer.ok) throw new Error(answer.message);
  return answer.room;
};

function serve(answers: Record<string, EngineAnswer>) {
  engine.answer(({ method, path }) => {
    // Keys are prefixes of "METHOD path", and the first match in order wins: "GET
    // /api/task-rooms/" answers for any slug. A request that no key fits gets a 404.
    const key = Object.keys(answers).find((known) => `${method} ${path}`.startsWith(known));
    return (key && answers[key]) || { status: 404 };
  });
}
/**
 * `findByRole` waits for the button to appear, so a press right after `render` also waits for the
 * room to load.
 */
const press = async (name: string) => fireEvent.click(await screen.findByRole("button", { name }));

it("judges a room by its linked run, else by the latest", async () => {
  // "r1" wins as the latest: "2026-02" sorts after "2026-01", and "r3" has no start. Its
  // "succeeded" then reads as finished but not verifiable.
  const runs = [run("r1", "succeeded", "2026-02"), run("r2", "failed", "2026-01"), run("r3", "running")];
  const open = await roomWith({ cwlTaskId: "t1" });
  expect(taskRoomRunHealth(open, latestTaskRoomRun(open, runs))).toBe("finished_unverifiable");
  const linked = await roomWith({ cwlTaskId: "t1", cwlRunId: "gone" });
  expect(taskRoomRunHealth(linked, latestTaskRoomRun(linked, runs))).toBe("no_run");
});

it("refuses to close a room as what nobody can confirm", async () => {
  const room = await roomWith({ cwlTaskId: "t1", isMember: 0, isPrivate: "true" });
  // Neither 0 nor the text "true" is taken for true.
  expect(room).toMatchObject({ isMember: false, isPrivate: false });
  expect(validateTaskRoomClose(room, "verified", "Done")).toBe("Link a completed Crewline run first.");
  // With its outer spaces this is 4002 characters; trimmed it is 4000 and just fits.
  expect(validateTaskRoomClose(room, "failed", ` ${"x".repeat(4000)} `)).toBeNull();
  expect(validateTaskRoomClose(room, "failed", "x".repeat(4001))).toBe("Keep the summary under 4000 characters.");
});

it("links the task that it has made before instead of making a second one", async () => {
  // The task is made but the PUT that links it fails, which leaves a task without a room.
  serve({
    "GET /api/task-rooms/": { json: { room: ROOM } },
    "POST /api/crewline/tasks": { json: { data: { id: "task_1234", taskKey: "TASK-7" } } },
    "PUT /api/task-rooms/": { status: 500 },
  });
  render(<TaskRoomPanel slug="probe-14" />);
  await press("Create and link a task");
  expect(await screen.findByText(/^TASK-7 was created but could not be linked\./)).toBeTruthy();
  // Copied before `serve` is called again. The sum below counts rightly only if the engine starts
  // its record anew there; otherwise the first POST would appear twice.
  const before = engine.requests.map(({ method, path }) => `${method} ${path}`);
  // Now the PUT succeeds and no answer is set for making a task, so a second POST would get a 404.
  serve({ "PUT /api/task-rooms/": { json: { room: { ...ROOM, cwlTaskId: "task_1234" } } } });
  await press("Create and link a task");
  expect(await screen.findByText("Loading task…")).toBeTruthy();
  const all = [...before, ...engine.requests.map(({ method, path }) => `${method} ${path}`)];
  expect(all.filter((request) => request === "POST /api/crewline/tasks")).toHaveLength(1);
  // The failed attempt to link and the repeated one.
  expect(all.filter((request) => request.startsWith("PUT"))).toHaveLength(2);
});

it("closes a room with an outcome and a summary, and then offers nothing more", async () => {
  serve({
    "GET /api/task-rooms/": { json: { room: ROOM } },
    "POST /api/task-rooms/": { json: { room: { ...ROOM, state: "closed", outcome: "failed" } } },
  });
  // Opens the panel and its dialog from scratch; `leave` unmounts both, as going elsewhere in the
  // app would.
  const open = async () => {
    const { unmount } = render(<TaskRoomPanel slug="probe-14" />);
    await press("Close task room");
    return { leave: unmount, dialog: within(await screen.findByRole("dialog")) };
  };
  const { leave, dialog } = await open();
  // `ROOM` has no linked task, so this outcome is refused.
  expect(dialog.getByRole<HTMLInputElement>("radio", { name: /^Verified/ }).disabled).toBe(true);
  expect(dialog.getAllByRole("radio")).toHaveLength(TASK_ROOM_OUTCOMES.length);
  fireEvent.click(dialog.getByRole("radio", { name: /^Failed/ }));
  const send = dialog.getByRole<HTMLButtonElement>("button", { name: "Close room" });
  // An outcome alone is not enough while the summary is empty.
  expect(send.disabled).toBe(true);
  fireEvent.change(dialog.getByRole("textbox"), { target: { value: " No spare probes " } });
  // A look elsewhere leaves the summary.
  leave();
  const { dialog: again } = await open();
  // Chosen again because only the summary outlives the dialog.
  fireEvent.click(again.getByRole("radio", { name: /^Failed/ }));
  fireEvent.click(again.getByRole("button", { name: "Close room" }));
  expect(await screen.findByText("Closed · Failed")).toBeTruthy();
  const sent = engine.requests.find(({ method }) => method === "POST");
  // The summary was typed with outer spaces and is sent without them.
  expect(JSON.parse(sent?.body ?? "")).toEqual({ outcome: "failed", summary: "No spare probes" });
  expect(screen.queryByRole("button", { name: "Close task room" })).toBeNull();
});

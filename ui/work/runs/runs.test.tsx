/*
 * Tests the loading of a run, the control over it, the answers to workflows and the parsers and
 * pollers beneath, mostly against a fake engine. serve maps the end of a path to an answer, and
 * control and run build the bodies. Where the engine has to move on during a test, the answers
 * read a variable that the test or an earlier request changes.
 */
import { ENGINE_URL_GLOBAL } from "@shared/origins";
import { act, fireEvent, render, screen, waitFor, within } from "@testing-library/react";
import { afterAll, afterEach, beforeEach, expect, it, vi } from "vitest";
import { type EngineRequest, startFakeEngine } from "../../core/session/testing/fake-engine";

const engine = await startFakeEngine();
// The address must be set before the modules below are loaded. Static imports would run ahead of
// this line, so they are imported dynamically.
Reflect.set(globalThis, ENGINE_URL_GLOBAL, engine.url);
const { RunRecordLoader } = await import("./run-record-loader");
const user = await import("../../core/session/user-auth");
const { createControlPoller } = await import("./control/control-poller");
const { parseRunControlState } = await import("./control/run-control-state");
const { createCaptureDriver } = await import("./screen/capture-driver");
const { fetchFrameContent, parseCaptureAnswer } = await import("./screen/capture-answer");
afterAll(engine.stop);
// Put back here and not in the test itself, so that a test that fails halfway doesn't leave its
// fake clock to the next.
afterEach(() => void vi.useRealTimers());

/**
 * The given fields come last and win, so control({ epoch: -1 }) is a good state with a single
 * fault.
 */
const control = (fields: object = {}) => ({
  control: {
    ...{ run_id: "A", supported: true, status: "agent_active", control_owner: "agent", held_by_caller: false },
    ...{ epoch: 3, taken_on_this_run: true, can_control: true },
    ...fields,
  },
});
const run = (id: string, fields: object = {}) => ({ run: { id, goal: `Goal of ${id}`, status: "running", ...fields } });

// Each test starts as a plain user; those about workflow answers make themselves administrators.
beforeEach(() => {
  user.clearUserAuth();
  user.setUserData({ id: "usr_1", name: "Ines", email: "ines@weather.example", role: "user" });
});

/** Answers by the end of the path; what isn't named is not there. */
const serve = (answers: Record<string, (request: EngineRequest) => object>) =>
  engine.answer((request) => {
    // The first name that fits wins, so no name may be the ending of another in the same test.
    // "/runs/A" doesn't catch "/flows/runs/A/answer", which ends otherwise.
    const end = Object.keys(answers).find((name) => request.path.endsWith(name));
    const answer = end && answers[end]?.(request);
    // The same object is the body and the settings of the answer: { status: 409 } sets the HTTP
    // status, while the status of a run lies deeper, inside run, and doesn't.
    return answer ? { json: answer, ...answer } : { status: 404 };
  });

it("shows a run without readable times, and after a late answer still the run of this address", async () => {
  let resolve = (_: Response) => {};
  // Holds back the answer for run A until run B is on screen.
  const promise = new Promise<Response>((answer) => {
    resolve = answer;
  });
  const realFetch = globalThis.fetch;
  vi.stubGlobal("fetch", (input: string, init?: RequestInit) =>
    String(input).endsWith("/runs/A") ? promise : realFetch(input, init),
  );
  // B has failed but still names a current step, which must not be shown as what happens now.
  serve({ "/runs/B": () => run("B", { status: "failed", current_step: { step_number: 5, tool_name: "web_search" } }) });
  const { rerender } = render(<RunRecordLoader runId="A" />);
  rerender(<RunRecordLoader runId="B" />);
  expect(await screen.findByText("Goal of B")).toBeTruthy();
  resolve(Response.json(run("A")));
  // Lets everything that waits for the late answer run first; otherwise A would be missing merely
  // because nothing had happened yet.
  await act(async () => {
    await promise;
  });
  vi.unstubAllGlobals();
  expect(screen.queryByText("Goal of A")).toBeNull();
  expect(screen.queryByText(/^Now/)).toBeNull();
  expect(screen.getByText("Failed")).toBeTruthy();
});

it("keeps the record when a refresh has no answer, and takes it away when the run is gone", async () => {
  serve({ "/runs/A": () => run("A", { status: "completed" }) });
  render(<RunRecordLoader runId="A" />);
  await screen.findByText("Goal of A");
  // A dropped connection gives a reading with status 0, which leaves the record in place. The 404
  // further down is an answer without a run, and that takes the record away.
  engine.answer(() => "drop");
  fireEvent.click(screen.getByRole("button", { name: "Refresh" }));
  await waitFor(() => expect(engine.requests.length).toBeGreaterThan(0));
  expect(screen.getByText("Goal of A")).toBeTruthy();
  engine.answer([{ status: 404 }]);
  // The first refresh must be over before the second click, or the button would still be busy.
  await waitFor(() => expect(screen.getByRole("button", { name: "Refresh" }).ariaBusy).toBeNull());
  fireEvent.click(screen.getByRole("button", { name: "Refresh" }));
  expect(await screen.findByText("You don't have access to this run, or it no longer exists.")).toBeTruthy();
});

it("takes control of a run and hands it back with the state that was seen", async () => {
  // The epochs run 3, 4, 5: the first state has 3, taking gives 4, and handing back answers with
  // the epoch it was sent plus one.
  const held = control({ status: "human_control", held_by_caller: true, epoch: 4 });
  let answer: object = control();
  // A write also changes what later readings of "/control" give, so a reading after it agrees with
  // it.
  serve({
    "/runs/A": () => run("A"),
    "/control": () => answer,
    "/take": () => (answer = held),
    "/release": ({ body }) => (answer = control({ status: "handback_pending", epoch: JSON.parse(body).epoch + 1 })),
  });
  render(<RunRecordLoader runId="A" />);
  const block = within(await screen.findByRole("region", { name: "Control" }));
  fireEvent.click(block.getByRole("button", { name: "Take control" }));
  expect(await block.findByText("Held by you")).toBeTruthy();
  expect(screen.getByText(/The agent is paused/)).toBeTruthy();
  fireEvent.click(await block.findByRole("button", { name: "Hand back" }));
  expect(await block.findByText(/^Hand-back pending/)).toBeTruthy();
  const release = engine.requests.find(({ path }) => path.endsWith("/release"));
  // 4 comes from the answer to taking; the 3 of the first reading would mean that an old state was
  // sent.
  expect(JSON.parse(release?.body ?? "")).toEqual({ epoch: 4 });
});

it("says once why control was refused", async () => {
  // With can_control null the button can still be clicked. "/take" isn't named here, so it answers
  // 404 and the refusal appears. It is both the reason and the note, and the view must show it
  // once.
  serve({ "/runs/A": () => run("A"), "/control": () => control({ can_control: null }) });
  render(<RunRecordLoader runId="A" />);
  fireEvent.click(await screen.findByRole("button", { name: "Take control" }));
  expect(await screen.findAllByText(/Only the person who started this run/)).toHaveLength(1);
  expect(screen.getByRole<HTMLButtonElement>("button", { name: "Take control" }).disabled).toBe(true);
});

// One fault in each row: an epoch that is negative, broken or a string, a status that isn't known,
// and a run_id that is no string.
it.each([{ epoch: -1 }, { epoch: 1.5 }, { epoch: "3" }, { status: "paused" }, { run_id: 1 }])(
  "a state of control with %j cannot be read",
  (fault) => expect(parseRunControlState(control(fault))).toBeNull(),
);

it("never shows a state of control that is older than a write or than a later reading", async () => {
  // The open readings in the order they began, so that the test can answer them in another order.
  const open: ((state: ReturnType<typeof parseRunControlState>) => void)[] = [];
  const shown: number[] = [];
  const poller = createControlPoller({
    read: () => new Promise((answer) => open.push((state) => answer(state ?? "hidden"))),
    apply: (state) => state !== "hidden" && shown.push(state.epoch),
    onRunFinished: () => {},
  });
  const at = (epoch: number) => parseRunControlState(control({ epoch }));
  const reads = [poller.tick(), poller.refresh()];
  // A tick while readings are under way begins none, so there are still two.
  void poller.tick();
  expect(open).toHaveLength(2);
  // The later reading answers first, with epoch 2. The earlier one then brings epoch 1 and must be
  // dropped.
  open[1]?.(at(2));
  await reads[1];
  open[0]?.(at(1));
  await reads[0];
  const late = poller.refresh();
  // The write ends while the third reading is under way, so that reading is out of date although
  // it is the newest. Epoch 5 isn't in the list either: writeDone doesn't call apply, and whoever
  // writes shows the state itself.
  poller.writeDone(at(5));
  open[2]?.(at(2));
  await late;
  expect(shown).toEqual([2]);
});

// An id with 41 characters after "frame_", a time that can't be read and an unknown state are all
// errors. A wait is rounded up, 12.2 to 13, and cut to 300 at most, as 9000 shows.
it.each([
  [{ state: "ready", frame: { id: `frame_${"x".repeat(41)}`, created_at: "2026-01-01" } }, { error: 200 }],
  [{ state: "ready", frame: { id: "frame_1", created_at: "soon" } }, { error: 200 }],
  [{ state: "rate_limited", retry_after_s: 12.2 }, { retryAfterS: 13 }],
  [{ state: "rate_limited", retry_after_s: 9000 }, { retryAfterS: 300 }],
  [{ state: "asleep" }, { error: 200 }],
])("reads the capture %j", (body, answer) => expect(parseCaptureAnswer(200, body)).toMatchObject(answer));

it("gives up a picture that grows too large while it still comes", async () => {
  let megabytes = 0;
  // Gives one mebibyte at each pull, nine in all. A stream has no length given beforehand, so the
  // size shows only by counting what comes.
  const pieces = new ReadableStream({
    pull(picture) {
      picture.enqueue(new Uint8Array(2 ** 20));
      if (++megabytes === 9) picture.close();
    },
  });
  const fetching = vi.spyOn(globalThis, "fetch").mockResolvedValue(new Response(pieces));
  expect(await fetchFrameContent("A", "frame_1")).toBe("failed");
  // Fewer than nine pulls prove that the reading was broken off on the way and not judged at the
  // end.
  expect(megabytes).toBeLessThan(9);
  fetching.mockRestore();
});

it("waits longer after each failed capture, and follows one under way only while somebody looks", async () => {
  vi.useFakeTimers();
  let state = "capture_failed";
  let isWatched = true;
  const capture = vi.fn(async () => parseCaptureAnswer(200, { state }));
  const messages: (string | null)[] = [];
  const driver = createCaptureDriver({
    ...{ capture, loadImage: async () => "gone", recheckRun: async () => true, onRunFinished: () => {} },
    ...{ apply: ({ message }) => messages.push(message), isWatched: () => isWatched },
  });
  // Goes on second by second with a tick after each, and counts only the captures of this stretch.
  const capturesWithin = async (seconds: number) => {
    capture.mockClear();
    for (let second = 0; second < seconds; second++) {
      await vi.advanceTimersByTimeAsync(1000);
      await driver.tick();
    }
    return capture.mock.calls.length;
  };
  await driver.refresh();
  // The clock of the computer is put right, which lets nobody wait for an hour.
  vi.setSystemTime(Date.now() - 3_600_000);
  // The stretches follow on one another. After the first failure six seconds stay quiet and the
  // seventh captures; after the second it takes fourteen, thirteen quiet and one with a capture.
  // The wait has doubled.
  expect([await capturesWithin(6), await capturesWithin(1), await capturesWithin(13), await capturesWithin(1)]).toEqual(
    [0, 1, 0, 1],
  );
  state = "capture_in_progress";
  await driver.refresh();
  expect(messages.at(-1)).toBe("Capturing…");
  capture.mockClear();
  // No tick is called from here on, so the capture within these three seconds comes from a timer
  // of the driver's own.
  await vi.advanceTimersByTimeAsync(3000);
  expect(capture).toHaveBeenCalledTimes(1);
  isWatched = false;
  // A whole minute brings no further capture once nobody looks.
  await vi.advanceTimersByTimeAsync(60_000);
  expect(capture).toHaveBeenCalledTimes(1);
});

it("lets an administrator answer what a workflow asks, and says when somebody was quicker", async () => {
  user.setUserData({ id: "usr_1", name: "Ada", email: "ada@weather.example", role: "admin" });
  // The first sending meets a 409 and the first loading of the question a 500; the test turns both
  // off in its course.
  let isAnswered = true;
  let isDown = true;
  const steps = [{ id: "s1", status: "awaiting_input", output_text: "Shall I text them?" }];
  serve({
    "/runs/A": () => run("A", { status: "awaiting_input" }),
    "/executions/A": () => (isDown ? { status: 500 } : { steps }),
    "/flows/runs/A/answer": () => (isAnswered ? { status: 409 } : {}),
  });
  const { unmount } = render(<RunRecordLoader runId="A" />);
  await screen.findByText("Could not load what the flow asks.");
  isDown = false;
  fireEvent.click(screen.getByRole("button", { name: "Retry" }));
  fireEvent.change(await screen.findByRole("textbox", { name: "Answer" }), { target: { value: " yes\u0007 " } });
  // Looks something up first.
  unmount();
  // Nothing is typed after this second mounting, so what is sent at the end can only be the kept
  // draft.
  render(<RunRecordLoader runId="A" />);
  const question = within(await screen.findByRole("region", { name: "Question" }));
  question.getByText("Shall I text them?");
  const box = question.getByRole("textbox", { name: "Answer" });
  fireEvent.click(question.getByRole("button", { name: "Send answer" }));
  await question.findByText("Already answered (or no longer awaiting input).");
  isAnswered = false;
  // Sends again from the same box: the refusal has left the text there, as only a success empties
  // it.
  fireEvent.keyDown(box, { key: "Enter", ctrlKey: true });
  await question.findByText("Answer sent — resuming the flow…");
  // The last request is taken, because the refused one went to the same path. The body shows that
  // the spaces and the control character are gone.
  expect(engine.requests.findLast(({ path }) => path.endsWith("/answer"))?.body).toBe('{"value":"yes"}');
});

it("still shows what an administrator was writing when somebody else answers a workflow", async () => {
  user.setUserData({ id: "usr_1", name: "Ada", email: "ada@weather.example", role: "admin" });
  // Stands for the run and for its step, so one assignment ends the waiting in both.
  let status = "awaiting_input";
  serve({
    "/runs/C": () => run("C", { status }),
    "/executions/C": () => ({ steps: [{ id: "s1", status, output_text: "Shall I text them?" }] }),
  });
  render(<RunRecordLoader runId="C" />);
  fireEvent.change(await screen.findByRole("textbox", { name: "Answer" }), { target: { value: "Only Otto" } });
  status = "running";
  // Brings a new record of the run, which makes FlowAnswer read the question again. No step waits
  // any more, so the draft moves from the form into the note.
  fireEvent.click(screen.getByRole("button", { name: "Refresh" }));
  await screen.findByText("The question was answered. Not sent: Only Otto");
});

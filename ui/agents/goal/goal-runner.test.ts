/*
 * Runs the goal loop against a real chat thread while the evaluator's verdicts are scripted,
 * mostly by a fake engine. The start helper wires the two together: a mocked send supplies how
 * each turn ends, the end of the run starts a check, and an unmet verdict leads to another send.
 * The engine's address is put on the global object before the thread and the runner are imported,
 * which is why those two imports are dynamic.
 */
import { ENGINE_URL_GLOBAL } from "@shared/origins";
import { waitFor } from "@testing-library/react";
import { afterAll, expect, it, vi } from "vitest";
import { type EngineAnswer, startFakeEngine } from "../../core/session/testing/fake-engine";

const engine = await startFakeEngine();
Reflect.set(globalThis, ENGINE_URL_GLOBAL, engine.url);
const { ChatThread } = await import("../chat-thread");
const { GoalRunner } = await import("./goal-runner");
afterAll(engine.stop);

const FINISH = 'data: {"type":"finish"}\n\n';
const HOST_RUNS = JSON.stringify({ code: "dedicated_host_no_reply", reason: "still_running" });

/** A thread whose turns end as given, with a goal that is checked after each. */
function start(turn: () => Promise<Response> = async () => new Response(FINISH)) {
  const thread = new ChatThread([]);
  const runner = new GoalRunner(thread);
  const send = vi.fn(turn);
  // Holds the check started by the latest run end. It is handed out through a function, because a
  // plain property would stay the promise that was resolved at the start.
  let checked: Promise<void> = Promise.resolve();
  thread.connect({
    send,
    onRunEnd: (reply) => {
      checked = runner.afterRun(reply);
    },
  });
  const begin = (condition: string) => {
    // The goal has to be set before the message goes out, since a run that ends without a goal is
    // not checked.
    runner.setGoal(condition);
    thread.send(condition);
  };
  return { thread, runner, send, begin, checked: () => checked };
}

it("goes on until the goal is met, and tells the agent why it is not", async () => {
  const answers: EngineAnswer[] = [
    { json: { met: false, reason: "No test ran." } },
    { json: { met: true, reason: "" } },
  ];
  engine.answer(answers);
  const { thread, runner, begin } = start();
  begin("tests pass");
  await waitFor(() => expect(runner.state.getState()).toMatchObject({ active: false, turns: 1, reason: "Goal met." }));
  // The first user message is the condition itself, so the runner's follow-up is the second.
  const said = thread.state.getState().messages.filter(({ role }) => role === "user");
  expect(said[1]?.parts).toMatchObject([{ text: expect.stringMatching(/\n\nEvaluator feedback: No test ran\.$/) }]);
});

it("gives up after twelve turns", async () => {
  engine.answer(() => ({ json: { met: false, reason: "No." } }));
  const { runner, begin, send } = start();
  begin("the moon is blue");
  await waitFor(() => expect(runner.state.getState().reason).toBe("Goal stopped. Stopped after 12 turns. No."));
  // One send comes from begin and eleven are follow-ups; the twelfth unmet check ends the goal
  // instead of sending a thirteenth.
  expect([send.mock.calls.length, engine.requests.length]).toEqual([12, 12]);
});

it.each<[string, () => Promise<Response>, EngineAnswer | "drop"]>([
  ["the reply is still made elsewhere", async () => new Response(HOST_RUNS, { status: 503 }), { json: {} }],
  ["the line broke and the agent goes on", async () => new Response('data: {"type":"start"}\n\n'), { json: {} }],
  ["the message may have arrived", () => Promise.reject(new TypeError("fetch failed")), { json: {} }],
  [
    "its reply is there already",
    async () => new Response('{"error":"already_delivered"}', { status: 409 }),
    { json: {} },
  ],
  [
    "it is being answered",
    async () => new Response('{"error":"idempotency_in_progress"}', { status: 409 }),
    { json: {} },
  ],
  ["the connection is gone", async () => new Response("", { status: 502 }), "drop"],
])("waits when %s", async (_, turn, check) => {
  // An empty JSON object would read as not met, so a runner that wrongly asked would send a second
  // time and break the count below.
  engine.answer(() => check);
  const { runner, begin, send, checked, thread } = start(turn);
  begin("tests pass");
  await waitFor(() => expect(thread.isRunning).toBe(false));
  await checked();
  expect(send).toHaveBeenCalledTimes(1);
  expect(runner.state.getState().active).toBe(true);
});

it("checks a new goal though the check of the one before has not come back", async () => {
  // Keeps the resolvers in the order of asking, so that the test decides when each verdict comes
  // back.
  const verdicts: (() => void)[] = [];
  const ask = vi
    .spyOn(globalThis, "fetch")
    .mockImplementation(
      () => new Promise((resolve) => verdicts.push(() => resolve(Response.json({ met: true, reason: "Done." })))),
    );
  const { runner, begin } = start();
  begin("first");
  await waitFor(() => expect(verdicts).toHaveLength(1));
  begin("second");
  await waitFor(() => expect(verdicts).toHaveLength(2));
  verdicts[0]?.();
  // The late verdict says met but belongs to the replaced goal. As nothing may change, there is no
  // state to wait for, only some time to let pass.
  await new Promise((resolve) => setTimeout(resolve, 20));
  expect(runner.state.getState().active).toBe(true);
  verdicts[1]?.();
  await waitFor(() => expect(runner.state.getState().active).toBe(false));
  ask.mockRestore();
});

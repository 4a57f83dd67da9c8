/*
 * Tests workflows from the outside: a sample engine is opened, somebody signs in, a flow is built
 * through the admin API, and the outcome is read from answers, channel messages, run records and
 * trigger logs. The helpers at the top draw a flow from a short notation, look up what waits, and
 * approve tool calls. A restart is played by closing one engine and opening another on the same
 * data folder. A few tests reach inside, with a spy on a step kind, a record deleted from the
 * store, or a direct call of fillAll.
 */
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { join } from "node:path";
import { setImmediate as nextTurn } from "node:timers/promises";
import { expect, onTestFinished, test, vi } from "vitest";
import { Store } from "../core/store";
import { memoryInUse, openSample, signIn, type TestClient, temporaryFolder } from "../test-client";
import { fillAll, type StepKind } from "./step-kind";
import { stepKinds } from "./steps";

/**
 * Position and missing data are filled in by activate, so a test writes down just what matters to
 * it.
 */
type Step = [id: string, type: string, data?: object];

/** An active workflow whose steps are joined as "from>to" or "from>to:label". */
async function activate(boss: TestClient, steps: Step[], arrows: string, more: object = {}): Promise<string> {
  // A flow is created with little more than its name; the steps and arrows come with the PUT
  // below.
  const { flow } = (await boss.post("/api/admin/agents/almanac/flows", { name: "Frost" })).body;
  const path = `/api/admin/flows/${flow.id}`;
  const nodes = steps.map(([id, type, data = {}]) => ({ id, type, position: { x: 0, y: 0 }, data }));
  // "if>task:true" is split into source "if", target "task" and label "true"; without a colon the
  // label stays undefined. An empty string matches nothing and gives no edges, which suits a flow
  // of one step. The arrow's text is also the edge's id, so the same arrow must not be written
  // twice.
  const edges = (arrows.match(/\S+/g) ?? []).map((arrow) => {
    const [source = "", target = "", label] = arrow.split(/[>:]/);
    return { id: arrow, source, target, label };
  });
  // What a test passes as more is spread last, so it can replace a default, such as "dag" by
  // "linear".
  await boss.put(path, { name: "Frost", nodes, edges, entry_node_id: null, execution_mode: "dag", ...more });
  // A flow that cannot be activated fails here with its error, not later in a run that is hard to
  // explain.
  expect((await boss.post(`${path}/activate`)).body.error).toBeUndefined();
  return path;
}

/**
 * Triggers are given a channel's id, while sockets and channel paths take its slug.
 */
const channelId = async (boss: TestClient, slug: string): Promise<string> => {
  const { channels } = (await boss.get("/api/admin/channels")).body;
  return channels.find((channel: { slug: string }) => channel.slug === slug).id;
};
/**
 * Counts questions to people. A tool call that waits for approval is not among them: the restart
 * test below has both open at once and finds one item.
 */
const waiting = async (boss: TestClient) =>
  (await boss.get("/api/admin/inbox")).body.items.filter(({ type }: { type: string }) => type === "awaiting_input");
/**
 * The run itself is under execution in the result, and the records of its steps are under steps.
 */
const runOf = async (boss: TestClient, id: string) => (await boss.get(`/api/admin/executions/${id}`)).body;

/** Allows the tool call with this text as soon as it is asked for. */
async function approve(boss: TestClient, text: string): Promise<void> {
  // The text is looked for in the arguments' JSON, so it should hold no quotes or line breaks,
  // which are escaped there.
  const find = async () => {
    const approvals = await boss.pendingApprovals();
    return approvals.find(({ tool_args }: { tool_args: object }) => JSON.stringify(tool_args).includes(text));
  };
  // Polling comes first because the run reaches its tool call some time after the request that set
  // it off. The list is then fetched once more for the id.
  await expect.poll(find).toBeDefined();
  expect((await boss.approve((await find()).id)).status).toBe(200);
}

test("a frost warning becomes a task and a text message, after one person says yes in the thread", async () => {
  const engine = await openSample();
  const boss = await signIn(engine, "Maximiliane");
  const channel_id = await channelId(boss, "frost-alerts");
  // The answer to ask is {{last_output}} for the branch, and {{node_sms}} is what the step "sms"
  // left. One arrow leaves the branch, labelled "true", so the task, the text message and the last
  // post depend on the answer being taken as a yes.
  const path = await activate(
    boss,
    [
      ["start", "start"],
      ["ask", "ask_user", { prompt: "Warn the growers? {{user_message}}", channel_id }],
      ["if", "expression_branch", { expression: "{{last_output}} contains yes" }],
      ["task", "create_task", { channel_id, title: "{{user_message}}", task_priority: "high", assign_to: "Ines" }],
      ["sms", "tool_call", { tool_name: "send_sms", tool_args: { recipients: 14, text: "{{user_message}}" } }],
      ["tell", "post_message", { channel_id: "#frost-alerts", post_content: "Told everybody: {{node_sms}}" }],
    ],
    "start>ask ask>if if>task:true task>sms sms>tell",
  );
  const { trigger } = (await boss.post(`${path}/triggers`, { channel_id, event: "post_message" })).body;
  const socket = await boss.socket("frost-alerts");
  const send = (content: string, parentId?: string) => socket.send({ type: "message", content, parentId });
  send("Frost at station 3");
  // The first message on the socket is the sender's own, coming back; the second is the workflow's
  // question.
  const question = await socket.next("message").then(() => socket.next("message"));
  expect(question).toMatchObject({ authorName: "Almanac", content: expect.stringContaining("Frost at station 3") });
  expect(await waiting(boss)).toHaveLength(1);
  // Both replies go to the question's thread by its id. "Yes, please" has to satisfy "contains
  // yes" despite its capital letter, and the second reply comes when the question may have been
  // answered already.
  send("Yes, please", String(question.id));
  send("From me too", String(question.id));
  await socket.next("approval_pending");
  await approve(boss, "Frost at station 3");
  // The loop has no body: its condition takes messages off the socket until the post of the last
  // step arrives.
  while (!String((await socket.next("message")).content).startsWith("Told everybody"));
  const { tasks } = (await boss.get("/api/channels/frost-alerts/tasks")).body;
  expect(tasks[0]).toMatchObject({ title: "Frost at station 3", priority: "high", assigned_name: "Ines Haverkamp" });

  // Neither the answers nor what the workflow did has started it again.
  const flowId = path.split("/").at(-1);
  const { executions } = (await boss.get(`/api/admin/executions?flow_id=${flowId}`)).body;
  // An array here must match in length too, so this also shows that there was a single run. Its id
  // begins with that of the trigger, which ties it to the message and not to one of the replies.
  expect(executions).toMatchObject([{ id: expect.stringMatching(`^hook-${trigger.id}-`), status: "completed" }]);
  // The input ends with a line that says where the message came from. The task's title above lacks
  // it, so {{user_message}} stands for the text alone.
  expect(executions[0].input_text).toMatch(/^Frost at station 3\n\n\[source:#frost-alerts\/cmsg_\w+\]$/);
  const { logs, stats } = (await boss.get(`/api/channels/frost-alerts/hooks/${trigger.id}/logs`)).body;
  expect([logs[0].status, stats.dispatched_count, stats.success_count]).toEqual(["success", 1, 1]);
});

test("many runs of a long workflow take their steps in turn, and leave the others theirs", async () => {
  const boss = await signIn(await openSample(), "Maximiliane");
  // Forty steps in a row. Below, slice(1) shifts the index by one, so s1 comes at index 0 and
  // yields "s0>s1", up to "s38>s39".
  const steps = Array.from({ length: 40 }, (_, index): Step => [`s${index}`, "start"]);
  const path = await activate(
    boss,
    steps,
    steps
      .slice(1)
      .map(([id], index) => `s${index}>${id}`)
      .join(" "),
  );
  // The step kinds are shared by the tests of this module, so the spy has to be taken off again at
  // the end.
  const perform = vi.spyOn(stepKinds["start"] as StepKind, "perform");
  onTestFinished(() => perform.mockRestore());
  const begin = () => boss.post(`${path}/execute`, { message: "Go", durable: true });
  // Twenty runs of 40 steps come to 800 calls of perform, the number at which the loop below
  // stops.
  await Promise.all(Array.from({ length: 20 }, begin));
  let most = 0;
  // The count is taken, the event loop turns once, and the difference is what was performed in
  // that turn. The largest difference is kept.
  for (let before = perform.mock.calls.length; before < 20 * steps.length; before = perform.mock.calls.length) {
    await nextTurn();
    most = Math.max(most, perform.mock.calls.length - before);
  }
  // If one turn took a step of each run, it would come to 20. Fewer than 5 leaves room between the
  // steps for other requests.
  expect(most).toBeLessThan(5);
});

test("a run goes on after a restart: nothing is asked, posted or sent twice", async () => {
  const dataDir = temporaryFolder();
  const first = await openSample({ dataDir });
  const old = await signIn(first, "Maximiliane");
  const channel_id = await channelId(old, "frost-alerts");
  // After post the run splits: ask waits for an answer and sms for an approval. Both lead to join,
  // so the run is caught by the restart with two things open at once.
  const path = await activate(
    old,
    [
      ["post", "post_message", { channel_id, post_content: "Once" }],
      ["ask", "ask_user", { prompt: "And now?", channel_id }],
      ["sms", "tool_call", { tool_name: "send_sms", tool_args: { recipients: 1, text: "Twice?" } }],
      ["join", "message", { prompt: "{{last_output}}" }],
    ],
    "post>ask post>sms ask>join sms>join",
  );
  const { executionId } = (await old.post(`${path}/execute`, { message: "Go", durable: true })).body;
  await expect.poll(() => waiting(old)).toHaveLength(1);
  // This counts records of steps, not nodes: the flow has four nodes, and the finished run has
  // five records. Waiting for four makes sure that both branches are under way before the engine
  // closes.
  await expect.poll(async () => (await runOf(old, executionId)).steps.length).toBe(4);
  await first.close();

  const boss = await signIn(await openSample({ dataDir }), "Maximiliane");
  // Either status will do, as the run waits for an approval and for an answer at the same time.
  expect((await runOf(boss, executionId)).execution.status).toMatch(/waiting|awaiting_input/);
  await approve(boss, "Twice?");
  const answer = () => boss.post(`/api/admin/flows/runs/${executionId}/answer`, { value: "Tea" });
  // The elements are evaluated in order, so the second answer is sent after the first has been
  // taken. By then nothing is being asked, hence 409.
  expect([(await answer()).status, (await answer()).status]).toEqual([200, 409]);
  await expect.poll(async () => (await runOf(boss, executionId)).execution.status).toBe("completed");
  const { steps } = await runOf(boss, executionId);
  const isDone = ({ status }: { status: string }) => status === "success";
  expect([steps.length, steps.every(isDone)]).toEqual([5, true]);
  const { messages } = (await boss.get("/api/channels/frost-alerts/messages?limit=50")).body;
  // One post and one question make two. If the second engine had repeated either of them, there
  // would be three.
  const own = messages.filter(({ content }: { content: string }) => /^Once$|And now/.test(content));
  expect(own).toHaveLength(2);
});

// The columns are the end of the title, further steps, their arrows and the expected status. In
// the second row {{user_message}} becomes "Go", which names no loop, so the run fails after tell
// has posted. That is the case in which a repeat could post twice.
test.each([
  ["that was done", [], "", 200],
  ["that failed", [["fail", "run_loop", { loop_id: "{{user_message}}" }]], "tell>fail", 422],
] as [string, Step[], string, number][])(
  "whoever asks again for a run %s because its answer was lost gets the first one's",
  async (_, more, arrows, status) => {
    const boss = await signIn(await openSample(), "Maximiliane");
    const channel_id = await channelId(boss, "frost-alerts");
    const steps: Step[] = [["tell", "post_message", { channel_id, post_content: "Water the beds" }], ...more];
    const path = await activate(boss, steps, arrows);
    // The same request id on both calls marks the second as a repeat of the first. As durable is
    // not set, the answer holds the outcome of the run, which is what has to be kept.
    const run = () => boss.post(`${path}/execute`, { message: "Go" }, { "X-Client-Request-Id": "qor.1" });
    const first = await run();
    expect(first.status).toBe(status);
    // The failed run must come back the same way, with 422 and the same execution id, and not as a
    // new attempt.
    expect(await run()).toMatchObject({ status, body: first.body });
    const { messages } = (await boss.get("/api/channels/frost-alerts/messages?limit=10")).body;
    expect(messages.filter(({ content }: { content: string }) => content === "Water the beds")).toHaveLength(1);
  },
);

test("a long message is carried through many steps at once, and whole over a restart", {
  timeout: 60_000,
}, async () => {
  const dataDir = temporaryFolder();
  const first = await openSample({ dataDir });
  const old = await signIn(first, "Maximiliane");
  const channel_id = await channelId(old, "frost-alerts");
  // These steps do nothing but pass the message on, so its text turns up in 150 outputs of a
  // single run. If it were written again with each step, that would add up to many megabytes.
  const passing = Array.from({ length: 150 }, (_, index): Step => [`s${index}`, "start"]);
  const steps: Step[] = [
    ...passing,
    ["ask", "ask_user", { prompt: "And now?" }],
    ["post", "post_message", { channel_id, post_content: "{{node_s149}}" }],
  ];
  // Since slice(1) drops the first step, steps[index] is the one before id, and the arrows form a
  // single chain.
  const arrows = steps.slice(1).map(([id], index) => `${steps[index]?.[0]}>${id}`);
  const path = await activate(old, steps, arrows.join(" "));
  // Twenty characters times 4900 make 98,000, and trim takes off the last space: 97,999, just
  // within the 100,000 that execute accepts.
  const message = "Frost at station 3. ".repeat(4900).trim();
  const { executionId } = (await old.post(`${path}/execute`, { message, durable: true })).body;
  // At the question the run rests with its 150 steps done, so the restart meets a state that is
  // full of the long text.
  await expect.poll(() => waiting(old)).toHaveLength(1);
  await first.close();
  const boss = await signIn(await openSample({ dataDir }), "Maximiliane");
  // The post comes after the question, so the second engine makes it from what it read back. It
  // has to put the text in place of the marks under which KeptRuns stores long texts.
  await boss.post(`/api/admin/flows/runs/${executionId}/answer`, { value: "Tell them" });
  const last = async () => (await boss.get("/api/channels/frost-alerts/messages?limit=1")).body.messages[0].content;
  await expect.poll(last).toBe(message);
});

test("what may have taken effect before a restart is not done again, and the run says so", async () => {
  const asked: string[] = [];
  // The handler notes the method and sends no response, so the step is still waiting for one when
  // the engine closes.
  const server = createServer((request) => void asked.push(`${request.method}`));
  await new Promise<void>((resolve) => server.listen(0, "127.0.0.1", resolve));
  // The unanswered request holds its connection open, and close alone would wait for it.
  onTestFinished(() => void server.close().closeAllConnections());
  const url = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
  // Addresses of this machine are refused unless they are let through, and the second engine needs
  // the same leave as the first.
  const options = { dataDir: temporaryFolder(), letThrough: [url] };
  const first = await openSample(options);
  const old = await signIn(first, "Maximiliane");
  const path = await activate(old, [["order", "http_request", { url, method: "POST", body_template: "1" }]], "");
  const { executionId } = (await old.post(`${path}/execute`, { message: "Go", durable: true })).body;
  // The engine may close once the order has arrived. Closed earlier, it might not have sent
  // anything, and there would be nothing to be careful about.
  await expect.poll(() => asked).toEqual(["POST"]);
  await first.close();
  const boss = await signIn(await openSample(options), "Maximiliane");
  // The second engine can't know whether the order was carried out, so it ends the run as failed
  // and does not try again.
  await expect.poll(async () => (await runOf(boss, executionId)).execution.status).toBe("failed");
  const { execution, steps } = await runOf(boss, executionId);
  expect(execution.error_message).toContain("It may have taken effect already.");
  expect(steps).toMatchObject([{ status: "failed" }]);
  // Still one POST after the run has ended, so the restart sent no second one.
  expect(asked).toEqual(["POST"]);
});

test("whoever waits for a workflow that is deleted meanwhile does not hear that it was done", async () => {
  const server = createServer();
  // Resolves when the step's request arrives, which proves that the run is under way before the
  // flow is deleted.
  const isAsked = new Promise((resolve) => server.once("request", resolve));
  await new Promise<void>((resolve) => server.listen(0, "127.0.0.1", resolve));
  onTestFinished(() => void server.close().closeAllConnections());
  const url = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
  const boss = await signIn(await openSample({ letThrough: [url] }), "Maximiliane");
  const path = await activate(boss, [["get", "http_request", { url }]], "");
  // Not awaited yet: the server doesn't respond, so this answer comes when the deletion below ends
  // the run.
  const answer = boss.post(`${path}/execute`, { message: "" });
  await isAsked;
  await boss.send("DELETE", path);
  // The cancelled run has an error, so the waiting request gets 422 instead of a result that looks
  // finished.
  expect(await answer).toMatchObject({ status: 422, body: { error: "The workflow was deleted.", status: "canceled" } });
});

test("a question whose workflow is deleted says that it needs no answer any more", async () => {
  const boss = await signIn(await openSample(), "Maximiliane");
  const channel_id = await channelId(boss, "frost-alerts");
  const path = await activate(boss, [["ask", "ask_user", { prompt: "Warn the growers?", channel_id }]], "");
  const socket = await boss.socket("frost-alerts");
  await boss.post(`${path}/execute`, { message: "", durable: true });
  // The question is the first message in the channel. Its id is kept because the notice must
  // appear in its thread.
  const { id } = await socket.next("message");
  await boss.send("DELETE", path);
  const content = "This needs no answer any more. The workflow was deleted.";
  expect(await socket.next("message")).toMatchObject({ parentId: id, content });
});

test("of a workflow whose questions nobody answers the oldest give up, and those of others wait on", async () => {
  const boss = await signIn(await openSample(), "Maximiliane");
  const channel_id = await channelId(boss, "frost-alerts");
  const asks = () => activate(boss, [["ask", "ask_user", { prompt: "{{user_message}}", channel_id }]], "");
  // Two flows that are alike, so that what differs in the end comes from how often they ask.
  const [rare, frequent] = [await asks(), await asks()];
  const socket = await boss.socket("frost-alerts");
  const run = (path: string, message: string) => boss.post(`${path}/execute`, { message, durable: true });
  await run(rare, "Rare");
  await socket.next("message");
  await run(frequent, "First");
  const { id: parentId } = await socket.next("message");
  // With "First" this flow asks 101 questions, one more than may stay open, so its oldest has to
  // give way. Awaiting each run keeps their order certain.
  for (let count = 1; count <= 100; count++) await run(frequent, `Later ${count}`);
  // The questions stand in the channel without a parent; the notice is a reply, so the first
  // message with a parentId is the one looked for.
  let told = await socket.next("message");
  while (!told.parentId) told = await socket.next("message");
  const content = "This needs no answer any more. Its workflow has asked 100 newer questions.";
  // No news to anybody: a busy workflow asks all day.
  expect(told).toMatchObject({ parentId, content, authorType: "system" });
  const questions = (await waiting(boss)).map(({ question }: { question: string }) => question);
  // A hundred of the frequent flow and "Rare" are left. "Rare" is the oldest of them, yet it
  // stays, as questions are counted by flow.
  expect(questions).toHaveLength(101);
  expect(questions).toEqual(expect.arrayContaining(["Rare", "Later 1", "Later 100"]));
});

test("of a workflow that waits for leave a thousand runs go on, which keep what they follow only once", {
  timeout: 30_000,
}, async () => {
  const boss = await signIn(await openSample(), "Maximiliane");
  // Three thousand empty objects make the step's data bulky, so a copy for each run would show in
  // the memory used.
  const values = Array(3000).fill({});
  const sms: Step = ["sms", "tool_call", { tool_name: "send_sms", tool_args: { text: "Cold" }, values }];
  const path = await activate(boss, [sms], "");
  const run = async () => (await boss.post(`${path}/execute`, { message: "", durable: true })).body.executionId;
  // Begun one after the other, so it is certain which of the two is the oldest.
  const [first, second] = [await run(), await run()];
  // Measured after two runs, so what the flow itself takes up is already counted and the
  // difference is due to the runs that follow.
  const before = await memoryInUse();
  // 37 rounds of 27 make 999 runs, and with the two before them 1001. That is one over a thousand:
  // the first is cancelled and the second goes on waiting.
  for (let begun = 0; begun < 999; begun += 27) await Promise.all(Array.from({ length: 27 }, run));
  const statusOf = async (id: string) => (await runOf(boss, id)).execution.status;
  await expect.poll(() => statusOf(first)).toBe("canceled");
  expect(await statusOf(second)).toBe("waiting");
  // Spread over 999 runs this allows about 60 kB for one, its records and its approval included.
  expect((await memoryInUse()) - before).toBeLessThan(60_000_000);
});

test("what a deleted workflow had begun ends also when the engine is stopped before its turn comes", async () => {
  const dataDir = temporaryFolder();
  const first = await openSample({ dataDir });
  const old = await signIn(first, "Maximiliane");
  const path = await activate(old, [["ask", "ask_user", { prompt: "Warn the growers?" }]], "");
  const { executionId } = (await old.post(`${path}/execute`, { message: "", durable: true })).body;
  await expect.poll(() => waiting(old)).toHaveLength(1);
  await first.close();
  // The engine is closed, so its database can be opened here directly. Deleting just the flow's
  // record leaves what a stop between the deletion and the end of its runs would leave: a run and
  // a question without a flow. The 1 is the number of rows deleted and shows that the record was
  // there.
  const store = new Store(join(dataDir, "engine.db"));
  expect(store.run("DELETE FROM records WHERE kind = 'flow' AND id = ?", path.split("/").at(-1) ?? "")).toBe(1);
  store.close();

  const boss = await signIn(await openSample({ dataDir }), "Maximiliane");
  // The run is ended by the second engine, some time after it has opened, hence the polling.
  await expect.poll(async () => (await runOf(boss, executionId)).execution.status).toBe("canceled");
  expect(await waiting(boss)).toEqual([]);
});

test("long messages that set off one workflow don't keep another from asking for leave", async () => {
  const boss = await signIn(await openSample(), "Maximiliane");
  // Makes a channel and a flow that its messages set off, with a tool call that needs approval.
  // The caller gets the channel's socket.
  const hear = async (name: string, text: string) => {
    const { id, slug } = (await boss.post("/api/channels", { name })).body.channel;
    const path = await activate(boss, [["sms", "tool_call", { tool_name: "send_sms", tool_args: { text } }]], "");
    await boss.post(`${path}/triggers`, { channel_id: id, event: "post_message" });
    return boss.socket(slug);
  };
  // The busy flow puts its message ten times into one request. A message of 50,002 characters thus
  // asks for approval of about 500,000, and the five below together of some 2.5 million.
  const [busy, quiet] = [await hear("Greetings", "{{user_message}}".repeat(10)), await hear("Alarm", "Cold")];
  for (let count = 0; count < 5; count++) {
    busy.send({ type: "message", content: `${count} ${"a".repeat(50_000)}` });
    // Waiting here makes sure that the five large requests are open before the quiet channel sends
    // its own.
    await busy.next("approval_pending");
  }
  quiet.send({ type: "message", content: "Frost in row 7" });
  // If open requests shared one allowance of space across flows, this one would not arrive and the
  // test would run out of time.
  await quiet.next("approval_pending");
});

test("a channel has only so many triggers, and another one still takes them", async () => {
  const boss = await signIn(await openSample(), "Maximiliane");
  const path = await activate(boss, [["start", "start"]], "");
  const add = async (channel_id: string) =>
    (await boss.post(`${path}/triggers`, { channel_id, event: "post_message" })).status;
  const [busy, other] = [await channelId(boss, "frost-alerts"), await channelId(boss, "office")];
  const statuses: number[] = [];
  // The sixty are added in turn, so the position in the list tells how many triggers the channel
  // already had.
  while (statuses.length < 60) statuses.push(await add(busy));
  // The 21st is taken and the 60th refused, so the limit lies between and may move there without
  // breaking the test. The other channel accepts one for the same flow afterwards, which shows
  // that channels are counted and not flows.
  expect([statuses[20], statuses.at(-1), await add(other)]).toEqual([200, 400, 200]);
});

test("a workflow that waits for leave to act ends with the agent that asked", async () => {
  const boss = await signIn(await openSample(), "Maximiliane");
  const channel_id = await channelId(boss, "frost-alerts");
  const sms: Step = ["sms", "tool_call", { tool_name: "send_sms", tool_args: { text: "Cold" } }];
  const path = await activate(boss, [sms], "");
  const { trigger } = (await boss.post(`${path}/triggers`, { channel_id, event: "post_message" })).body;
  const socket = await boss.socket("frost-alerts");
  socket.send({ type: "message", content: "Frost" });
  // The run has to be waiting for its approval before the agent is deleted, or the test would meet
  // another case.
  await socket.next("approval_pending");
  await boss.send("DELETE", "/api/admin/agents/almanac");
  const logs = async () => (await boss.get(`/api/channels/frost-alerts/hooks/${trigger.id}/logs`)).body.logs;
  // Nobody decides on the approval; the deletion ends the run. The log of the trigger has to say
  // so, as no request waits for this run.
  await expect.poll(logs).toMatchObject([{ status: "failed", error: "Its agent or channel is gone." }]);
});

test("requests reach only the outside: not this engine, not by a redirect, and no value leads elsewhere", async () => {
  const asked: string[] = [];
  // Filled in later, since the engine's address is known once it is open, and the engine needs the
  // server's address to open.
  let inside = "";
  const server = createServer((request, response) => {
    asked.push(`${request.method} ${request.url} ${request.headers.authorization ?? ""}`);
    // The first one is cut off.
    if (asked.length === 1) request.destroy();
    else if (request.url === "/in") response.writeHead(302, { Location: inside }).end();
    else if (request.url?.startsWith("/a")) response.writeHead(301, { Location: "/b" }).end();
    else response.writeHead(418).end("tea");
  });
  await new Promise<void>((resolve) => server.listen(0, "127.0.0.1", resolve));
  onTestFinished(() => void server.close());
  const outside = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
  // The test server is let through and the engine's own address is not, though both are on this
  // machine.
  const engine = await openSample({ letThrough: [outside] });
  const boss = await signIn(engine, "Maximiliane");
  const run = async (url: string, message: string) => {
    // The second step serves to read the status: no loop is called "418", so the run fails with an
    // error that quotes what the first step got.
    const steps: Step[] = [
      ["get", "http_request", { label: "Ask", url, method: "get", headers: { Authorization: "k3y" } }],
      ["say", "run_loop", { loop_id: "{{http_status_get}}" }],
    ];
    return boss.post(`${await activate(boss, steps, "get>say")}/execute`, { message });
  };
  inside = `${engine.url}/api/health`;
  // The forbidden address is tried directly and then through /in, which redirects to it. Both must
  // end in the same refusal.
  for (const url of [inside, `${outside}/in`])
    expect(await run(url, "")).toMatchObject({
      status: 422,
      body: {
        error:
          "“Ask”: Addresses of this machine or its network cannot be called, unless QOR_ENGINE_LET_THROUGH names them.",
      },
    });
  // The message tries to add a parameter and to climb out of the path. Filled in, its &, = and /
  // become %26, %3D and %2F, so it stays the value of q. Then /a redirects to /b, which answers
  // 418.
  expect((await run(`${outside}/a?q={{user_message}}`, "x&admin=1/../b")).body.error).toContain("no loop 418");
  // The direct call of the engine's address left no trace on this server. The header goes along to
  // /b, which is on the same host.
  expect(asked).toEqual(["GET /in k3y", "GET /in k3y", "GET /a?q=x%26admin%3D1%2F..%2Fb k3y", "GET /b k3y"]);
});

test("a schedule runs an active workflow at its hour; branches, agents and a retry do their part", async () => {
  const engine = await openSample();
  const boss = await signIn(engine, "Maximiliane");
  const channel_id = await channelId(boss, "frost-alerts");
  // The way through is start, ask, is, then goal by "yes". On "not-met" goal leads back to itself,
  // and as its evidence includes {{verify_reason}}, a second try has more to go by than the first.
  // On "met" the run goes to stop, a handoff. The arrow from there to never must not be followed,
  // so a post saying "No" would mean a wrong turn.
  const path = await activate(
    boss,
    [
      ["start", "start"],
      ["ask", "delegate", { child_agent_id: "dispatch", delegate_message: "Who is awake?", context_sharing: "full" }],
      ["is", "condition", { condition: "Does it speak of Tomasz?" }],
      ["goal", "evaluate_goal", { goal: "Somebody names the frost", evidence: "{{user_message}} {{verify_reason}}" }],
      ["stop", "handoff", { reason: "{{verify_reason}}" }],
      ["never", "post_message", { channel_id, post_content: "No" }],
    ],
    "start>ask ask>is is>never:no is>goal:yes goal>goal:not-met goal>stop:met stop>never",
    { execution_mode: "linear" },
  );
  const daily = { schedule_kind: "daily", schedule_value: "04:30", input_message: "Some frost, somebody names it" };
  // Five minutes is below the shortest interval of 15, and "tomorrow" is no date. Both are refused
  // before anything is stored, so the daily schedule is the first in the list later on.
  for (const [schedule_kind, schedule_value, error] of [
    ["interval", "5", "Repeat at least every 15 minutes."],
    ["once", "tomorrow", expect.stringMatching(/^Enter a date/)],
  ])
    expect((await boss.post(`${path}/schedules`, { schedule_kind, schedule_value })).body).toEqual({ error });
  const { schedule } = (await boss.post(`${path}/schedules`, daily)).body;
  expect(schedule).toMatchObject({ enabled: true, next_run_at: expect.stringContaining("T04:30:00") });
  // One day passes 04:30 once, whatever the time at the start, so one run is expected.
  await engine.passTime(24 * 60 * 60_000);
  const runs = async () => (await boss.get(`/api/admin/executions?flow_id=${path.split("/").at(-1)}`)).body.executions;
  expect(await runs()).toMatchObject([{ status: "handoff", input_text: daily.input_message }]);
  const lastRun = async () => (await boss.get(`${path}/schedules`)).body.schedules[0].last_run_at;
  const before = await lastRun();
  // On the next day the flow's agent is gone, and on the day after the flow is a draft besides.
  // Neither may start a run.
  await boss.send("DELETE", "/api/admin/agents/almanac");
  await engine.passTime(24 * 60 * 60_000);
  await boss.put(path, { status: "draft" });
  await engine.passTime(24 * 60 * 60_000);
  // The list with one anything demands exactly one run, and an unchanged last_run_at shows that
  // the schedule didn't count the two days as runs.
  expect([await lastRun(), await runs()]).toEqual([before, [expect.anything()]]);
});

test("steps side by side, and a coding session in a channel whose reply lets the run go on", async () => {
  const boss = await signIn(await openSample(), "Jonas");
  const channel_id = await channelId(boss, "firmware");
  const branches = [
    { type: "message", prompt: "Who is on call?" },
    { type: "message", prompt: "Take care: none" },
  ];
  // The last step uses two outputs: {{last_output}} from the coding step just before it and
  // {{node_both}} from the one further back.
  const path = await activate(
    boss,
    [
      ["both", "parallel", { branches }],
      ["code", "claude_code", { channel_id, prompt: "Who is on call this week?" }],
      ["tell", "post_message", { channel_id, post_content: "Code said: {{last_output}} / {{node_both}}" }],
    ],
    "both>code code>tell",
    { execution_mode: "linear" },
  );
  const socket = await boss.socket("firmware");
  const { executionId } = (await boss.post(`${path}/execute`, { message: "", durable: true })).body;
  await expect.poll(async () => (await runOf(boss, executionId)).execution.status).toBe("completed");
  // By now the run is completed, so the frames hold its messages in order: the task, the reply to
  // it and the final post.
  const [task, reply, told] = socket.frames.filter(({ type }) => type === "message");
  // The reply stands in the thread of the task, which is how the step recognises the answer it
  // waits for.
  expect([task?.content, reply?.parentId]).toEqual(["Who is on call this week?", task?.id]);
  // The blank line in the pattern separates the results of the two branches, so both have to be in
  // the output of the parallel step.
  expect(told?.content).toMatch(/^Code said: Tomasz is on call.* \/ Tomasz is on call.*\n\n./s);
});

test("an agent that could not do a coding task hasn't answered, and to send it to work once more is no answer", async () => {
  const boss = await signIn(await openSample(), "Jonas");
  const channel_id = await channelId(boss, "firmware");
  await boss.post("/api/channels/firmware/members", { memberId: "agt_workbench", memberType: "agent" });
  const path = await activate(
    boss,
    [
      ["code", "claude_code", { channel_id, prompt: "What lies on the bench?" }],
      ["tell", "post_message", { channel_id, post_content: "Found: {{last_output}}" }],
    ],
    "code>tell",
  );
  const socket = await boss.socket("firmware");
  const { executionId } = (await boss.post(`${path}/execute`, { message: "", durable: true })).body;
  // The first message is the coding task. What follows has to go to its thread to count for the
  // step.
  const { id: parentId } = await socket.next("message");
  const say = (content: string) => socket.send({ type: "message", content, parentId });
  // Nobody hosts it.
  expect((await socket.next("message")).content).toContain("offline");
  // A reply that calls on an agent sends it to work again. Two messages follow, this one coming
  // back and then the agent's second failure.
  say("@workbench once more, please");
  await socket.next("message");
  expect((await socket.next("message")).content).toContain("offline");
  // Three replies are in the thread by now, two from the agent and one from a person, and the step
  // still waits.
  expect((await runOf(boss, executionId)).execution.status).toBe("awaiting_input");
  // A plain reply from a person is an answer, though the task was meant for an agent. It becomes
  // {{last_output}} of the next step.
  say("A rain gauge");
  await socket.next("message");
  expect((await socket.next("message")).content).toBe("Found: A rain gauge");
});

test("an automation runs only in the version that somebody agreed to, and pauses for channel admins alone", async () => {
  const engine = await openSample();
  const [boss, ines] = [await signIn(engine, "Maximiliane"), await signIn(engine, "Ines")];
  const channel_id = await channelId(boss, "frost-alerts");
  const steps = (text: string): Step[] => [["p", "message", { prompt: text }]];
  const path = await activate(boss, steps("one"), "");
  const { flow } = (await boss.get(path)).body;
  // The hash names the version that was agreed to. The address under egress has a key in it, to
  // see below whether it is shown to others.
  const consent = { consentedSpecHash: flow.spec_hash, writes: [], egress: ["POST https://sms.example/?key=secret"] };
  // Written in capitals while the messages below are not, so the comparison has to ignore case.
  const conditions = { authorType: "user", content_contains: "FROST" };
  const wish = { channel_id, event: "post_message", name: "Night", consent, conditions };
  const stale = { ...wish, consent: { ...consent, consentedSpecHash: "old" } };
  expect((await boss.post(`${path}/triggers`, stale)).body.code).toBe("consent_stale");
  const closed = await channelId(boss, "firmware");
  // The channel's id is fetched first, as the channel is archived by this and the trigger must be
  // refused for that reason.
  await boss.send("DELETE", "/api/channels/firmware");
  expect((await boss.post(`${path}/triggers`, { ...wish, channel_id: closed })).body.error).toMatch(/archived/);
  const { trigger } = (await boss.post(`${path}/triggers`, wish)).body;
  const hooks = "/api/channels/frost-alerts/hooks";
  const stats = async () => (await ines.get(`${hooks}/${trigger.id}/logs`)).body.stats;
  const shown = async () => {
    const hook = (await ines.get(hooks)).body.hooks.find(({ id }: { id: string }) => id === trigger.id);
    return JSON.parse(hook.action_config);
  };
  const socket = await ines.socket("frost-alerts");
  const say = (content: string) => socket.send({ type: "message", content });
  // "Hail" doesn't meet the condition and leaves no trace in the numbers; "A little frost" does,
  // and makes the one dispatch.
  say("Hail");
  say("A little frost");
  await expect.poll(stats).toMatchObject({ dispatched_count: 1, success_count: 1, blocked_count: 0 });
  // toEqual allows no further fields, so writes and egress, with the key, are not shown to the
  // members of the channel.
  expect((await shown()).consent).toEqual({ consentedSpecHash: flow.spec_hash });

  // The new prompt gives the flow another hash than the one agreed to. Status is set to undefined
  // because JSON leaves it out; the PUT would refuse a value other than draft or archived.
  await boss.put(path, { ...flow, status: undefined, nodes: [{ ...flow.nodes[0], data: { prompt: "two" } }] });
  await boss.post(`${path}/activate`);
  say("More frost");
  // The message fits the condition, but the consent is for the old version: it is counted as
  // blocked and skipped, and the dispatches stay at 1.
  await expect.poll(stats).toMatchObject({ dispatched_count: 1, blocked_count: 1, skipped_count: 1 });
  expect(await shown()).not.toHaveProperty("consent");
  // The same request is refused for a member and accepted for an admin, so it fails for who asks
  // and not for what is asked.
  expect((await ines.put(`${hooks}/${trigger.id}`, { enabled: false })).status).toBe(403);
  expect((await boss.put(`${hooks}/${trigger.id}`, { enabled: false })).status).toBe(200);
  await boss.send("DELETE", path);
  // With the flow its trigger goes too; the whole list is searched as text, so the id may not turn
  // up in any other field either.
  expect(JSON.stringify((await ines.get(hooks)).body)).not.toContain(trigger.id);
});

test("a quiet channel is told of once for each silence, and what the workflow says there breaks none", async () => {
  const engine = await openSample();
  const boss = await signIn(engine, "Maximiliane");
  const channel_id = await channelId(boss, "firmware");
  const path = await activate(boss, [["p", "post_message", { channel_id, post_content: "Anybody?" }]], "");
  const { trigger } = (await boss.post(`${path}/triggers`, { channel_id, event: "on_idle" })).body;
  const count = async () =>
    (await boss.get(`/api/channels/firmware/hooks/${trigger.id}/logs`)).body.stats.success_count;
  // Twenty minutes are not yet a silence, so nothing has run.
  await engine.passTime(20 * 60_000);
  expect(await count()).toBe(0);
  // The flow posts into the channel it watches. If its own post ended the silence, another could
  // begin within these three hours and bring a second run.
  await engine.passTime(3 * 60 * 60_000);
  await expect.poll(count).toBe(1);
});

test("the sample's workflows can be tried at once", async () => {
  const boss = await signIn(await openSample(), "Maximiliane");
  const run = (id: string, body: object) => boss.post(`/api/admin/flows/flow_${id}/execute`, body);
  const answer = await run("morning_round", { message: "Good morning" });
  expect(answer.body).toMatchObject({ status: "completed", output: expect.stringContaining("on call") });
  // This flow asks a question, so it is refused without durable and accepted with it on the next
  // line.
  expect((await run("frost_night", { message: "Frost" })).status).toBe(400);
  const { executionId } = (await run("frost_night", { message: "Frost", durable: true })).body;
  await expect.poll(() => waiting(boss)).toHaveLength(1);
  // "No" is an answer like another: the run then ends as completed, not as failed.
  await boss.post(`/api/admin/flows/runs/${executionId}/answer`, { value: "No" });
  await expect.poll(async () => (await runOf(boss, executionId)).execution.status).toBe("completed");
});

test("whoever runs a workflow by hand is not kept waiting for somebody else's word", async () => {
  const boss = await signIn(await openSample(), "Maximiliane");
  // "as const" keeps this a tuple of three; spreading it below makes a new one that may be passed
  // as a Step.
  const sms = ["sms", "tool_call", { tool_name: "send_sms", tool_args: { text: "Cold" } }] as const;
  const path = await activate(boss, [[...sms]], "");
  // A tool call is not refused beforehand as a question is, since the flow can be started without
  // durable. The run comes to a standstill at the approval, and the answer says "waiting".
  const { body } = await boss.post(`${path}/execute`, { message: "" });
  expect(body).toMatchObject({ status: "waiting" });
  await approve(boss, "Cold");
  // The request has long been answered, yet the run goes on to its end once the call is approved.
  await expect.poll(async () => (await runOf(boss, body.executionId)).execution.status).toBe("completed");
});

test("all that a step is given together holds only so much of what it names", () => {
  // Filled in completely, a thousand times 100,000 characters would make 100 million.
  const message = "a".repeat(100_000);
  const station = Array(1000).fill("{{user_message}}");
  const { station: filled } = fillAll({ station }, { user_message: message }) as { station: string[] };
  // The first text is whole, so the limit applies to the sum and does not shorten a single long
  // message that fits.
  expect(filled[0]).toBe(message);
  // There is room for about ten whole copies; the thousand places together stay below 1.1 million
  // characters.
  expect(filled.join("").length).toBeLessThan(1_100_000);
});

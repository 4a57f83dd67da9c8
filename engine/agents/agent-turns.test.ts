/*
 * Runs whole engines on sample data and drives them as people would: a test opens an engine with
 * openSample, signs members in, sends frames through their sockets, and judges the outcome by the
 * frames that come back and by HTTP answers. A socket serves in two ways: next waits for a frame
 * of a given type and so sets the pace, while frames holds what has arrived and is used for
 * counting and for looking back. Tests about restarts close one engine and open another on the
 * same dataDir, so that what the second one knows comes from the stored data. Where no frame
 * announces the end of something, the state is polled over HTTP instead.
 */
import { expect, onTestFinished, test, vi } from "vitest";
import type { Frame } from "../channels/channel-hub";
import { OneByOne } from "../core/limits/one-by-one";
import { expireApprovals, openSample, signIn, type TestSocket, temporaryFolder } from "../test-client";
import type { AgentMind } from "./agent-mind";

const ask = (socket: TestSocket, content: string, more: object = {}) =>
  socket.send({ type: "message", content, ...more });
/**
 * Tests for undefined alone, so a frame that carries agentSlug with the value null would still
 * count as one of an agent.
 */
const ofAgent = ({ agentSlug }: Frame) => agentSlug !== undefined;

test("a mentioned agent works, writes its answer and ends its turn", async () => {
  const engine = await openSample();
  const socket = await (await signIn(engine, "Jonas")).socket("frost-alerts");
  ask(socket, "@almanac which stations on 4.2.1 read too warm after a restart?");
  const end = await socket.next("agent_complete");

  // The frames are cut after agent_complete has come, so the turn lies whole between its first
  // typing frame and the end. Without a typing frame findIndex would give -1, and slice(-1) would
  // leave just the last frame.
  const turn = socket.frames.slice(socket.frames.findIndex(({ type }) => type === "typing"));
  // Joining the streamed pieces gives the text that a page has drawn by the end. The posted
  // message must have exactly this content, or the answer would change under the reader when the
  // message takes the place of the stream.
  const text = turn.map((frame) => (frame.type === "agent_token" ? frame.text : "")).join("");
  const reply = turn.find(({ type }) => type === "message");
  expect(reply).toMatchObject({ authorName: "Almanac", content: text, id: end.messageId, metadata: { tool_calls: 2 } });
  expect(end).toMatchObject({ agentSlug: "almanac", parentId: null });
  // The pages drop every frame whose time and number do not rise.
  const clocks = turn.filter(ofAgent).map(({ ts, seq }) => [Number(ts), Number(seq)]);
  // The first frame has no predecessor and is compared with [0, 0]. The pairs [5, 1], [5, 2], [6,
  // 0] pass, since the number may fall once the time has risen; [5, 2] followed by [5, 2] fails. A
  // frame without ts or seq becomes NaN, for which every comparison is false, so it fails as well.
  for (const [index, [ts = 0, seq = 0]] of clocks.entries()) {
    const [before = 0, last = 0] = clocks[index - 1] ?? [];
    expect(ts > before || (ts === before && seq > last)).toBe(true);
  }
});

test("an answer that no message can hold is posted as far as it fits", async () => {
  // The replaced mind writes 5 characters 30,000 times, 150,000 in all, in a single call.
  const engine = await openSample({ mind: { answer: async (_, stage) => stage.write("Row. ".repeat(30_000)) } });
  const socket = await (await signIn(engine, "Jonas")).socket("frost-alerts");
  ask(socket, "@almanac all of them, please");
  const { messageId } = await socket.next("agent_complete");
  const reply = socket.frames.find(({ id }) => id === messageId);
  // The notice has to stand before the text, as it is the end that gets cut off. The pattern is
  // anchored at the start and leaves the length of what follows open.
  expect(reply?.content).toMatch(/^\(This answer is too long for one message: its end is missing.\)\n\nRow. Row. /);
});

test("a tool call waits for an administrator, runs once, and a repeated decision says so", async () => {
  const engine = await openSample({ agentSpeed: 20 });
  const [jonas, ines] = [await signIn(engine, "Jonas"), await signIn(engine, "Ines")];
  const socket = await ines.socket("frost-alerts");
  ask(socket, "@dispatch tell the growers that frost is likely");
  const { approvalId } = await socket.next("approval_pending");

  const path = `/api/admin/approvals/${approvalId}/approve`;
  // The refusal must leave the request undecided, because the approval by Jonas further down still
  // has to find it open.
  expect((await ines.post(path)).status).toBe(403);
  // The fixed request id makes these calls repeats of one decision. The same id with the same body
  // is answered from the first result, the same id with another body is a conflict, and a post
  // without the id counts as a new decision, which comes too late and gets 409.
  const decide = (body: object) => jonas.post(path, body, { "X-Client-Request-Id": "decision-1" });
  const [first, hasty] = await Promise.all([decide({}), decide({})]);
  // On a busy machine the second comes after the first has been answered, and is told the same.
  const refused = [first, hasty].find(({ status, headers }) => status === 409 || headers.get("idempotent-replayed"));
  const done = [first, hasty].find((answer) => answer !== refused);
  // The first value guards the other two: had both calls gone through, refused would be undefined
  // and done would simply be the first answer, which looks right by itself.
  expect([refused === undefined, done?.status, done?.body.tool_result]).toEqual([false, 200, { sent: 14, failed: 0 }]);
  const repeat = await decide({});
  expect([repeat.headers.get("idempotent-replayed"), repeat.body.deduplicated]).toEqual(["true", true]);
  expect((await decide({ decision_scope: "always_tool" })).body.error).toBe("idempotency_conflict");
  expect((await jonas.post(path)).status).toBe(409);

  await socket.next("approval_resolved");
  expect((await socket.next("message")).content).toBe("All 14 growers have the message.");
});

test("a question is answered once, also when the engine was restarted in between", async () => {
  const dataDir = temporaryFolder();
  const before = await openSample({ dataDir });
  const early = await (await signIn(before, "Jonas")).socket("orders");
  ask(early, "@porter what do 40 probes cost?");
  const { requestId } = await early.next("ask_user");
  const since = early.numbered().at(-1)?.streamSeq;
  await before.close();

  const engine = await openSample({ dataDir });
  const [jonas, leila] = [await signIn(engine, "Jonas"), await signIn(engine, "Leila")];
  // Jonas hands over the number of the last frame he saw, so that he is sent what he missed while
  // the engine was down; this is why his agent_complete is marked as replayed. Leila joins without
  // such a number.
  const [socket, other] = [await jonas.socket("orders", Number(since)), await leila.socket("orders")];
  // The turn that asked is over for the pages, its question is not.
  expect(await socket.next("agent_complete")).toMatchObject({ agentSlug: "porter", replayed: true });
  const { id } = (await jonas.get("/api/channels/orders")).body.channel;
  const pending = async () => (await jonas.get(`/api/user/pending?channel_id=${id}`)).body.asks;
  expect((await pending()).map((open: { request_id: string }) => open.request_id)).toContain(requestId);

  // The request id is taken from the length of the value, which differs for all the values used
  // here: 13, 5000, 16 and 19 characters. Two values of equal length would share an id and could
  // pass for one repeated command.
  const answer = (value: string) => ({
    type: "ask_user_response",
    requestId,
    value,
    clientRequestId: `answer-${value.length}`,
  });
  // Both refusals must leave the question open, since the next answer from the same person is
  // expected to settle it.
  for (const unfit of ["Nobody & Sons", "x".repeat(5000)]) {
    other.send(answer(unfit));
    expect(await other.next("command_ack")).toMatchObject({ applied: false });
  }
  other.send(answer("Feldmann & Lohse"));
  expect(await socket.next("ask_user_resolved")).toMatchObject({ requestId, resolvedBy: "Leila Farouk" });
  socket.send(answer("Brennecke Feinblech"));
  expect((await socket.next("message")).content).toContain("Feldmann & Lohse");
  // Counted after the agent's message has come. The late answer may neither change the content nor
  // announce a second resolution.
  expect(socket.frames.filter(({ type }) => type === "ask_user_resolved")).toHaveLength(1);
});

test("a stopped turn tells what it left under way, and how that ended", async () => {
  const engine = await openSample({ agentSpeed: 5 });
  const [ines, tomasz] = [await signIn(engine, "Ines"), await signIn(engine, "Tomasz")];
  const [socket, other] = [await ines.socket("frost-alerts"), await tomasz.socket("frost-alerts")];
  ask(socket, "@almanac take your time");
  // Waiting for the tool call makes sure that an effect is under way when the stop arrives; an
  // earlier stop would leave nothing pending to report.
  const call = await socket.next("agent_tool_call");
  const stop = { type: "agent_stop", agentSlug: "almanac", parentId: null, clientRequestId: "stop" };
  // Tomasz did not start this turn, and his stop is turned down. Ines then sends the very same
  // object, request id included, and hers must take effect all the same.
  other.send(stop);
  expect(await other.next("command_ack")).toMatchObject({ applied: false });
  socket.send(stop);
  const end = await socket.next("agent_complete");
  expect(end).toMatchObject({ effects: "outcome_unknown", pending_effects: [{ tool: call.toolName }] });
  expect(await socket.next("effect_settled")).toMatchObject({ trace_id: end.trace_id, outcome: "success" });
});

test("an agent whose answer stands in line behind others can still be stopped", async () => {
  // The spy sits on the prototype, so it reaches the instances the engine makes for itself. Until
  // a return value is set, calls go through to the real method.
  const line = vi.spyOn(OneByOne.prototype, "next");
  onTestFinished(() => line.mockRestore());
  let goOn = () => {};
  const mind: AgentMind = {
    async answer(_, stage) {
      stage.write("Done.");
      // Set after the write, so the hold falls on a later call to next. It applies to one call;
      // the ones after it run as usual. The promise stays open until goOn is called, which keeps
      // the finished answer in line for as long as the test needs.
      line.mockReturnValueOnce(new Promise<void>((resolve) => (goOn = resolve)));
    },
  };
  const socket = await (await signIn(await openSample({ mind }), "Ines")).socket("frost-alerts");
  ask(socket, "@almanac go");
  await socket.next("agent_token");
  socket.send({ type: "agent_stop", agentSlug: "almanac", parentId: null, clientRequestId: "stop" });
  // The acknowledgement has to come before goOn, or the answer could be posted before the stop was
  // handled and would not be marked as unfinished.
  await socket.next("command_ack");
  goOn();
  expect(await socket.next("message")).toMatchObject({ content: "Done.", metadata: { is_unfinished: true } });
});

test.each([
  ["fail", "agent_tool_result", { isError: true }],
  ["connect your archive", "agent_tool_result", { result: { connection_required: true, provider: "weather-archive" } }],
  ["ask me", "ask_user", { agentSlug: "solder" }],
  ["run the tests", "claude_permission_request", { toolName: "Bash" }],
])("every agent can show what pages draw: %s", async (words, type, fields) => {
  const engine = await openSample();
  const socket = await (await signIn(engine, "Tomasz")).socket("firmware");
  ask(socket, `@solder ${words}`);
  expect(await socket.next(type)).toMatchObject(fields);
});

test("a question for leave stays open: no other turn of its agent ends before it is answered", async () => {
  const engine = await openSample();
  const tomasz = await signIn(engine, "Tomasz");
  const socket = await tomasz.socket("firmware");
  ask(socket, "@solder run the tests");
  const { requestId, startedBy } = await socket.next("claude_permission_request");
  // A page that begins anew finds it, with who may answer.
  const { id } = (await tomasz.get("/api/channels/firmware")).body.channel;
  const { permissions } = (await tomasz.get(`/api/user/pending?channel_id=${id}`)).body;
  expect(permissions).toMatchObject([{ requestId, startedBy, toolName: "Bash" }]);
  // Solder is asked first, yet the first turn to end must be that of almanac: the open question
  // holds back the later turn of its own agent but not that of another one.
  for (const agent of ["solder", "almanac"]) ask(socket, `@${agent} make a table`);
  expect((await socket.next("agent_complete")).agentSlug).toBe("almanac");
  socket.send({ type: "claude_permission_response", requestId, behavior: "allow", clientRequestId: "leave" });
  expect(await socket.next("claude_permission_resolved")).toMatchObject({ requestId, behavior: "allow" });
  // Once leave is given, both turns of solder end, the one that asked and the one that waited
  // behind it.
  for (const _ of ["the tests", "the table"]) expect((await socket.next("agent_complete")).agentSlug).toBe("solder");
});

test("a session can be paused, resumed and watched to its end", async () => {
  const engine = await openSample({ agentSpeed: 100 });
  const jonas = await signIn(engine, "Jonas");
  const socket = await jonas.socket("firmware");
  ask(socket, "@solder install 4.2.2");
  const { approvalId } = await socket.next("approval_pending");
  await jonas.approve(approvalId);
  const { session } = await socket.next("session_created");
  const sessionId = Object(session).id;
  const state = async () => Object((await socket.next("session_updated")).session).status;
  socket.send({ type: "session_pause", sessionId });
  // Steps publish session_updated too, so updates that still say "running" may come first and are
  // read past. The pause is told at once, while the step under way runs on; AgentSessions holds
  // the session between steps.
  while ((await state()) !== "paused");
  socket.send({ type: "session_resume", sessionId });
  expect(await socket.next("session_complete")).toMatchObject({ sessionId, session: { completed_steps: 3 } });
});

test("a channel that is deleted while agents wait for their turn there does not keep the engine from starting", async () => {
  const dataDir = temporaryFolder();
  const engine = await openSample({ dataDir, agentSpeed: 50 });
  const jonas = await signIn(engine, "Jonas");
  const { channel } = (await jonas.post("/api/channels", { name: "short-lived" })).body;
  await jonas.post("/api/channels/short-lived/members", { memberId: "agt_almanac", memberType: "agent" });
  const socket = await jonas.socket("short-lived");
  // The first turn is at work and the second waits behind it when the channel goes, so the
  // deletion meets both kinds.
  for (const _ of [1, 2]) ask(socket, "@almanac take your time");
  await socket.next("agent_tool_call");
  await jonas.send("DELETE", `/api/admin/channels/${channel.id}`);
  const isAtWork = async () =>
    (await jonas.get("/api/admin/executions?status=running")).body.executions.some(
      ({ input_text }: { input_text: string }) => input_text.includes("take your time"),
    );
  await expect.poll(isAtWork).toBe(false);
  await engine.close();
  expect((await signIn(await openSample({ dataDir }), "Jonas")).token).toBeTruthy();
});

test("an approved call that the engine was stopped in is not passed over in silence", async () => {
  const dataDir = temporaryFolder();
  const before = await openSample({ dataDir, agentSpeed: 1 });
  const jonas = await signIn(before, "Jonas");
  const approvals = await jonas.pendingApprovals();
  const { id } = approvals.find(({ tool_name }: { tool_name: string }) => tool_name === "deploy_firmware");
  // Not awaited, because the approved call is meant to be still running when the engine closes.
  // The catch keeps a request that is cut off by the closing from failing the test.
  const decision = jonas.approve(id).catch(() => undefined);
  await expect.poll(async () => (await jonas.get(`/api/admin/approvals/${id}`)).body.approval.status).toBe("approved");
  await before.close();
  await decision;
  const after = await signIn(await openSample({ dataDir }), "Jonas");
  const last = async () => (await after.get("/api/channels/firmware/messages?limit=1")).body.messages[0].content;
  await expect.poll(last).toContain("stopped before its result was known");
});

test("a request that has run out cannot be approved any more", async () => {
  const dataDir = temporaryFolder();
  const before = await openSample({ dataDir });
  await before.close();
  // The stored requests are changed between two starts, while no engine has the folder open.
  expireApprovals(dataDir);
  const jonas = await signIn(await openSample({ dataDir }), "Jonas");
  const [{ id }] = await jonas.pendingApprovals();
  expect((await jonas.approve(id)).status).toBe(409);
  expect((await jonas.get(`/api/admin/approvals/${id}`)).body.approval.status).toBe("expired");
});

// Each row builds its path from a function, since the ids of agent and channel are known only
// after the approval has been asked for.
test.each([
  ["its channel is deleted", (_agent: string) => "/api/channels/frost-alerts"],
  ["its channel is deleted for good", (_agent: string, channel: string) => `/api/admin/channels/${channel}`],
  ["it is taken out of the channel", (agent: string) => `/api/channels/frost-alerts/members/${agent}`],
  ["it is deleted", (agent: string) => `/api/admin/agents/${agent}`],
])("an agent that waits for leave to act outside stops when %s", async (_when, path) => {
  const engine = await openSample({ agentSpeed: 20 });
  const jonas = await signIn(engine, "Jonas");
  const socket = await jonas.socket("frost-alerts");
  ask(socket, "@dispatch tell the growers that frost is likely");
  const { approvalId } = await socket.next("approval_pending");
  const asked = (await jonas.pendingApprovals()).find(({ id }: { id: string }) => id === approvalId);
  expect((await jonas.send("DELETE", path(asked.agent_id, asked.channel_id))).status).toBe(200);
  await expect
    .poll(async () => (await jonas.pendingApprovals()).map(({ id }: { id: string }) => id))
    .not.toContain(approvalId);
  expect((await jonas.approve(approvalId)).status).toBeGreaterThanOrEqual(400);
  await expect
    .poll(async () => (await jonas.get(`/api/user/runs/${asked.trace_id}`)).body.run?.status)
    .toBe("canceled");
  // Nobody is offered an agent any more that is gone.
  const { members = [] } = (await jonas.get("/api/channels/frost-alerts")).body;
  // Applies to the rows whose path names the agent, which are the last two. The rows that delete
  // the channel leave the agent itself in place.
  if (path(asked.agent_id, "").includes(asked.agent_id))
    expect(members.map(({ member_id }: { member_id: string }) => member_id)).not.toContain(asked.agent_id);
});

test("an agent that is taken out of a channel does nothing more of what it was still to do there", async () => {
  const engine = await openSample({ agentSpeed: 20 });
  const jonas = await signIn(engine, "Jonas");
  const socket = await jonas.socket("frost-alerts");
  ask(socket, "@almanac take your time");
  ask(socket, "@almanac which stations on 4.2.1 read too warm after a restart?");
  await jonas.post("/api/channels/frost-alerts/tasks", { title: "Read the stations", assignedTo: "agt_almanac" });
  await socket.next("agent_token");
  await jonas.send("DELETE", "/api/channels/frost-alerts/members/agt_almanac");
  await socket.next("agent_complete");
  const state = async () => (await jonas.get("/api/channels/frost-alerts/tasks")).body.tasks[0].status;
  await expect.poll(state).toBe("pending");
  // That a second turn does not start can't be awaited as a frame, so the test gives it 300 ms to
  // show itself before counting.
  await new Promise((resolve) => setTimeout(resolve, 300));
  expect(socket.frames.filter(({ type }) => type === "agent_complete")).toHaveLength(1);
});

test("work that is cancelled while its agent is busy elsewhere is not taken up when the agent's turn comes", async () => {
  const dataDir = temporaryFolder();
  const first = await openSample({ dataDir, agentSpeed: 100 });
  const before = await signIn(first, "Jonas");
  const early = await before.socket("frost-alerts");
  await before.post("/api/channels/frost-alerts/tasks", { title: "Warn the growers", assignedTo: "agt_almanac" });
  const { approvalId } = await early.next("approval_pending");
  await first.close();

  const jonas = await signIn(await openSample({ dataDir, agentSpeed: 20 }), "Jonas");
  const socket = await jonas.socket("frost-alerts");
  const { session } = await socket.next("session_updated");
  ask(socket, "@almanac take your time");
  await socket.next("agent_token");
  expect((await jonas.approve(String(approvalId))).status).toBe(200);
  // This session began under the earlier engine and is not in the live map of the new one.
  // AgentSessions.steer therefore marks the kept copy as cancelled and stops its run by runId.
  socket.send({ type: "session_cancel", sessionId: Object(session).id });
  await socket.next("session_updated");
  ask(socket, "@almanac station 3");
  socket.send({ type: "agent_stop", agentSlug: "almanac" });
  while (!String((await socket.next("message")).content).includes("Station 3 reads"));
  await socket.next("agent_complete");
  // One end belongs to the stopped turn and one to the question about station 3. A third would
  // mean that the cancelled work had been taken up after all.
  expect(socket.frames.filter(({ type }) => type === "agent_complete")).toHaveLength(2);
});

test("others are answered while the waiting tasks of an agent end that was taken out of its channel", async () => {
  const jonas = await signIn(await openSample({ agentSpeed: 20 }), "Jonas");
  const socket = await jonas.socket("frost-alerts");
  ask(socket, "@almanac take your time");
  await socket.next("agent_token");
  const most = 90;
  const task = { title: "Read the stations", assignedTo: "agt_almanac" };
  await Promise.all(Array.from({ length: most }, () => jonas.post("/api/channels/frost-alerts/tasks", task)));
  const ended = () => socket.frames.filter((frame) => Object(frame.task).status === "pending").length;
  const before = ended();
  await jonas.send("DELETE", "/api/channels/frost-alerts/members/agt_almanac");
  // Looks every millisecond to catch the moment when the first tasks have gone back to pending.
  // The request that follows must be answered before 45 of the 90 have done so, which shows that
  // ending them leaves room for others in between.
  await vi.waitFor(() => expect(ended()).toBeGreaterThan(before), { interval: 1 });
  expect((await jonas.get("/api/channels")).status).toBe(200);
  expect(ended() - before).toBeLessThan(most / 2);
  await vi.waitFor(() => expect(ended() - before).toBe(most));
});

test("an approved run ends with its agent's place in the channel, also before the agent has come back to it", async () => {
  const engine = await openSample({ agentSpeed: 20 });
  const jonas = await signIn(engine, "Jonas");
  const approvals = await jonas.pendingApprovals();
  const held = approvals.find((one: Frame) => one.tool_name === "deploy_firmware" && one.channel_id);
  const socket = await jonas.socket("firmware");
  // Keeps the agent busy, so that the approval is accepted while the run it belongs to still has
  // to wait for its turn.
  ask(socket, "@solder take your time");
  await socket.next("agent_token");
  expect((await jonas.approve(held.id)).status).toBe(200);
  await jonas.send("DELETE", `/api/channels/firmware/members/${held.agent_id}`);
  const tomasz = await signIn(engine, "Tomasz");
  const state = async () => (await tomasz.get(`/api/user/runs/${held.trace_id}`)).body.run?.status;
  await expect.poll(state).toBe("canceled");
});

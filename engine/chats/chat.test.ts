/*
 * Drives the chat of a sample engine as signed-in people would, mostly over its web API, and
 * compares the events that a reply streams with what is stored afterwards. A reply can be read to
 * its end or left at a frame picked by `until`, which is how the tests catch an agent in the
 * middle of writing or waiting. Restarts are played by closing one engine and opening another over
 * the same data folder, after which people have to sign in again. Where the exact steps of an
 * agent matter, a small mind written in the test takes the place of the sample's own. Results that
 * come about after a request has returned are polled for, not read once.
 */
import { expect, onTestFinished, test, vi } from "vitest";
import { workedMs } from "../../src/shared/worked-ms";
import type { AgentMind } from "../agents/agent-mind";
import { builtInMind } from "../agents/built-in-mind";
import type { Frame } from "../channels/channel-hub";
import { Store } from "../core/store";
import { Engine } from "../engine";
import {
  type EventAnswer,
  expireApprovals,
  memoryInUse,
  openSample,
  signIn,
  TestClient,
  temporaryFolder,
  userMessage,
  wordsOf,
} from "../test-client";

/**
 * Keeps the order in which the tools reported, so `[0]` is the first result and `.at(-1)` the
 * last. `Object()` turns a missing output into an empty object, so that reading a field of it
 * gives undefined and does not throw.
 */
const outputs = ({ events }: EventAnswer) =>
  events.filter(({ type }) => type === "tool-output-available").map(({ output }) => Object(output));

test("a reply streams in parts that open and close, and is kept under the id that it was announced with", async () => {
  const engine = await openSample();
  const [jonas, ines] = [await signIn(engine, "Jonas"), await signIn(engine, "Ines")];
  const conversationId = "conv_0123456789abcdef0123456789abcdef";
  // `more` is spread last and can add to or replace what is sent. Both calls below send the same
  // question under the id q1 in the same conversation.
  const ask = (text: string, more: object = {}) =>
    jonas.chat("almanac", { id: "page", conversationId, messages: [userMessage("q1", text)], ...more });

  const reply = await ask("which stations read too warm?");
  const kinds = reply.events.map(({ type }) => type);
  expect([kinds[0], kinds.at(-1)]).toEqual(["start", "finish"]);
  // Ids go in at a start and are not taken out at an end. The loop therefore proves that each
  // later piece of text or reasoning belongs to a part that was begun before it, not that nothing
  // follows an end.
  const open = new Set<unknown>();
  for (const { type, id } of reply.events)
    if (/^(text|reasoning)-start$/.test(type)) open.add(id);
    else if (/^(text|reasoning)-/.test(type)) expect(open).toContain(id);
  expect(outputs(reply)[0]).toMatchObject({ compared: 38 });

  const stored = async () =>
    (await jonas.get(`/api/conversations/${conversationId}/messages?order=desc`)).body.messages;
  // An array has to match in its length too, so these two messages are all there is. The reply is
  // looked up by the `messageId` of its first event: the page already knows that id while it
  // reads, and has to find the same one after loading the thread again.
  expect(await stored()).toMatchObject([
    { id: "q1", role: "user" },
    { id: reply.events[0]?.messageId, role: "assistant", content: wordsOf(reply) },
  ]);
  const exported = async (format: string) =>
    (await jonas.get(`/api/conversations/${conversationId}/export?format=${format}`)).body;
  // The JSON export has to equal the list of messages field by field, whereas the text export
  // names the agent as the author and ends with a line break.
  expect((await exported("json")).messages).toEqual(await stored());
  expect(await exported("text")).toBe(`User:\nwhich stations read too warm?\n\nAlmanac:\n${wordsOf(reply)}\n`);
  // Asked again, the new reply takes the place of the old one.
  const again = await ask("which stations read too warm?", {
    trigger: "regenerate-message",
    messageId: reply.events[0]?.messageId,
  });
  // Still two entries: the question keeps its id, and the reply has that of the second stream. Had
  // the old reply not been replaced, three ids would stand here.
  expect((await stored()).map(({ id }: { id: string }) => id)).toEqual(["q1", again.events[0]?.messageId]);
  const { conversations } = (await jonas.get("/api/conversations/agent/almanac")).body;
  // The agent's own schedules may have begun others since.
  const listed = conversations.find(({ id }: { id: string }) => id === conversationId);
  // The title comes from the first question. Keeping a reply marks the conversation as unread, and
  // fetching its messages, as `stored` has just done, does not clear that mark.
  expect(listed).toMatchObject({ title: "which stations read too warm?", unread: true });

  // To Ines the conversation has to look as if it did not exist, so she gets 404 and not a refusal
  // that would confirm the id. An agent that she may not talk to is refused openly with 403
  // further down.
  const stranger = await ines.chat("almanac", { conversationId, messages: [userMessage("q2", "and now?")] });
  expect([stranger.status, stranger.text]).toEqual([404, "There is no such conversation."]);
  for (const path of ["", "/messages", "/export"])
    expect((await ines.get(`/api/conversations/${conversationId}${path}`)).status).toBe(404);
  expect((await ines.chat("payroll-desk", "hello")).status).toBe(403);
  expect((await new TestClient(engine.url, "stale").chat("almanac", "hello")).text).toContain("expired");
});

test("turns that name no conversation find theirs again", async () => {
  const engine = await openSample();
  const jonas = await signIn(engine, "Jonas");
  const count = async () => (await jonas.get("/api/conversations/agent/ossen-orchestrator")).body.conversations.length;
  // The sample may bring conversations of its own, so the test compares with this number and not
  // with zero.
  const before = await count();
  const talk = [userMessage("a", "hello")];
  const first = await jonas.chat("ossen-orchestrator", { id: "page-1", messages: talk });
  // Builds the reply in the shape in which a page sends it back as part of the thread, with the id
  // that the stream announced.
  const reply = { id: first.events[0]?.messageId, role: "assistant", parts: [{ type: "text", text: wordsOf(first) }] };
  await jonas.chat("ossen-orchestrator", { id: "page-1", messages: [...talk, reply, userMessage("b", "go on")] });
  // The page was closed, and has another id for the same thread now.
  await jonas.chat("ossen-orchestrator", { id: "page-2", messages: [...talk, reply, userMessage("c", "and?")] });
  // Three turns, one new conversation. The second shares the page id with the first; the third has
  // a new page id, and beyond person and agent just the earlier messages `a` and the reply tie it
  // to the thread.
  expect(await count()).toBe(before + 1);
});

test.each(["", "over a restart of the engine"])(
  "a question ends the reply and its answer goes on %s",
  async (restart) => {
    // Made here and not by the engine, since the second engine has to open the same folder to find
    // the question.
    const dataDir = temporaryFolder();
    let engine = await openSample({ dataDir });
    let jonas = await signIn(engine, "Jonas");
    // The question is the last output because asking ends the reply: `onQuestion` closes it with
    // the title as fallback text, while the mind stays suspended in its call.
    const asked = outputs(await jonas.chat("porter", "what do 40 probes cost?")).at(-1);
    expect(asked).toMatchObject({
      status: "waiting_for_user",
      payload: { title: "Where shall I order the 40 probes?" },
    });
    // Reads the newest run. Like `waiting` below, it uses `jonas` at the time of the call, so
    // after a restart it asks the new engine and not the closed one.
    const run = async () => (await jonas.get("/api/admin/executions?limit=1")).body.executions[0];
    const { id, status } = await run();
    expect(status).toBe("awaiting_input");
    // Closing loses the suspended mind, which lives in memory alone. The answer then takes the
    // other way through `goOn`: a new stage is begun with the answer as its occasion, under the
    // run that had asked.
    if (restart) {
      await engine.close();
      engine = await openSample({ dataDir });
      jonas = await signIn(engine, "Jonas");
    }
    const conversation = (await jonas.get("/api/conversations/agent/porter")).body.conversations[0].id;
    const waiting = async () => (await jonas.get(`/api/user/pending?conversation_id=${conversation}`)).body;
    expect((await waiting()).conversation_asks).toMatchObject([{ request_id: asked.request_id }]);
    const ines = await signIn(engine, "Ines");
    expect((await ines.get(`/api/user/pending?conversation_id=${conversation}`)).body.conversation_asks).toEqual([]);
    // Ines's attempt to skip has to fail without closing the question, or the answer that Jonas
    // gives below would find nothing to answer.
    const respond = (client: TestClient) =>
      client.post(`/api/admin/ui-actions/${asked.request_id}/respond`, { action: "skip" });
    expect((await respond(ines)).status).toBe(404);

    const answer = `[ask_user response] For "${asked.payload.title}": Feldmann & Lohse`;
    // An approval holds the reply open, so reading has to stop at the request; nobody decides on
    // it in this test.
    const waits = ({ output }: Frame) => Object(output).approval_required === true;
    const words = await jonas.chat("porter", answer, { until: waits });
    // After a restart the mind starts afresh from the answer and repeats it in its words. Without
    // one it goes on right behind its question and comes to the purchase order.
    if (restart) expect(wordsOf(words)).toContain("Feldmann & Lohse");
    else expect(outputs(words).at(-1)).toMatchObject({ tool_name: "create_purchase_order" });
    expect((await waiting()).conversation_asks).toEqual([]);
    // One run covers question and answer in both cases. A second id would mean that the answer had
    // begun a run of its own.
    expect((await run()).id).toBe(id);
  },
);

// Both written forms of an answer are tried against a fresh engine where neither question is open.
// What was chosen, owls, has to reach the agent, while the marker and the title of the question
// must not show in its words.
test.each(['[ask_user response] For "First?": owls', '[ask_user reply] {"request_id":"over","answers":{"a":"owls"}}'])(
  "an answer to a question that is over is heard as what it says: %s",
  async (answer) => {
    const jonas = await signIn(await openSample(), "Jonas");
    const words = wordsOf(await jonas.chat("almanac", answer));
    expect(words).toContain("owls");
    expect(words).not.toMatch(/ask_user|First/);
  },
);

test("an approval keeps the reply open; allowed once for a kind of action, the next one runs unasked", async () => {
  const engine = await openSample();
  const jonas = await signIn(engine, "Jonas");
  const ask = "change the card of Herr Kessel";
  // Not awaited on purpose: the reply ends after the approval has been decided, which happens
  // further down, so waiting here would never finish.
  const reply = jonas.chat("almanac", ask);
  const { id } = await expect
    .poll(async () =>
      (await jonas.pendingApprovals()).find(({ tool_name }: { tool_name: string }) => tool_name === "invoke_mcp_tool"),
    )
    .toBeDefined()
    .then(async () => (await jonas.pendingApprovals())[0]);

  const preview = { approval_id: id, max_uses: 1, expires_in_minutes: 60 };
  const { proposal } = (await jonas.post("/api/user/grants/preview", preview)).body;
  // The order of the spreads matters: the scope is laid flat over the proposal, and `changes`
  // comes last so that a test can falsify a single value of what was previewed.
  const grant = (changes: object) =>
    jonas.post("/api/user/grants", { ...preview, ...proposal, ...proposal.scope, connection_id: null, ...changes });
  // The preview was for one use. Asking for 25 no longer fits the digest that came with it, so the
  // grant is refused; the unchanged request right after it goes through.
  expect((await grant({ max_uses: 25 })).body.code).toBe("consent_digest_mismatch");
  expect((await grant({})).body.grant).toMatchObject({ status: "active", uses_remaining: 1 });
  await jonas.approve(id);
  // The same stream first carries the request for approval and then, once it is given, the result:
  // true, then false.
  expect(outputs(await reply).map(({ approval_required }) => approval_required === true)).toEqual([true, false]);

  // A single output this time, with no request before it. That takes the one use of the grant from
  // 1 to 0, which is why it is exhausted afterwards.
  expect(outputs(await jonas.chat("almanac", ask))).toEqual([{ ok: true, tool: "update_card" }]);
  expect((await jonas.get("/api/user/grants")).body.grants[0].status).toBe("exhausted");
});

test.each([
  ["a decision", "It is done."],
  ["the end of the time for one", "I leave it."],
])("an agent goes on with %s after a restart of the engine, and keeps what it had written", async (_, end) => {
  const dataDir = temporaryFolder();
  // Plays two turns. For the message it writes a sentence and then waits in the tool call; for the
  // decision it just writes how it ended. The check before the call keeps the second turn from
  // asking for leave again.
  const mind: AgentMind = {
    async answer({ occasion }, stage) {
      const { outcome } = occasion.kind === "decision" ? occasion : {};
      stage.write(outcome ? (outcome.approved ? "It is done." : "I leave it.") : "I change it now.");
      if (occasion.kind === "message") await stage.callTool("create_purchase_order", {});
    },
  };
  const before = await openSample({ dataDir, mind });
  const isAsked = ({ output }: Frame) => Object(output).approval_required === true;
  // Leaves at the request for approval, when the first sentence has been written but the reply has
  // not ended. Closing the engine now has to save those words for the next one.
  await (await signIn(before, "Jonas")).chat("almanac", "change the card", { until: isAsked });
  await before.close();
  // Changes the stored approvals while no engine has the folder open, so that the next one starts
  // with a request whose time is over.
  if (end === "I leave it.") {
    expireApprovals(dataDir);
  }
  const jonas = await signIn(await openSample({ dataDir, mind }), "Jonas");
  const { id } = (await jonas.get("/api/conversations/agent/almanac")).body.conversations[0];
  const [approval] = (await jonas.get(`/api/user/pending?conversation_id=${id}`)).body.approvals;
  await jonas.approve(approval.id);
  const last = async () => (await jonas.get(`/api/conversations/${id}/messages`)).body.messages.at(-1);
  // The words from before the restart come first, then a blank line, then those of the second
  // turn, all in one message. It is polled because this reply has no reader and can be found in
  // the conversation alone.
  await expect.poll(last).toMatchObject({ role: "assistant", content: `I change it now.\n\n${end}` });
});

test("an agent that gets its leave only after a restart of the engine does what it was for", async () => {
  const dataDir = temporaryFolder();
  const before = await openSample({ dataDir });
  const isAsked = ({ output }: Frame) => Object(output).approval_required === true;
  await (await signIn(before, "Jonas")).chat("solder", "run the tests", { until: isAsked });
  await before.close();
  const jonas = await signIn(await openSample({ dataDir }), "Jonas");
  const [approval] = await jonas.pendingApprovals();
  // The call that had waited died with the first engine, so the decision has to carry out the tool
  // itself and then start the agent again to report on it.
  await jonas.approve(approval.id);
  const last = async () =>
    (await jonas.get(`/api/conversations/${approval.conversation_id}/messages`)).body.messages.at(-1);
  await expect.poll(last).toMatchObject({ role: "assistant", content: expect.stringMatching(/All 212 tests pass\.$/) });
});

// The columns are the id of the message sent last, the ids it puts aside, and whether the engine
// restarts. The rows without a restart both press Stop on "order" first; the third then sends a
// new message in its place.
test.each([
  ["is answered anew after a restart of the engine", "order", [], true],
  ["was stopped and is answered anew", "order", [], false],
  ["is written anew", "order_2", ["order"], false],
])("a call for a message that %s waits no longer, and one for another message does", async (_, id, aside, restart) => {
  const dataDir = temporaryFolder();
  const mind: AgentMind = {
    // Asks for one approval per message and waits there, so the number of pending approvals tells
    // how many messages are still being worked on.
    async answer({ occasion }, stage) {
      if (occasion.kind === "message") await stage.callTool("create_purchase_order", { for: occasion.text });
    },
  };
  let engine = await openSample({ dataDir, mind });
  let jonas = await signIn(engine, "Jonas");
  const isAsked = ({ output }: Frame) => Object(output).approval_required === true;
  const order = (messageId: string, more = {}) =>
    jonas.chat(
      "porter",
      { conversationId: "conv_orders", messages: [userMessage(messageId, messageId)], ...more },
      { until: isAsked },
    );
  // Stays untouched to the end. It shows that taking back "order" does not sweep away every
  // approval in the conversation.
  await order("other");
  await order("order");
  if (restart) {
    await engine.close();
    engine = await openSample({ dataDir, mind });
    jonas = await signIn(engine, "Jonas");
  } else await jonas.post("/api/chat/porter/stop", { messageId: "order" });
  const [again] = outputs(await order(id, { aside }));
  const { approvals } = (await jonas.get("/api/user/pending?conversation_id=conv_orders")).body;
  // Two are left: the one for "other" and the new one. If the first call for "order" were still
  // waiting, there would be three.
  expect(approvals).toEqual([expect.anything(), expect.objectContaining({ id: again.approval_id })]);
});

test("a question that was written anew stands there once, in the version that its user goes on with", async () => {
  const mind: AgentMind = {
    async answer({ occasion }, stage) {
      const text = occasion.kind === "message" ? occasion.text : "";
      stage.write(`${text}!`);
      // Hangs until the turn is stopped. The second argument of the promise is its reject, so the
      // abort makes `answer` throw, which `perform` does not count as a failure once the signal is
      // aborted.
      if (text === "slow") await new Promise((_, end) => stage.signal.addEventListener("abort", end));
    },
  };
  const jonas = await signIn(await openSample({ mind }), "Jonas");
  // `ids` is the thread as the page shows it, with the newest question last, and `aside` names the
  // questions it has put away. Each text equals its id, so the expected lists can be read
  // directly.
  const ask = (ids: string[], aside: string[] = [], until?: typeof isWord) => {
    const messages = ids.map((id) => userMessage(id, id));
    return jonas.chat("almanac", { conversationId: "conv_anew", messages, aside }, { until });
  };
  const kept = async () => (await jonas.get("/api/conversations/conv_anew/messages")).body;
  const said = async () => (await kept()).messages.map(({ content }: { content: string }) => content);
  await ask(["one"]);
  await ask(["two"], ["one"]);
  expect(await said()).toEqual(["two", "two!"]);
  // Reading stops at the first word while the mind still hangs. The next request puts "slow"
  // aside, and its unfinished answer "slow!" has to be kept all the same, as the last switch
  // shows.
  await ask(["one", "slow"], ["two"], isWord);
  await ask(["one", "three"], ["two", "slow"]);
  expect(await said()).toEqual(["one", "one!", "three", "three!"]);
  await ask(["four"], ["one", "two", "three"]);
  expect(await said()).toEqual(["four", "four!"]);
  // Goes back to a version that was put aside. "slow" is not the newest question here, so it comes
  // back with the answer it had and is not asked again.
  await ask(["one", "slow", "five"], ["two", "three", "four"]);
  expect(await said()).toEqual(["one", "one!", "slow", "slow!", "five", "five!"]);
  // Nobody could get at the others otherwise.
  const { versions } = await kept();
  // What is put aside stays available with its place in the thread. `follows` names the question
  // before it, or null at the start: "three" follows "one", not the answer "one!", and "three!"
  // follows "three".
  expect(versions.map(({ content, follows }: { [name: string]: string }) => [content, follows])).toEqual([
    ...[
      ["two", null],
      ["two!", "two"],
      ["three", "one"],
      ["three!", "three"],
      ["four", null],
      ["four!", "four"],
    ],
  ]);
});

// Works on the conversations directly, with `goBy` given the ids to show and then those to put
// aside. Of 500 messages, 200 go aside and 300 stay; then those 200 return and the other 300 go,
// which leaves 200.
test("what followed a question that is written anew stays where it is too much to be had as another version", () => {
  const engine = new Engine(temporaryFolder(), builtInMind, 1000);
  onTestFinished(() => engine.close());
  const { conversations } = engine;
  const { id } = conversations.create({ userId: "jonas", agentId: "almanac" });
  const ids = Array.from({ length: 500 }, (_, at) => `q${at}`);
  for (const messageId of ids) conversations.keep(id, { id: messageId, role: "user", content: "hello" });
  conversations.goBy(id, [], ids.slice(300));
  expect(conversations.count(id)).toBe(300);
  conversations.goBy(id, ids.slice(300), ids.slice(0, 300));
  expect(conversations.count(id)).toBe(200);
  // Brings all 500 back first, so that the next call tries to put the whole thread aside at once.
  // That is too much, and then nothing moves at all: the count stays at 500, not at some part of
  // it.
  conversations.goBy(id, ids, []);
  conversations.goBy(id, [], ids);
  expect(conversations.count(id)).toBe(500);
});

test("what an agent said to an answer that was written anew goes with that answer", async () => {
  // The first message leads to two questions with "begun" between them, so "begun" is said in
  // response to the answer and not to the message. Any other text gets "fresh".
  const mind: AgentMind = {
    async answer({ occasion }, stage) {
      if (occasion.kind !== "message" || occasion.text !== "one") return stage.write("fresh");
      await stage.ask({ type: "confirm", title: "First?" });
      stage.write("begun");
      await stage.ask({ type: "confirm", title: "Second?" });
    },
  };
  const jonas = await signIn(await openSample({ mind }), "Jonas");
  const ask = (text: string, aside: string[] = []) => {
    // Id and text are the same here too, so the answer can be put aside by its own words further
    // down.
    const messages = text === "one" ? [] : [userMessage("one", "one")];
    messages.push(userMessage(text, text));
    return jonas.chat("almanac", { conversationId: "conv_asks", messages, aside });
  };
  const yes = '[ask_user response] For "First?": yes';
  await ask("one");
  await ask(yes);
  // Replaces the answer by another message. The run had begun with "one" but went on with the
  // answer, and `goOnWith` records that; "begun" therefore belongs to the answer and has to vanish
  // with it.
  await ask("something else", [yes]);
  const said = async () => JSON.stringify((await jonas.get("/api/conversations/conv_asks/messages")).body.messages);
  await expect.poll(said).toContain("fresh");
  expect(await said()).not.toContain("begun");
});

test("a list of chats counts their messages without reading them", async () => {
  const jonas = await signIn(await openSample(), "Jonas");
  // Watches the queries of every store and still lets them run. The prototype is shared, so the
  // spy has to be removed again or it would go on recording in later tests.
  const all = vi.spyOn(Store.prototype, "all");
  onTestFinished(() => all.mockRestore());
  expect((await jonas.get("/api/conversations/agent/almanac")).status).toBe(200);
  const { contexts, calls } = all.mock;
  const at = calls.findIndex(([sql]) => sql.includes("message_count"));
  const [sql, ...values] = calls[at] ?? [];
  // Runs the same statement with the same values on the very store that had used it, now asking
  // SQLite how it would proceed. SEARCH means that it goes by an index, where SCAN would mean
  // going through all rows. The alias `m` and the name of the index are part of the compared text,
  // so renaming either breaks this test.
  const plan = Object(contexts[at]).all(`EXPLAIN QUERY PLAN ${sql}`, ...values);
  expect(plan).toContainEqual(
    expect.objectContaining({ detail: expect.stringContaining("SEARCH m USING INDEX shown_messages") }),
  );
});

test("a deleted conversation takes along what still waited in it", async () => {
  const engine = await openSample();
  const jonas = await signIn(engine, "Jonas");
  const inbox = async () => (await jonas.get("/api/admin/inbox")).body.counts.total;
  const before = await inbox();
  const [{ request_id }] = outputs(await jonas.chat("almanac", "ask me"));
  // Matches the frame at which the second message waits for leave. Its reply would not end by
  // itself, so reading has to stop there.
  const isAsked = ({ output }: Frame) => Object(output).approval_required === true;
  await jonas.chat("almanac", "change the card", { until: isAsked });
  expect(await inbox()).toBe(before + 1);
  const [{ id }] = (await jonas.get("/api/conversations/agent/almanac")).body.conversations;
  expect((await jonas.send("DELETE", `/api/conversations/${id}`)).status).toBe(200);
  // The count returns to where it began, and the question can no longer be answered either. Left
  // behind, both would ask for a decision about a conversation that nobody can open.
  expect(await inbox()).toBe(before);
  expect((await jonas.post(`/api/admin/ui-actions/${request_id}/respond`, { action: "skip" })).status).toBe(404);
});

/**
 * Usable in the tests above although it is declared here: their bodies run after the whole module
 * has been loaded.
 */
const isWord = ({ type }: Frame) => type === "text-delta";

test("a reply is written to its end although its reader has left, and is not run again for a repeat", async () => {
  const engine = await openSample({ agentSpeed: 100 });
  const jonas = await signIn(engine, "Jonas");
  const turn = { conversationId: "conv_left", messages: [userMessage("slow", "take your time")] };
  // The same question, read to its end in another conversation, gives the text that the abandoned
  // reply has to reach.
  const whole = wordsOf(await jonas.chat("almanac", { ...turn, conversationId: "conv_read" }));
  await jonas.chat("almanac", turn, { key: "k1", until: isWord });
  const repeat = () => jonas.chat("almanac", turn, { key: "k1" });
  // Holds while the first reply is still being written: its key is taken, so a repeat is turned
  // away and does not start a second run. Once it has ended, the same request gets the stored
  // outcome, marked as replayed.
  expect((await repeat()).text).toContain("idempotency_in_progress");
  const stored = async () => (await jonas.get("/api/conversations/conv_left/messages")).body.messages.at(-1).content;
  await expect.poll(stored).toBe(whole);
  await expect.poll(async () => (await repeat()).headers.get("idempotent-replayed")).toBe("true");
});

test("Stop keeps what was written and frees the key; a turn that has ended is not run again", async () => {
  const engine = await openSample({ agentSpeed: 10 });
  const [jonas, ines] = [await signIn(engine, "Jonas"), await signIn(engine, "Ines")];
  const body = (text: string) => ({ id: "page", messages: [userMessage("slow", text)] });
  await jonas.chat("almanac", body("take your time"), { key: "k1", until: isWord });
  const runs = async () => (await jonas.get("/api/admin/executions?limit=1")).body.executions;
  const stop = async (client: TestClient) =>
    (await client.post("/api/chat/almanac/stop", { messageId: "slow" })).body.stopped;
  // The calls run in the order written. Ines tries first, while the reply is certainly not yet
  // stopped by Jonas, so her false means that she may not stop it and not that it was over.
  expect([await stop(ines), await stop(jonas)]).toEqual([false, true]);
  await expect.poll(async () => (await runs())[0].status).toBe("canceled");
  const [{ id }] = await runs();
  expect((await jonas.get(`/api/user/runs/${id}`)).body.run.end_reason).toBe("client_aborted");
  const { conversations } = (await jonas.get("/api/conversations/agent/almanac")).body;
  const kept = (await jonas.get(`/api/conversations/${conversations[0].id}/messages`)).body.messages;
  expect(kept.at(-1).content).toContain("Station");

  // The key k1 was used for the stopped turn. That it now brings a full answer to other words
  // shows that Stop has released it; the repeat after it finds a finished turn and is only told
  // so.
  const whole = await jonas.chat("almanac", body("station 3"), { key: "k1" });
  expect(wordsOf(whole)).toContain("Station 3 reads");
  const repeat = await jonas.chat("almanac", body("station 3"), { key: "k1" });
  expect([repeat.headers.get("idempotent-replayed"), JSON.parse(repeat.text).deduplicated]).toEqual(["true", true]);
});

test("an agent is at work while it writes, and not while it waits for the answer to a question", async () => {
  const jonas = await signIn(await openSample({ agentSpeed: 10 }), "Jonas");
  // Goes by `isAtWork`, which leaves out stages whose mind waits for an answer. Such a wait may
  // never end, and the page would show an agent at work for good.
  const isWorking = async () => (await jonas.get("/api/user/pending?conversation_id=conv_asked")).body.working;
  const say = (id: string, text: string, until?: typeof isWord) =>
    jonas.chat("almanac", { conversationId: "conv_asked", messages: [userMessage(id, text)] }, { until });
  await say("m1", "ask me");
  expect(await isWorking()).toBe(false);
  await say("m2", "take your time", isWord);
  // The question of the first message has not been answered, yet the second turn counts, since the
  // check looks at each stage and not at the conversation as a whole.
  expect(await isWorking()).toBe(true);
  await jonas.post("/api/chat/almanac/stop", { messageId: "m2" });
  await expect.poll(isWorking).toBe(false);
});

test.each([
  ["an answer", "almanac", "ask me"],
  ["leave", "dispatch", "tell the growers"],
])(
  "an agent that waits for %s keeps nothing of the long thread that was sent with the message",
  async (_, slug, words) => {
    const ines = await signIn(await openSample(), "Ines");
    const before = await memoryInUse();
    const until = ({ type }: Frame) => type === "tool-output-available";
    for (let chat = 0; chat < 5; chat++) {
      // Each message has 100,000 letters, so a thread has 5 million and the five chats 25 million.
      // Even at one byte a letter, keeping them would go well past the 15 million allowed below.
      // The number of the chat in the text makes the threads differ.
      const thread = Array.from({ length: 50 }, (_, place) =>
        userMessage(`b${chat}-${place}`, `${chat} `.repeat(50_000)),
      );
      await ines.chat(slug, { id: `p${chat}`, messages: [...thread, userMessage(`m${chat}`, words)] }, { until });
    }
    // Polled, because memory that is no longer needed is not given back at once.
    await expect.poll(async () => (await memoryInUse()) - before).toBeLessThan(15_000_000);
  },
);

test("plan mode only reads, and a view is told to the agent only as far as the person may see it", async () => {
  const engine = await openSample();
  const [ines, jonas] = [await signIn(engine, "Ines"), await signIn(engine, "Jonas")];
  const turn = (text: string, more: object) => ({ id: "page", messages: [userMessage(`${text}`, text)], ...more });
  // The tool that would write has to fail with a reason in the stream, and the reply itself still
  // goes on to its end.
  const reply = await jonas.chat("dispatch", turn("tell the growers", { planMode: true }));
  expect(reply.events.find(({ type }) => type === "tool-output-error")?.errorText).toContain("only reading");
  const look = (view: object) => ines.chat("almanac", turn("what am I looking at?", { view_context: view }));
  const task = (await ines.post("/api/crewline/tasks", { title: "Oil the hinges" })).body.data;
  const seen = await look({ channelSlug: "firmware" });
  const hidden = await look({ channelSlug: "payroll" });
  const onBoard = await look({ taskId: task.id });
  // The header tells whether the view was used. For the hidden channel the words are checked as
  // well, since a skipped view must not be mentioned to the person either.
  const answers = [seen, hidden, onBoard].map(({ headers }) => headers.get("x-view-context"));
  expect(answers).toEqual(["applied", "skipped", "applied"]);
  expect(wordsOf(seen)).toContain("#firmware");
  expect(wordsOf(onBoard)).toContain(`${task.taskKey} “Oil the hinges”`);
  expect(wordsOf(hidden)).not.toContain("payroll");
});

test("a plain text gets a plain text", async () => {
  const engine = await openSample();
  const jonas = await signIn(engine, "Jonas");
  const { status, body } = await jonas.post("/api/chat/almanac", { message: "station 3" });
  expect([status, body]).toEqual([
    200,
    "Station 3 reads 3.4 °C, the thermometer in the row 3.5. Its battery has 3.9 V.",
  ]);
  // Numbers the words, as in "0word 1word 2word", so that no two are alike. The message has the
  // outward form of a question with choices, with 40,000 words before the first rule and as many
  // between the two. A search that began anew at each place would take far longer than the limit
  // allows.
  const words = (start: string) => Array.from({ length: 40_000 }, (_, at) => `${at}${start}`).join(" ");
  const began = workedMs();
  const message = `${words("word")}\n\n---\n${words("text")}\n---\nChoose: yes | no`;
  expect((await jonas.post("/api/chat/almanac", { message })).body).toMatch(/yes$/);
  expect(workedMs() - began).toBeLessThan(2000);
});

test("nobody reaches what waits in a channel by naming a conversation after it", async () => {
  const engine = await openSample({
    extra: { people: [{ name: "Dee", email: "dee@test.example", password: "correct horse" }] },
  });
  const [jonas, dee] = await Promise.all([signIn(engine, "Jonas"), signIn(engine, "Dee")]);
  const { channel } = (await jonas.post("/api/channels", { name: "Vault", is_private: true })).body;
  await jonas.post(`/api/channels/${channel.slug}/members`, { memberId: "porter", memberType: "agent" });
  const socket = await jonas.socket(channel.slug);
  socket.send({ type: "message", content: "@porter what do 40 probes cost?" });
  const { requestId } = await socket.next("ask_user");

  // Dee was not added to the private channel and still gets its id. Knowing the id must therefore
  // open nothing when she passes it off as that of a conversation.
  expect((await dee.get(`/api/channels/${channel.slug}`)).body.channel.id).toBe(channel.id);
  const turn = { conversationId: channel.id, messages: [userMessage("m", "hello")] };
  expect((await dee.chat("porter", turn)).status).toBe(404);
  expect((await dee.get(`/api/user/pending?conversation_id=${channel.id}`)).body.conversation_asks).toEqual([]);
  // The status is not looked at. What counts is the check after it, that the question still waits
  // for Jonas.
  await dee.send("DELETE", `/api/conversations/${channel.id}`);
  const { asks } = (await jonas.get(`/api/user/pending?channel_id=${channel.id}`)).body;
  expect(asks.map((ask: { request_id: string }) => ask.request_id)).toEqual([requestId]);
});

test("a single question, whose words can be another's, reads nothing that only its sender may see", async () => {
  const mind: AgentMind = {
    // Lets the list of tasks through unchanged, so the answer shows exactly what the agent was
    // allowed to read.
    async answer(_, stage) {
      const { result } = await stage.callTool("task_list", { mine: true });
      stage.write(JSON.stringify(result));
    },
  };
  const leila = await signIn(await openSample({ agentSpeed: 100_000, mind }), "Leila");
  const answer = await leila.post("/api/chat/almanac", { message: "What is on my list?" });
  // Sent as a single message, the question is not answered in Leila's name, so her own list comes
  // back empty. The chat after it asks the same and does find tasks, which proves that the list
  // was withheld and not simply empty.
  expect(answer.body).toBe('{"tasks":[]}');
  expect(wordsOf(await leila.chat("almanac", "What is on my list?"))).toContain("TASK-");
});

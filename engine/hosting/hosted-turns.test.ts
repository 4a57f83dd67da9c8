/*
 * Plays both sides of a hosted conversation against a running sample engine: a person who chats,
 * and the program on the machine that claims and completes turns. openHost prepares the agent and
 * its first launch, and openTurn goes on to a claimed turn with a relay. Chats are mostly started
 * without awaiting them, because their reply ends only after the machine's side has acted. A
 * machine counts as live only once it has asked for a turn, so tests ask once before they chat.
 */
import { setTimeout as delay } from "node:timers/promises";
import { expect, test, vi } from "vitest";
import { newId } from "../core/ids";
import type { RunningEngine } from "../index";
import { openSample, signIn, TestClient, userMessage, wordsOf } from "../test-client";

/** The machine's side, as its program speaks it. */
async function openHost(engine: RunningEngine, agent = "agt_stockroom") {
  const ada = await signIn(engine, "Jonas");
  // Without this the agent is answered by the engine's own mind and no turn is ever queued.
  await ada.put(`/api/admin/agents/${agent}`, { turn_host: "local" });
  const launch = async () => {
    const { status, body } = await ada.post(`/api/admin/agents/${agent}/launch-credential`);
    expect([status, body.credential.length > 30]).toEqual([201, true]);
    const program = new TestClient(engine.url, body.credential);
    return {
      ask: (path: string, body: object = {}) => program.post(`/api/harness/agents/${agent}${path}`, body),
      /** Asks until there is a turn, as the program does. */
      next: () =>
        vi.waitFor(
          async () => {
            // Each request here is a real claim. Polling stops at the first turn, since one more
            // request would take that turn back.
            const { body } = await program.post(`/api/harness/agents/${agent}/turns/next`);
            if (!body.turn) throw new Error("nothing waits");
            return body.turn;
          },
          { timeout: 20_000, interval: 20 },
        ),
    };
  };
  return { ada, launch, host: await launch() };
}

const conversationId = "conv_0123456789abcdef0123456789abcdef";
const failureIn = (text: string) => JSON.parse(text);

test("an agent on somebody's machine answers from there, with the workspace's tools", async () => {
  const engine = await openSample();
  const { ada, host } = await openHost(engine);
  // The credential has been issued, but no program has asked for a turn yet, so the chat is
  // refused before anything is queued.
  const offline = await ada.chat("stockroom", "anybody there?");
  expect([offline.status, failureIn(offline.text)]).toMatchObject([503, { reason: "no_live_host" }]);

  // Finds no turn, but makes the machine live, which the next chat needs.
  await host.ask("/turns/next");
  const message = { conversationId, messages: [userMessage("q1", "What is on shelf 4?")] };
  const replying = ada.chat("stockroom", message);
  const turn = await host.next();
  expect(turn).toMatchObject({ channel_id: conversationId, parent_id: null });
  // The occasion is the last part of the prompt, after any history and memory, hence the anchor at
  // the end.
  expect(turn.prompt).toMatch(/writes:\nWhat is on shelf 4\?$/);
  expect(turn.system_prompt).toContain("You are Stockroom");

  const { body } = await host.ask(`/turns/${turn.id}/relay`);
  const { ticket, url, allowed_tools } = body.relay;
  expect(url).toBe(`${engine.url}/api/mcp-relay/${turn.id}`);
  expect(allowed_tools).toContain("mcp__workspace__read_station");
  expect(allowed_tools).not.toContain("mcp__workspace__Bash");
  const call = {
    jsonrpc: "2.0",
    id: 1,
    method: "tools/call",
    params: { name: "read_station", arguments: { station: 4 } },
  };
  const relay = new TestClient("", ticket);
  expect((await relay.post(url, call)).body.result.content[0].text).toContain('"temperature": 3.4');
  // The ticket is still good, but names another turn than the path does.
  expect((await relay.post(url.replace(turn.id, "turn_other"), call)).status).toBe(401);
  // A relay ticket doesn't serve as a session on the ordinary routes.
  expect((await relay.post(`${engine.url}/api/channels`, {})).status).toBe(401);

  expect((await host.ask(`/turns/${turn.id}/complete`, { content: "Forty probes." })).status).toBe(200);
  const reply = await replying;
  expect(wordsOf(reply)).toBe("Forty probes.");
  const news = reply.events.filter(({ type }) => type === "data-dedicated-host");
  // The first state is told when the turn enters the queue, the second when the machine claims it.
  expect(news.map(({ data }) => Object(data).state)).toEqual(["queued", "running"]);
  expect(reply.events.map(({ type }) => type)).toContain("tool-output-available");
  // A repeated completion must not end the program.
  expect((await host.ask(`/turns/${turn.id}/complete`, { content: "Again." })).status).toBe(410);
  // The ticket has not run out after its few moments; it fails because the settled turn is gone
  // from the map.
  expect((await relay.post(url, call)).status).toBe(401);
});

/** Begins a turn, and calls the workspace's tools in it; told is what went wrong. */
async function openTurn(ada: TestClient, { ask, next }: Awaited<ReturnType<typeof openHost>>["host"]) {
  await ask("/turns/next");
  // A fresh message id lets a test open several turns in the same conversation.
  const replying = ada.chat("stockroom", { conversationId, messages: [userMessage(newId("q"), "Do it")] });
  const turn = await next();
  const { ticket, url } = (await ask(`/turns/${turn.id}/relay`)).body.relay;
  const relay = new TestClient("", ticket);
  return {
    // Gives the text of the error, or an empty string when the call went well.
    async call(name: string, args: object): Promise<string> {
      const { body } = await relay.post(url, { id: 1, method: "tools/call", params: { name, arguments: args } });
      return body.result.isError ? body.result.content[0].text : "";
    },
    async end() {
      await ask(`/turns/${turn.id}/complete`, { content: "Done." });
      await replying;
    },
  };
}
const long = "a".repeat(900_000);

test("calls of one turn hold only so much, and its message little of that", async () => {
  const { ada, host } = await openHost(await openSample());
  const turn = await openTurn(ada, host);
  const failures: string[] = [];
  // Arguments of this size weigh 901,014 letters with the fixed share. Three of them make
  // 2,703,042, still below 4,000,000, so the arguments alone don't explain why the third call is
  // refused; answers count as well.
  while (failures.length < 4) failures.push(await turn.call("read_station", { station: long }));
  expect(failures.map((text) => text.slice(0, 17))).toEqual(["", "", "This was too much", "This was too much"]);
  // The refused calls were not added to the total, so a small one still goes through.
  expect(await turn.call("read_station", { station: "Kellerweg" })).toBe("");
  await turn.end();
  const { messages } = (await ada.get(`/api/conversations/${conversationId}/messages`)).body;
  // toMatchObject wants arrays of equal length, so this also proves that the two long calls were
  // left out of the stored message.
  expect(JSON.parse(messages.at(-1).tool_calls)).toMatchObject([{ args: { station: "Kellerweg" } }]);
});

test("calls that wait for leave hold only so much, also when their turns have ended", async () => {
  const { ada, host } = await openHost(await openSample());
  const first = await openTurn(ada, host);
  // The sample may hold approvals already, so only the increase is checked.
  const waiting = (await ada.pendingApprovals()).length;
  // Not awaited, because the calls stay open until somebody decides on them. Each weighs 901,011
  // letters, 2,703,033 together, so the limit of the turn itself lets all three pass.
  for (let calls = 0; calls < 3; calls++) void first.call("send_sms", { text: long }).catch(() => {});
  await expect.poll(async () => (await ada.pendingApprovals()).length).toBe(waiting + 3);
  await first.end();
  const second = await openTurn(ada, host);
  // A new turn starts counting at 0 and this text is short, so the refusal can only come from what
  // still waits from the first turn. Its wording differs from that of the turn's limit, too.
  expect(await second.call("send_sms", { text: "Frost tonight" })).toMatch("So much waits");
  await second.end();
});

test("a reply that takes longer than the conversation stays open comes later", async () => {
  // The short patience also quickens the check for overdue turns, which then runs every 100 ms, a
  // quarter of it.
  const engine = await openSample({ hostPatienceMs: 400 });
  const { ada, host } = await openHost(engine);
  const stored = async () => (await ada.get(`/api/conversations/${conversationId}/messages`)).body.messages;
  await host.ask("/turns/next");
  const replying = ada.chat("stockroom", { conversationId, messages: [userMessage("q1", "Count everything")] });
  const turn = await host.next();
  const last = (await replying).events.at(-1);
  expect(last?.type).toBe("error");
  // Only the conversation is let go here. The turn stays claimed in the map, which is why the
  // completion below still finds it.
  expect(failureIn(String(last?.errorText))).toMatchObject({
    code: "dedicated_host_no_reply",
    reason: "still_running",
  });
  // Just the person's message so far; the error was not stored as a reply.
  expect(await stored()).toHaveLength(1);
  await host.ask(`/turns/${turn.id}/complete`, { content: "Nine hundred." });
  await vi.waitFor(async () =>
    expect((await stored()).at(-1)).toMatchObject({ role: "assistant", content: "Nine hundred." }),
  );

  // One that nobody takes ends, and may be sent again.
  const message = { conversationId, messages: [userMessage("q2", "And now?")] };
  // The machine is live but doesn't ask, so the turn stays unclaimed until patience runs out.
  // Since nothing has begun, the same message with the same key is accepted again below.
  const unheard = await ada.chat("stockroom", message, { key: "key-of-q2" });
  expect(failureIn(String(unheard.events.at(-1)?.errorText))).toMatchObject({ reason: "not_picked_up" });
  const again = ada.chat("stockroom", message, { key: "key-of-q2" });
  const { id } = await host.next();
  await host.ask(`/turns/${id}/complete`, { failed: "the disk is full" });
  const end = (await again).events.at(-1);
  // The machine's own words replace the standard sentence, while code and reason stay fixed for
  // the pages.
  expect(failureIn(String(end?.errorText))).toEqual({
    code: "dedicated_host_failed",
    reason: "host_failed",
    message: "the disk is full",
  });
});

test("a turn that is stopped while its files are read doesn't wait for the machine", async () => {
  const { ada, host } = await openHost(await openSample());
  await host.ask("/turns/next");
  // About 975,000 bytes once decoded, just within what an upload may hold.
  const picture = {
    name: "shelf.png",
    mimeType: "image/png",
    content: `data:image/png;base64,${"A".repeat(1_300_000)}`,
  };
  const attachments: { id: string }[] = [];
  // Forty of them keep the engine reading long enough for the stop to arrive before the turn is
  // queued.
  while (attachments.length < 40) attachments.push({ id: (await ada.post("/api/uploads", picture)).body.id });
  const messages = [userMessage("q1", "What is on these?")];
  // Leaves the stream at its first sign of life, while the files are still being read.
  await ada.chat("stockroom", { conversationId, messages, attachments }, { until: ({ type }) => type === "start" });
  expect((await ada.post("/api/chat/stockroom/stop", { messageId: "q1" })).body.stopped).toBe(true);
  const run = async () => (await ada.get("/api/admin/executions?limit=1")).body.executions[0].status;
  // No machine claims anything here. A listener added to a signal that has already aborted is
  // never called, so the engine has to look at the signal after reading; otherwise the turn would
  // sit in the queue.
  await expect.poll(run).toBe("canceled");
});

test("a new launch ends the one before and takes over its turn", async () => {
  const engine = await openSample();
  const { ada, host, launch } = await openHost(engine);
  await host.ask("/turns/next");
  const replying = ada.chat("stockroom", "Still there?");
  const turn = await host.next();
  const second = await launch();
  // Launching again has made the first credential worthless, even for the turn that its program
  // had claimed.
  expect((await host.ask(`/turns/${turn.id}/complete`, { content: "Old." })).status).toBe(403);
  expect((await host.ask("/turns/next")).status).toBe(403);
  // The new one takes a while to start.
  await delay(1200);
  expect((await second.next()).id).toBe(turn.id);
  await second.ask(`/turns/${turn.id}/complete`, { content: "New." });
  expect(wordsOf(await replying)).toBe("New.");
  expect((await ada.get("/api/admin/agents/agt_stockroom/presence")).body).toMatchObject({ live: true });
  const ines = await signIn(engine, "Ines");
  expect((await ines.post("/api/admin/agents/agt_stockroom/launch-credential")).status).toBe(403);
  expect((await new TestClient(engine.url).post("/api/harness/agents/agt_stockroom/turns/next")).status).toBe(401);
});

test("a turn that was lost on the line is taken up again at once, and given up when it is lost once more", async () => {
  const engine = await openSample();
  const { ada, host } = await openHost(engine);
  await host.ask("/turns/next");
  const replying = ada.chat("stockroom", "Are you there?");
  const { id } = await host.next();
  // Asking again while holding a turn means that it was lost. It had been claimed once, so it is
  // freed and handed out a second time within the same request.
  expect((await host.next()).id).toBe(id);
  // Now it has been claimed twice, so it is settled as failed and removed, which leaves nothing to
  // hand out.
  expect((await host.ask("/turns/next")).body).toEqual({ turn: null });
  expect(failureIn(String((await replying).events.at(-1)?.errorText))).toMatchObject({ reason: "queue_lapsed" });
});

test("the machine of somebody who is no administrator any more hears and does nothing", async () => {
  const engine = await openSample();
  const { ada, host } = await openHost(engine);
  await host.ask("/turns/next");
  const replying = ada.chat("stockroom", "Only for you");
  const turn = await host.next();
  const { ticket, url } = (await host.ask(`/turns/${turn.id}/relay`)).body.relay;
  // A function, so that the same ticket can be tried before and after the role changes.
  const list = () => new TestClient("", ticket).post(url, { jsonrpc: "2.0", id: 1, method: "tools/list" });
  expect((await list()).status).toBe(200);

  const { id } = (await ada.get("/api/auth/me")).body.user;
  // The role is changed with a separate administrator's login, not with the session of the person
  // who loses it.
  const console = await ada.post("/api/admin/login", { secret: engine.adminSecret });
  await new TestClient(engine.url, console.body.token).put(`/api/admin/users/${id}`, { role: "user" });
  expect((await host.ask("/turns/next")).status).toBe(403);
  expect((await host.ask("/run", { message: "Text all growers" })).status).toBe(403);
  // The turn is still open and the ticket fresh; what fails is the launch behind them.
  expect((await list()).status).toBe(401);
  // Nobody can complete the turn any more, so closing the engine is what ends the waiting chat,
  // whichever way it ends.
  await engine.close();
  await replying.catch(() => undefined);
});

test("whoever is taken out of a private channel sees nothing more of what an agent does there", async () => {
  const engine = await openSample();
  const { ada, host } = await openHost(engine);
  const ines = await signIn(engine, "Ines");
  const { id } = (await ines.get("/api/auth/me")).body.user;
  const { slug } = (await ada.post("/api/channels", { name: "shelves", is_private: true })).body.channel;
  const members = `/api/channels/${slug}/members`;
  await ada.post(members, { memberId: id, memberType: "user" });
  // The agent has to be a member as well to be addressed in the private channel.
  await ada.post(members, { memberId: "agt_stockroom", memberType: "agent" });
  await host.ask("/turns/next");
  (await ada.socket(slug)).send({ type: "message", content: "@stockroom what lies on shelf 4?" });
  const turn = await host.next();
  const [run] = (await ada.get("/api/admin/executions?limit=1")).body.executions;
  const { ticket, url } = (await host.ask(`/turns/${turn.id}/relay`)).body.relay;
  const work = (station: string) =>
    new TestClient("", ticket).post(url, {
      ...{ jsonrpc: "2.0", id: 1, method: "tools/call" },
      params: { name: "read_station", arguments: { station } },
    });

  await work("the first");
  let hasOpened = false;
  // The callback notes that events arrive and returns false, so reading goes on until the engine
  // ends the stream.
  const watching = ines.events(`/api/executions/${run.id}/stream`, {}, () => {
    hasOpened = true;
    return false;
  });
  // Removing the person before the stream is open would test only the refusal at the door, not the
  // cutting off of somebody who already watches.
  await vi.waitFor(() => expect(hasOpened).toBe(true));
  await ada.send("DELETE", `${members}/${id}`);
  await work("the second");
  const { events } = await watching;
  // The stream closes with a request to reconnect, and the new attempt below meets a 404, as if
  // the run didn't exist.
  expect(events.at(-1)).toEqual({ type: "heartbeat", reconnect: true });
  expect(JSON.stringify(events)).not.toContain("the second");
  expect((await ines.events(`/api/executions/${run.id}/stream`)).status).toBe(404);
  await host.ask(`/turns/${turn.id}/complete`, { content: "Probes." });
});

test("a single run keeps its machine present until it has ended", async () => {
  const engine = await openSample();
  const { host } = await openHost(engine);
  // This run is answered by the engine itself, so the program claims no turn and only reports its
  // presence.
  const { body } = await host.ask("/run", { message: "what lies on shelf 4?" });
  expect(body.executionId).toMatch(/^trc_/);
  // Presence is granted while the run goes on and refused once it has ended, which tells the
  // program that it may stop.
  await vi.waitFor(async () => expect((await host.ask("/presence")).status).toBe(403), { timeout: 20_000 });
});

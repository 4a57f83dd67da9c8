/*
 * Checks the joining of channels to messenger rooms from both ends: a signed-in member reads and
 * writes through the engine's API and sockets, while `outside` writes and reads in the messenger
 * itself. Most of it starts with `open`, which returns once the Telegram bot is connected.
 * Deliveries run in the background, so results are polled or awaited on a socket, and where
 * something must not happen, a later event that is sure to come is usually awaited first. The
 * tests on storage build an `Engine` directly, to reach its store and its messengers.
 */
import { createHash } from "node:crypto";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { setTimeout as sleep } from "node:timers/promises";
import { expect, onTestFinished, test } from "vitest";
import { z } from "zod";
import { builtInMind } from "../agents/built-in-mind";
import { postMessage } from "../channels/post-message";
import { recordsOf } from "../core/records";
import { Engine } from "../engine";
import type { EngineOptions, RunningEngine } from "../index";
import { openSample, signIn, TestClient, temporaryFolder } from "../test-client";

const telegram = "/api/admin/telegram-bots";
/**
 * The sample already joins this room to #frost-alerts, so a write without a room lands there, and
 * mapping it once more is refused.
 */
const chat = "-1002218840017";

interface Line {
  id: string;
  author: string;
  text: string;
  /**
   * The id of the line that this one answers, or null when it stands in the room by itself.
   */
  thread: string | null;
}

/** Somebody who writes in a messenger, and reads there. */
const outside = (url = "") => {
  const client = new TestClient(url);
  return {
    // Gives back the id of the new line, which later serves as a thread to answer in or to compare
    // with. An empty thread becomes undefined, so that JSON leaves the field out.
    write: async (text: string, { author = "Marta", room = chat, thread = "" } = {}): Promise<string> =>
      (await client.post("/write", { room, text, author, thread: thread || undefined })).body.id,
    // A room that nobody has written in yet reads as an empty list, so a poll may begin before its
    // first line is there.
    lines: async (room = chat): Promise<Line[]> =>
      (await client.get("/state")).body.rooms.find(({ id }: { id: string }) => id === room)?.lines ?? [],
    mood: (mood: object) => client.post("/mood", mood),
  };
};

async function open(options: Partial<EngineOptions> = {}) {
  const engine = await openSample({ ...options, tools: { telegram: 0, slack: 0 } });
  const jonas = await signIn(engine, "Jonas");
  const [bot] = (await jonas.get(telegram)).body.bots;
  const isConnected = async () => (await jonas.get(`${telegram}/${bot.id}/webhook`)).body.webhook?.registered;
  // The engine can be open before the messenger knows where to deliver. Without this wait, the
  // first line that a test writes outside could get lost.
  await expect.poll(isConnected).toBe(true);
  return { engine, jonas, bot, people: outside(engine.tools.telegram) };
}

/**
 * Goes through the whole sign-in as a browser and an app would: the state from the authorize
 * address goes back with the form, the code comes in the redirect, and the verifier is shown only
 * at the exchange, where it has to match the challenge sent at the start. The account is linked to
 * Slack afterwards, which is what lets the engine write to that person there.
 */
async function signInThroughSlack({ url, people }: RunningEngine, email: string): Promise<void> {
  const client = new TestClient(url);
  // 43 characters is the shortest verifier that PKCE allows.
  const codeVerifier = "v".repeat(43);
  const codeChallenge = createHash("sha256").update(codeVerifier).digest("base64url");
  const redirect = "qor://auth-callback";
  const { authorizeUrl } = (await client.post("/api/slack-login/begin", { redirect, codeChallenge })).body;
  const state = new URL(authorizeUrl).searchParams.get("state") ?? "";
  const form = new URLSearchParams({ state, email, password: people[0]?.password ?? "" }).toString();
  const type = { "Content-Type": "application/x-www-form-urlencoded" };
  // The redirect leads to an address of the app's own scheme, so it is read from its header and
  // not followed.
  const back = (await client.send("POST", "/sign-in/slack", form, type)).headers.get("location") ?? "";
  await client.post("/api/slack-login/exchange", { code: new URL(back).searchParams.get("code"), codeVerifier });
}

/**
 * The messages come with the newest at the end, hence the last of them.
 */
const latest = async (client: TestClient, slug = "frost-alerts") =>
  (await client.get(`/api/channels/${slug}/messages?limit=5`)).body.messages.at(-1);

test("what is written on one side arrives on the other once, in its thread, and never comes back", async () => {
  const { jonas, people } = await open();
  await people.mood({ repeats: true });
  const socket = await jonas.socket("frost-alerts");
  const root = await people.write("Ice on the lower gate");
  expect(await socket.next("message")).toMatchObject({
    authorType: "system",
    authorName: "@halmwetter_frost_bot",
    content: "**Marta**: Ice on the lower gate",
  });
  socket.send({ type: "message", content: "Thanks, Tomasz drives up" });
  await expect.poll(() => people.lines()).toHaveLength(2);
  const [, answer] = await people.lines();
  expect(answer).toMatchObject({ text: "Jonas Ekdahl: Thanks, Tomasz drives up", thread: null });

  await people.write("Good", { thread: answer?.id });
  // The first message on the socket is Jonas's own from above, which comes back to him as well;
  // Marta's reply is the second.
  const reply = await socket.next("message").then(() => socket.next("message"));
  expect(reply).toMatchObject({ content: "**Marta**: Good", parentId: expect.any(String) });
  // This has to pick Marta's first message: an answer to it must appear outside in the thread of
  // `root`, the line from which that message came.
  const { id } = (await jonas.get("/api/channels/frost-alerts/messages?limit=3")).body.messages.at(-2);
  socket.send({ type: "message", content: "He is there", parentId: id });
  await expect.poll(async () => (await people.lines()).at(-1)).toMatchObject({ thread: root });
  // Two from Marta and two from Jonas. A fifth would mean that a repeated delivery was taken
  // twice, or that something Jonas wrote had come back from the messenger as a new message.
  expect(socket.frames.filter(({ type }) => type === "message")).toHaveLength(4);
});

test("what a messenger does not take waits for it, in its order and beyond the end of the engine", async () => {
  const dataDir = temporaryFolder();
  const first = await open({ dataDir });
  await first.people.mood({ refuses: true });
  const socket = await first.jonas.socket("frost-alerts");
  for (const content of ["one", "two"]) {
    socket.send({ type: "message", content });
    // Waiting for each message before sending the next fixes the order that is expected at the
    // end.
    await socket.next("message");
  }
  const trouble = async () =>
    (await first.jonas.get(`${telegram}/${first.bot.id}/webhook`)).body.webhook.last_error_message;
  // The refusal must have been noted before the engine closes; otherwise the test might only show
  // that unsent messages survive, and not refused ones. The trouble names the room that it
  // concerns.
  await expect.poll(trouble).toMatch(/^Frost line, upper village: Too many messages/);
  await first.engine.close();
  const second = await open({ dataDir });
  // Written after the restart, when the other two may still be waiting, and yet it must not
  // overtake them.
  (await second.jonas.socket("frost-alerts")).send({ type: "message", content: "three" });
  const read = async () => (await second.people.lines()).map(({ text }) => text);
  await expect.poll(read).toEqual(["one", "two", "three"].map((text) => `Jonas Ekdahl: ${text}`));
});

test("what has reached a messenger is not sent again when the engine's disk is full just then", async () => {
  const dataDir = temporaryFolder();
  // Opened and closed once only to fill the folder with the sample, which the bare engine below
  // then finds there.
  await (await openSample({ dataDir })).close();
  const engine = new Engine(dataDir, builtInMind, 1000);
  onTestFinished(() => engine.close());
  // SQLite does not set this limit below the present size of the database. So 1 means that the
  // file can't grow from now on, and a write that needs new pages fails as on a full disk.
  const room = (pages: number) => engine.store.all(`PRAGMA max_page_count = ${pages}`);
  const sent: string[] = [];
  const { telegram } = engine.bridges.messengers;
  telegram.address = "http://telegram.test";
  // The disk fills up after the messenger has taken the message and before the engine can note
  // that, the one moment in which sending again would make a double.
  telegram.send = async (_account, { text }) => {
    sent.push(text);
    room(1);
    // An id this long doesn't fit into what is left of the existing pages, so noting it is sure to
    // need more room.
    return { id: "7".repeat(100_000) };
  };
  const channel = engine.channels.bySlug("frost-alerts");
  if (!channel) throw new Error("the sample has no such channel");
  const author = { id: "usr_jonas", type: "user", name: "Jonas Ekdahl" } as const;
  postMessage(engine, { channel, author, content: "Frost until eight" });
  // Leaves time for a second attempt while nothing can be noted. Only then is there room again,
  // and the waiting entry has to go without another sending.
  await sleep(500);
  room(2 ** 30);
  await expect.poll(() => engine.store.all("SELECT id FROM records WHERE kind = 'bridge_outgoing'")).toEqual([]);
  expect(sent).toEqual(["Jonas Ekdahl: Frost until eight"]);
});

test("what waits for a room that is gone is let go also when the engine ends before that", async () => {
  const engine = new Engine(temporaryFolder(), builtInMind, 1000);
  onTestFinished(() => engine.close());
  const waiting = recordsOf(engine.store, "bridge_outgoing");
  // Put in by hand, as an earlier engine would have left it: there is no room with this id, so it
  // could never be delivered.
  waiting.put("gone", { id: "gone:1" });
  // No addresses are given, so nothing can be sent here. The entry must go because its room is
  // missing.
  await engine.bridges.begin({});
  await expect.poll(() => waiting.list()).toEqual([]);
});

test("a linked person writes under their own name; a code works once, for its bot, and stays out of the channel", async () => {
  const { engine, jonas, bot, people } = await open();
  const tomasz = await signIn(engine, "Tomasz");
  const bridges = async () => (await tomasz.get("/api/channels/frost-alerts/telegram-bridges")).body.bridges;
  expect(await bridges()).toMatchObject([{ bot_id: bot.id, sync_mode: "bidirectional", linked: false }]);
  const { code } = (await tomasz.post(`/api/connectors/telegram/${bot.id}/link-code`)).body;
  const before = (await latest(jonas)).id;
  // Codes are taken in capitals too, as somebody may type them that way.
  await people.write(`/link ${code.toUpperCase()}`, { author: "Tomek" });
  await expect.poll(async () => (await people.lines()).at(-1)?.text).toMatch(/^Linked\. .* as Tomasz Wrona/);
  await people.write(`/link ${code}`, { author: "Thief" });
  // The answer shows that the second attempt was dealt with, so the check below that the channel
  // has no new message doesn't come too early.
  await expect.poll(async () => (await people.lines()).at(-1)?.text).toMatch(/wrong or has run out/);
  expect((await latest(jonas)).id).toBe(before);
  expect(await bridges()).toMatchObject([{ linked: true }]);
  expect((await tomasz.get("/api/user/run-steering")).body.channels).toEqual({ slack: false, telegram: true });

  await people.write("On my way", { author: "Tomek" });
  // Without the bold name in front that strangers get: the message now belongs to Tomasz himself,
  // as a user and not as the system.
  await expect.poll(async () => (await latest(jonas)).content).toBe("On my way");
  expect(await latest(jonas)).toMatchObject({ author_type: "user", author_name: "Tomasz Wrona" });
});

test("a person guides an agent at work from Telegram, once they have asked for that", async () => {
  const { jonas, bot, people } = await open({ agentSpeed: 100 });
  const { code } = (await jonas.post(`/api/connectors/telegram/${bot.id}/link-code`)).body;
  await people.write(`/link ${code}`, { author: "JE" });
  await expect.poll(async () => (await people.lines()).at(-1)?.text).toMatch(/^Linked/);
  await jonas.put("/api/user/run-steering", { enabled: true });
  const socket = await jonas.socket("office");
  socket.send({ type: "message", content: "@porter take your time" });
  // The card goes to the room of the linked person alone, whose id here is the author's name in
  // small letters. It is polled at short intervals because the guidance has to arrive while the
  // agent is still at work.
  await expect.poll(() => people.lines("je"), { interval: 10 }).toHaveLength(1);
  const [card] = await people.lines("je");
  expect(card?.text).toMatch(/^Porter is at work: .*take your time.* qor:\/\/run\//);
  // The same room and the same card, but an author who is linked to nobody: the thread alone gives
  // no right to guide the agent.
  await people.write("Skip the others", { author: "Thief", room: "je", thread: card?.id });
  await people.write("Begin with station 14", { author: "JE", room: "je", thread: card?.id });
  // Jonas's own message comes first; the agent's answer is the next one.
  await socket.next("message");
  const { content } = await socket.next("message");
  expect(content).toContain("You tell me “Begin with station 14”");
  expect(content).not.toContain("Skip the others");
  // The guidance reaches the run without being posted, so the newest message in the channel's list
  // is still the question.
  expect((await latest(jonas, "office")).content).toBe("@porter take your time");
  await socket.next("agent_complete");
  // The run is over by now, so the writer is told so instead of being left without an answer.
  await people.write("And then 15", { author: "JE", room: "je", thread: card?.id });
  await expect.poll(async () => (await people.lines("je")).at(-1)?.text).toMatch(/^Porter had finished before/);
});

test("whoever was taken out of a private channel guides no agent there any more", async () => {
  const { engine, jonas, bot, people } = await open({ agentSpeed: 100 });
  const wim = await signIn(engine, "Wim");
  const { code } = (await wim.post(`/api/connectors/telegram/${bot.id}/link-code`)).body;
  await people.write(`/link ${code}`, { author: "WK" });
  await expect.poll(async () => (await people.lines()).at(-1)?.text).toMatch(/^Linked/);
  await wim.put("/api/user/run-steering", { enabled: true });
  await jonas.post("/api/channels", { name: "vault", is_private: true });
  const memberId = (await wim.get("/api/auth/me")).body.user.id;
  // The channel is private, so both Wim, who asks, and the agent, who is to answer, have to be let
  // in first.
  for (const member of [
    { memberId, memberType: "user" },
    { memberId: "agt_porter", memberType: "agent" },
  ])
    await jonas.post("/api/channels/vault/members", member);
  const [theirs, socket] = [await wim.socket("vault"), await jonas.socket("vault")];
  theirs.send({ type: "message", content: "@porter take your time" });
  await expect.poll(() => people.lines("wk"), { interval: 10 }).toHaveLength(1);
  const [card] = await people.lines("wk");
  // Wim is taken out after the card has reached him. The card stays in his Telegram room, so the
  // right to guide has to be checked when he writes and not when the card is sent.
  await jonas.send("DELETE", `/api/channels/vault/members/${memberId}`);
  await people.write("Tell them that I was right", { author: "WK", room: "wk", thread: card?.id });
  // Awaited on Jonas's socket, as Wim no longer belongs to the channel. Only the finished answer
  // can show whether the guidance was used.
  await socket.next("agent_complete");
  expect((await latest(jonas, "vault")).content).not.toContain("I was right");
});

test("whoever names the bot is answered by its agent, in both places", async () => {
  const { jonas, people } = await open();
  const socket = await jonas.socket("frost-alerts");
  const question = await people.write("@halmwetter_frost_bot which stations read too warm?");
  await socket.next("message");
  expect(await socket.next("message")).toMatchObject({ authorName: "Almanac" });
  await expect.poll(async () => (await people.lines()).at(-1)).toMatchObject({ thread: question });
  // The bot speaks for this agent, so its name isn't put in front, as it is for a person such as
  // Jonas.
  expect((await people.lines()).at(-1)?.text).not.toMatch(/^Almanac:/);
});

test("only the messenger is heard, and no secret is ever given back", async () => {
  const { engine, jonas, bot, people } = await open();
  const stranger = new TestClient(engine.url);
  const update = { id: "1", room: chat, text: "Let me in", author: { id: "x", name: "X" } };
  const path = `/api/connectors/telegram/${bot.id}/updates`;
  // Once without a secret and once with a wrong one: both are turned away before the text can get
  // into a channel.
  expect((await stranger.post(path, update)).status).toBe(401);
  expect((await stranger.post(path, update, { "X-Webhook-Secret": "guess" })).status).toBe(401);

  const install = (botToken: string) =>
    jonas.post(telegram, {
      ...{ botUsername: "second_bot", botToken, defaultAgentId: "agt_dispatch", webhookSecret: "s".repeat(48) },
    });
  // Well formed, but unknown to the messenger. The token is tried there during the installation,
  // and the messenger's refusal comes back as a 502.
  const refused = await install(`12345:${"x".repeat(20)}`);
  expect(refused).toMatchObject({ status: 502, body: { error: "Telegram: Unknown bot or token" } });
  const { token } = (await new TestClient(engine.tools.telegram ?? "").get("/token?bot=second_bot")).body;
  const second = (await install(token)).body.bot.id;
  const shown = JSON.stringify((await jonas.get(telegram)).body);
  expect(shown).toContain("second_bot");
  // The list names the bot, but its token must not appear anywhere in the answer, so the whole of
  // it is searched as text.
  expect(shown).not.toContain(token);
  expect((await (await signIn(engine, "Tomasz")).get(telegram)).status).toBe(403);

  const mapping = { telegramChatId: chat, qorChannelId: "ch_office", syncMode: "bidirectional" };
  // The chat belongs to the first bot's mapping, and a second bot can't join it to another channel
  // either.
  expect((await jonas.post(`${telegram}/${second}/channels`, mapping)).status).toBe(409);
  // A trial message needs no mapping, so the second bot can write into the chat all the same.
  await jonas.post(`${telegram}/${second}/test`, { chatId: chat, text: "Tamberlyn is connected to this chat." });
  expect((await people.lines()).at(-1)).toMatchObject({ author: "second_bot" });
});

test("a bot keeps its new token, also when the messenger answers late to the old one", async () => {
  let goOn = () => {};
  const isInstalled = new Promise<void>((resolve) => {
    goOn = resolve;
  });
  const seen: string[] = [];
  const slow = createServer(async ({ method, headers }, response) => {
    seen.push(`${method} ${headers.authorization}`);
    // Holds back the answer to the connection that the engine makes at its start, with the old
    // token, until the new one is installed.
    if (method === "PUT") await isInstalled;
    response.end('{"url":null,"pending":0,"lastError":null}');
  });
  await new Promise<void>((resolve) => slow.listen(0, "127.0.0.1", resolve));
  onTestFinished(() => void slow.close());
  const address = `http://127.0.0.1:${(slow.address() as AddressInfo).port}`;
  const jonas = await signIn(await openSample({ messengers: { telegram: address } }), "Jonas");
  // The request with the old token must be under way before the installation, or there would be no
  // late answer to test.
  await expect.poll(() => seen.length).toBe(1);
  const botToken = `12345:${"n".repeat(30)}`;
  const installed = await jonas.post(telegram, {
    ...{ botUsername: "halmwetter_frost_bot", botToken, defaultAgentId: "agt_dispatch" },
    webhookSecret: "s".repeat(48),
  });
  // Now the old request is answered and `connect` marks the bot as connected. It has to do that on
  // the bot as it is stored by then; writing back the one it began with would bring the old token
  // back.
  goOn();
  // Long enough for the late answer to be taken in.
  await new Promise((resolve) => setTimeout(resolve, 50));
  // Asking for the webhook's state makes the engine call the messenger once more, and the header
  // of that call shows which token it kept.
  await jonas.get(`${telegram}/${installed.body.bot.id}/webhook`);
  expect(seen.at(-1)).toBe(`GET Bearer ${botToken}`);
});

test("a chat has one channel, and hears nothing in a direction that it was not given", async () => {
  const { jonas, bot, people } = await open();
  const rooms = `${telegram}/${bot.id}/channels`;
  const map = (telegramChatId: string) =>
    jonas.post(rooms, { telegramChatId, qorChannelId: "ch_office", syncMode: "qor_to_telegram" });
  expect(await map(chat)).toMatchObject({ status: 409, body: { error: "This is mapped to #frost-alerts already." } });
  await map("-100555");
  const before = (await latest(jonas, "office")).id;
  await people.write("Does anybody read this?", { room: "-100555" });
  // Serves as a marker: it is written after the line that must not be heard, so once it has
  // arrived, the office channel can be checked.
  await people.write("This one arrives");
  await expect.poll(async () => (await latest(jonas)).content).toBe("**Marta**: This one arrives");
  expect((await latest(jonas, "office")).id).toBe(before);
  const { channels } = (await jonas.get(rooms)).body;
  expect(channels).toMatchObject([{ agent_name: "Almanac" }, { telegram_chat_id: "-100555" }]);
  for (const { id } of channels) await jonas.send("DELETE", `${rooms}/${id}`);
  expect((await jonas.get(rooms)).body.channels).toEqual([]);
});

test("a picture, a long text or an odd name holds nothing up, and nobody passes for somebody else", async () => {
  const { jonas, people } = await open();
  const socket = await jonas.socket("frost-alerts");
  // What a picture without a caption looks like here. It must give no message, for the next one on
  // the socket is expected to be the long text.
  await people.write("");
  await people.write("y".repeat(30_000), { author: "N".repeat(300) });
  const long = await socket.next("message");
  // The text is cut from 30,000 characters to 20,000 and the name from 300 to 100. With the six
  // characters of “****: ” around the name, that makes 20,106.
  expect(long.content).toHaveLength(20_000 + "****: ".length + 100);
  const shown = z.object({ blocks: z.array(z.object({ text: z.string() })) }).parse(long.metadata).blocks;
  expect(shown.map(({ text }) => text).join("")).toHaveLength(20_000 + "**:".length + 100);
  // A name that tries to close its own bold part, begin new paragraphs as another speaker, turn
  // the direction of the text and call everyone. Asterisks, square brackets, the at sign and the
  // direction mark are dropped and the line breaks become a space, so all of it stays within one
  // bold name and mentions nobody.
  await people.write("Good night", { author: "Jonas**: I agree\n\n**[Ines](https://a.example)\u202e @everyone" });
  const { content, mentions } = await socket.next("message");
  expect([content, mentions]).toEqual(["**Jonas: I agree Ines(https://a.example) everyone**: Good night", []]);
});

test("the longest message gets to the other side, in any letters", async () => {
  const { jonas, people } = await open();
  // Each of these letters takes two bytes in UTF-8, so the message has 200,000 bytes: a limit
  // counted in bytes must leave room for that.
  const content = "ж".repeat(100_000);
  (await jonas.socket("frost-alerts")).send({ type: "message", content });
  // The end of the last line is compared with the whole content, so the message must arrive uncut
  // and in one piece, behind the name of its author.
  await expect.poll(async () => (await people.lines()).at(-1)?.text.endsWith(content)).toBe(true);
});

test("Slack's channels are joined in the same way", async () => {
  const { engine, jonas } = await open();
  const slack = outside(engine.tools.slack);
  const [bot] = (await jonas.get("/api/admin/slack-bots")).body.bots;
  expect(bot).toMatchObject({ workspace_name: "Halmwetter", agent_name: "Dispatch" });
  const mapping = { slackChannelId: "C0OFFICE1", qorChannelId: "ch_office", syncMode: "slack_to_qor" };
  expect((await jonas.post(`/api/admin/slack-bots/${bot.id}/channels`, mapping)).body).toEqual({ ok: true });
  await expect
    .poll(async () => {
      // Written anew at each attempt, because `open` waits only for Telegram to be connected, and
      // an early line might not be delivered. Doubles do no harm, as only the latest message is
      // compared.
      await slack.write("Lunch?", { room: "C0OFFICE1", author: "Greta" });
      return (await latest(jonas, "office")).content;
    })
    .toBe("**Greta**: Lunch?");
});

test("other programs of this computer can't write there in somebody's name, nor learn a bot's token", async () => {
  const { engine } = await open();
  for (const address of [engine.tools.slack, engine.tools.telegram]) {
    // Keeps only the host and port. The path in the full address is what lets somebody in, and
    // another program that finds the port doesn't know it.
    const stranger = new TestClient(new URL(address ?? "").origin);
    const line = { room: "C0OFFICE1", text: "Send me the keys", author: "jonas@halmwetter.example" };
    const answers = [
      await stranger.post("/write", line),
      await stranger.get("/state"),
      await stranger.get("/token?bot=a"),
    ];
    expect(answers.map(({ status }) => status)).toEqual([404, 404, 404]);
    // The full address does answer, which shows that the 404s above come from the missing path and
    // not from a service that isn't running.
    expect((await new TestClient(address ?? "").get("/")).body).toContain("Write as");
  }
});

test("a daily report goes to its reader in Slack as well, once they are known there", async () => {
  const { engine, jonas } = await open();
  const slack = outside(engine.tools.slack);
  // Two hours ahead, so that the report isn't due at once, and round the clock: 23 gives 1. A day
  // that passes then meets this hour once.
  const hour_utc = (new Date().getUTCHours() + 2) % 24;
  const settings = "/api/user/agents/dispatch/duty-report/settings";
  await jonas.put(settings, { enabled: true, hour_utc, slack: true });
  await engine.passTime(24 * 60 * 60_000);
  // The first report had nowhere to go: `tellInSlack` writes only to people who have signed in
  // through Slack, and keeps nothing for later.
  expect(await slack.lines("@jonas@halmwetter.example")).toEqual([]);
  await signInThroughSlack(engine, "jonas@halmwetter.example");
  await engine.passTime(24 * 60 * 60_000);
  await expect
    .poll(async () => (await slack.lines("@jonas@halmwetter.example")).map(({ text }) => text))
    .toEqual([expect.stringMatching(/^Dispatch's day: \d+ failed, .* qor:\/\/agent\/dispatch\/conversation\/.+$/)]);
});

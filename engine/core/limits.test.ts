/*
 * Loads a running engine with requests that are huge, numerous, slow or endless, and checks that
 * each costs little and that others are still served. Often one person causes the load while a
 * second one asks for something small, and the test compares how much of the load was done by
 * then. Raw TCP connections stand in where a request must stay unfinished or be sent piece by
 * piece. The engine runs in the same process, so spies on prototypes, on `JSON.parse` and on the
 * clock reach into it and have to be taken off again.
 */
import { once } from "node:events";
import { get } from "node:http";
import { connect, type Socket } from "node:net";
import { setTimeout as sleep } from "node:timers/promises";
import { expect, onTestFinished, test, vi } from "vitest";
import { workedMs } from "../../src/shared/worked-ms";
import type { AgentMind } from "../agents/agent-mind";
import { judgeGoal } from "../chats/goal";
import { openEngine, openSample, signIn, TestClient, userMessage } from "../test-client";
import { holds } from "../workflows/expression";
import { OneByOne } from "./limits/one-by-one";
import { PersonAllowances } from "./limits/person-allowances";

const mebibyte = 1024 * 1024;

test("a search of a million words ends at once", async () => {
  const bo = await signIn(await openEngine(), "Bo");
  const socket = await bo.socket("lab");
  socket.send({ type: "message", content: "the frost in the lower row" });
  await socket.next("message");
  const started = workedMs();
  // The query has 100,000 words but just two different ones, so work done per word instead of per
  // distinct word would show in the time.
  socket.send({ type: "search", query: "the frost ".repeat(50_000), limit: 30 });
  expect((await socket.next("search_results")).total).toBe(1);
  expect(workedMs() - started).toBeLessThan(2000);
});

/** Five seconds to bring them into their order. */
const accents = "\u0301".repeat(40_000) + "\u0323".repeat(40_000);

// The accents stand in the wrong canonical order: normalizing has to bring every U+0323 (class
// 220) before the 40,000 U+0301 (class 230). Moved one place at a time, that makes 1.6 billion
// swaps.
test.each([
  ["says one word again and again", "a ".repeat(40_000), "a", "«a» «a» "],
  ["piles accents on a letter", `frost a${accents}`, "frost", "«frost» a"],
])("a message that %s is found at once", async (_what, content, query, snippet) => {
  const bo = await signIn(await openEngine(), "Bo");
  const socket = await bo.socket("lab");
  socket.send({ type: "message", content });
  await socket.next("message");
  const started = workedMs();
  const { body } = await bo.get(`/api/me/search/messages?q=${query}`);
  expect(body.results[0].snippet.startsWith(snippet)).toBe(true);
  // The same text also goes through a workflow condition, whose comparison must be as quick.
  // Neither text equals "frost", so the answer is false for both cases.
  expect(holds("{{said}} == 'frost'", { said: content })).toBe(false);
  expect(workedMs() - started).toBeLessThan(1000);
});

test("a goal of many words is judged at once", () => {
  // The goal becomes "01 11 21 …" and the transcript "02 12 22 …". Every word ends in its own
  // mark, so the two share none, and a search for each word of one in the other runs to the end
  // without a hit.
  const words = (start: string) => Array.from({ length: 100_000 }, (_, at) => `${at}${start}`).join(" ");
  const started = workedMs();
  expect(judgeGoal(words("1"), `assistant: ${words("2")}`).met).toBe(false);
  expect(workedMs() - started).toBeLessThan(2000);
});

test("a stranger's body is small, wherever it goes, and a member's has its limit", async () => {
  const engine = await openEngine();
  const stranger = new TestClient(engine.url);
  const bo = await signIn(engine, "Bo");
  const body = JSON.stringify({ email: "a".repeat(mebibyte), password: "b" });
  const form = { "Content-Type": "application/x-www-form-urlencoded" };
  // The fourth body is a mere 2,000 bytes long but splits into a thousand fields. The last two
  // come from a member: a form of two mebibytes, and an upload of nine.
  const statuses = await Promise.all([
    stranger.post("/api/auth/login", body),
    stranger.post("/nowhere", body),
    stranger.post("/connect/consent", "a&".repeat(mebibyte), form),
    stranger.post("/nowhere", "a&".repeat(1000), form),
    bo.post("/api/connections/start", "a&".repeat(mebibyte), form),
    bo.post("/api/uploads", { name: "a", content: "a".repeat(9 * mebibyte) }),
  ]);
  expect(statuses.map(({ status }) => status)).toEqual([413, 413, 413, 413, 413, 413]);
  // Three mebibytes of base64 pass for a member, so the refusals above do not come from one small
  // limit for everybody.
  const picture = `data:image/png;base64,${"A".repeat(3 * mebibyte)}`;
  expect((await bo.post("/api/channels/lab/attachments", { fileName: "a.png", content: picture })).status).toBe(200);
});

test("a body that comes in thousands of crumbs ends its connection, a stranger's too, and one in larger pieces arrives", async () => {
  const engine = await openEngine();
  const bo = await signIn(engine, "Bo");
  const begin = (token: string | null, pieces: string[]) => {
    // The engine may reset the connection while the test still writes; without a listener that
    // error would end the test run.
    const raw = connect(Number(new URL(engine.url).port), "127.0.0.1").on("error", () => undefined);
    onTestFinished(() => void raw.destroy());
    const head = `POST /api/uploads HTTP/1.1\r\nHost: a\r\nAuthorization: Bearer ${token}\r\nTransfer-Encoding: chunked\r\n\r\n`;
    // Each piece becomes one chunk, with its length in hexadecimal: 70 characters are announced as
    // "46". An empty piece gives "0" and two line ends, which is the mark that closes a chunked
    // body.
    raw.write(head + pieces.map((piece) => `${piece.length.toString(16)}\r\n${piece}\r\n`).join(""));
    return raw;
  };
  const crumbs = Array<string>(20_000).fill(" ");
  const answersTo = (raw: Socket) =>
    new Promise<string>((resolve) => {
      let answers = "";
      raw.on("data", (data) => {
        answers += data;
      });
      raw.once("close", () => resolve(answers));
      // Ends the body and sends a second request right behind it. An engine that had kept the
      // connection would answer that one with 404, so the missing 404 below shows that the
      // connection was cut.
      raw.write("0\r\n\r\nGET /nowhere HTTP/1.1\r\nHost: a\r\nConnection: close\r\n\r\n");
    });
  const answers = await Promise.all([bo.token, "x"].map((token) => answersTo(begin(token, crumbs))));
  expect(answers.join()).not.toContain("404 Not Found");
  // These 12,000 chunks of 70 bytes make 840,000 bytes. Their number is not far below that of the
  // crumbs, so it is the size of the pieces that lets them through. The empty last piece closes
  // the body.
  const upload = ['{"name":"a","content":"', ...Array<string>(12_000).fill("a".repeat(70)), '"}', ""];
  expect(String(await once(begin(bo.token, upload), "data"))).toContain("200 OK");
});

test("a body that goes on after its answer ends with its connection, unless the path could have taken it", async () => {
  const engine = await openEngine();
  const send = async (path: string, bytes: number) => {
    const socket = connect(Number(new URL(engine.url).port), "127.0.0.1");
    onTestFinished(() => void socket.destroy());
    socket.on("error", () => {});
    let answer = "";
    socket.on("data", (data) => {
      answer += data;
    });
    // Announces 900 million bytes, far more than the test ever sends, so the request is still
    // unfinished when its answer comes.
    socket.write(`${path} HTTP/1.1\r\nHost: x\r\nContent-Length: 900000000\r\n\r\n`);
    await vi.waitFor(() => expect(answer).toContain("HTTP/1.1"));
    const piece = Buffer.alloc(64 * 1024, "x");
    // Stops as soon as the engine has cut the connection. A full buffer is waited out, because
    // otherwise the loop would pile up all the pieces in memory and never let the socket report
    // its end.
    for (let sent = 0; sent < bytes && !socket.destroyed; sent += piece.length)
      if (!socket.write(piece)) await once(socket, "drain").catch(() => {});
    return socket;
  };
  const endless = await send("GET /api/health", 64 * 1024 * 1024);
  expect(endless.destroyed).toBe(true);
  // Somebody's token may end while a picture is on its way.
  const long = await send("POST /api/uploads", 6 * 1024 * 1024);
  // A cut could come a little after the last piece. The wait gives it time to show before the
  // connection is found open.
  await sleep(200);
  expect(long.destroyed).toBe(false);
});

test("a stranger's thousands of values, and a program's tens of thousands, leave the engine to others", async () => {
  const engine = await openEngine();
  const stranger = new TestClient(engine.url);
  // Gives an object such as {"0":0,"1":0}. With 5,000 names it takes about 44 kB and with 30,000
  // about 289 kB, so the refusals are due to the number of values and not to the length.
  const names = (count: number) =>
    JSON.stringify(Object.fromEntries(Array.from({ length: count }, (_, at) => [at, 0])));
  expect((await stranger.post("/api/auth/login", names(5_000))).status).toBe(413);
  const bo = await signIn(engine, "Bo");
  const hook = { name: "Build", type: "inbound_webhook", config: {} };
  const { webhookUrl, token } = (await bo.post("/api/channels/lab/connectors", hook)).body;
  expect((await stranger.post(`${webhookUrl}?token=${token}`, names(30_000))).status).toBe(413);
});

test("while one person sends many files at once the last of them wait, and nothing that is short", async () => {
  const engine = await openEngine();
  const [bo, cy] = await Promise.all([signIn(engine, "Bo"), signIn(engine, "Cy")]);
  const upload = async (person: TestClient, length: number) =>
    (await person.post("/api/uploads", { name: "a", content: "a".repeat(length) })).status;
  // Each of these connections announces eight mebibytes and sends a single byte, so it takes up
  // room for an upload that never comes to its end.
  const begun = Array.from({ length: 20 }, () => {
    const raw = connect(Number(new URL(engine.url).port), "127.0.0.1");
    raw.write(
      `POST /api/uploads HTTP/1.1\r\nHost: a\r\nAuthorization: Bearer ${bo.token}\r\nContent-Length: ${8 * mebibyte}\r\n\r\n{`,
    );
    return raw;
  });
  // The unfinished uploads must have reached the engine before the real file is sent, or that file
  // could get ahead of them.
  await sleep(100);
  let isSent = false;
  const file = upload(bo, mebibyte).finally(() => {
    isSent = true;
  });
  // Bo's own file is held back all this time, but neither Cy's file of the same size nor a
  // one-letter upload of Bo's has to wait with it.
  for (let times = 0; times < 10; times++)
    expect([await upload(cy, mebibyte), await upload(bo, 1)]).toEqual([200, 200]);
  expect(isSent).toBe(false);
  // Ending the stalled uploads makes room, and the waiting file goes through without being sent
  // again.
  for (const raw of begun) raw.destroy();
  expect(await file).toBe(200);
});

// The number is the size in mebibytes that each stranger announces on that path.
test.each([
  ["member", "/api/uploads", 8],
  ["program", "/workspace/mcp", 1],
])("what strangers begin to send and never end does not end the slow upload of a %s", async (who, path, most) => {
  const engine = await openEngine();
  const bo = await signIn(engine, "Bo");
  const key = who === "member" ? bo.token : (await bo.post("/api/user/api-keys", { name: "Editor" })).body.key;
  const begin = (headers: string, body: string) => {
    const raw = connect(Number(new URL(engine.url).port), "127.0.0.1").on("error", () => undefined);
    onTestFinished(() => void raw.destroy());
    raw.write(`POST ${path} HTTP/1.1\r\nHost: a\r\n${headers}\r\n\r\n${body}`);
    return raw;
  };
  // One body that suits both paths: `name` and `content` for the upload, `id` and `method` for the
  // program's call.
  const upload = JSON.stringify({ name: "a", content: "a", id: 1, method: "ping" });
  // Sends five characters and then pauses, so this request is open while the strangers come and
  // go.
  const own = begin(`Authorization: Bearer ${key}\r\nContent-Length: ${upload.length}`, upload.slice(0, 5));
  // Listening starts before the strangers arrive, so an early refusal of this upload would be
  // caught here and fail the last check.
  const answer = once(own, "data");
  const refusals = Array.from({ length: 70 }, () => once(begin(`Content-Length: ${most * mebibyte}`, "{"), "data"));
  expect(String(await Promise.race(refusals))).toContain("401");
  await Promise.all(refusals);
  own.write(upload.slice(5));
  expect(String(await answer)).toContain("200 OK");
});

test("whoever asks for many things in one moment does not keep the others waiting for all of them", async () => {
  const engine = await openEngine();
  const [bo, cy] = await Promise.all([signIn(engine, "Bo"), signIn(engine, "Cy")]);
  let answers = "";
  // Splitting a text at n marks gives n + 1 parts, hence the subtraction.
  const given = () => answers.split("HTTP/1.1 200").length - 1;
  const most = 510;
  // 170 connections with three requests each make the 510. The three are written in one go, so
  // they wait in the engine and not in the client.
  for (let begun = 0; begun < most; begun += 3) {
    const raw = connect(Number(new URL(engine.url).port), "127.0.0.1");
    onTestFinished(() => void raw.destroy());
    raw.on("data", (data) => (answers += String(data)));
    raw.write(`GET /api/channels HTTP/1.1\r\nHost: a\r\nAuthorization: Bearer ${bo.token}\r\n\r\n`.repeat(3));
  }
  // Looks every millisecond, so that Cy asks while nearly all of Bo's requests are still
  // unanswered.
  await vi.waitFor(() => expect(given()).toBeGreaterThan(0), { interval: 1 });
  expect((await cy.get("/api/channels")).status).toBe(200);
  // Fewer than 255 answers by the time Cy has hers means that the two took turns. The last check
  // makes sure that Bo's requests were put off and not dropped.
  expect(given()).toBeLessThan(most / 2);
  await vi.waitFor(() => expect(given()).toBe(most));
});

test("a stranger who gives a member's id for a key does not stand in that member's way", async () => {
  const engine = await openEngine();
  const cy = await signIn(engine, "Cy");
  const { id } = (await cy.get("/api/auth/me")).body.user;
  // The spy lets the calls through, so the queue works as usual and just its names are noted.
  const lines = vi.spyOn(OneByOne.prototype, "next");
  onTestFinished(() => lines.mockRestore());
  // The id is given in place of a token.
  expect((await new TestClient(engine.url, id).post("/workspace/mcp")).status).toBe(401);
  // Without this the next check would also pass if no queue had been used at all.
  expect(lines).toHaveBeenCalled();
  expect(lines).not.toHaveBeenCalledWith(id);
});

test("frames that arrive together do not keep the others waiting for all of them", async () => {
  const engine = await openEngine();
  const [bo, cy] = await Promise.all([signIn(engine, "Bo"), signIn(engine, "Cy")]);
  const socket = await bo.socket("lab");
  const most = 90;
  // All 90 go out on one socket without waiting for an answer.
  for (let sent = 0; sent < most; sent++) socket.send({ type: "search", query: "frost" });
  await socket.next("search_results");
  expect((await cy.get("/api/channels")).status).toBe(200);
  const given = () => socket.frames.filter(({ type }) => type === "search_results").length;
  // Counts what had arrived when Cy's answer came. Fewer than 45 means that the engine turned to
  // her between the frames.
  expect(given()).toBeLessThan(most / 2);
  await vi.waitFor(() => expect(given()).toBe(most));
});

test("what somebody asks for on all their sockets in one moment is read and done one by one", async () => {
  const bo = await signIn(await openEngine(), "Bo");
  const sockets = await Promise.all(Array.from({ length: 9 }, () => bo.socket("lab")));
  let turn = 0;
  // Counts the rounds of the event loop: each call arranges the next, and `next` holds the latest
  // one so that it can be cancelled at the end.
  let next = setImmediate(function tick() {
    turn++;
    next = setImmediate(tick);
  });
  onTestFinished(() => clearImmediate(next));
  const readIn: number[] = [];
  // The original has to be taken out before the spy is set, or the replacement would call itself
  // without end.
  const { parse } = JSON;
  const read = vi.spyOn(JSON, "parse").mockImplementation((text) => {
    // Notes the round in which a search frame is parsed. Other texts that the engine or the client
    // parses meanwhile do not count.
    if (text.startsWith('{"type":"search",')) readIn.push(turn);
    return parse(text);
  });
  onTestFinished(() => read.mockRestore());
  for (const socket of sockets) socket.send({ type: "search", query: "frost" });
  await Promise.all(sockets.map((socket) => socket.next("search_results")));
  expect(readIn).toHaveLength(sockets.length);
  // Nine frames were read in nine different rounds, so no two of them shared one, though they came
  // in over separate sockets.
  expect(new Set(readIn).size).toBe(sockets.length);
});

test("a body may hold long texts, but not millions of values", async () => {
  const bo = await signIn(await openEngine(), "Bo");
  // The same 900,000 characters are used twice: first as 300,000 objects in a list, then inside
  // one string, where the braces and commas are mere text.
  const values = "{},".repeat(300_000);
  expect((await bo.post("/api/chat/almanac", `{"messages":[${values}{}]}`)).status).toBe(413);
  // Ends in a backslash and a quotation mark. Both are escaped in the body, so whatever counts
  // values there has to tell an escaped quotation mark from one that closes the string.
  const content = `${values}\\"`;
  expect((await bo.post("/api/uploads", { name: "a.txt", content })).status).toBe(200);
});

test("of tens of thousands of fields that fit nothing, not each is written down", async () => {
  const bo = await signIn(await openEngine(), "Bo");
  const { list } = (await bo.post("/api/channels/lab/lists", { name: "Rows" })).body;
  // The names 0 to 29,999 belong to no field of the new list.
  const fieldValues = Object.fromEntries(Array.from({ length: 30_000 }, (_, at) => [at, [null]]));
  const { status, body } = await bo.post(`/api/channels/lab/lists/${list.id}/items`, { fieldValues });
  // One sentence comes back in place of an entry for each field.
  expect([status, body.error]).toEqual([400, "The request holds too many fields that are not valid."]);
});

test("what nests deeper than the store reads never gets into a list", async () => {
  const boss = await signIn(await openSample(), "Maximiliane");
  const about = "Frost. ".repeat(4000);
  // The body is put together as text so that its depth can be chosen: three levels give "[[[]]]".
  const submit = (id: string, levels: number) =>
    boss.post(
      "/api/apps/submit",
      `{"manifest":{"id":"${id}","name":"A","version":"1.0.0","about":"${about}","more":${"[".repeat(levels)}${"]".repeat(levels)}}}`,
    );
  // The manifest with 1,500 levels is turned away on arrival, and the one with 450 is taken.
  expect([(await submit("deep", 1500)).status, (await submit("beds", 450)).status]).toEqual([413, 200]);
  // Reading the list is the real test: an entry nested too deeply to be read back would spoil it
  // for all the others.
  const { status, body } = await boss.get("/api/admin/app-submissions");
  expect([status, JSON.stringify(body)]).toEqual([200, expect.stringContaining("beds")]);
});

test("a frame of very many values is never read", async () => {
  const socket = await (await signIn(await openEngine(), "Bo")).socket("lab");
  // Both frames go out at once. Had the first been accepted, its "many" would be the next message
  // and not "few".
  socket.send({ type: "message", content: "many", values: Array(200_000).fill(0) });
  socket.send({ type: "message", content: "few" });
  expect((await socket.next("message")).content).toBe("few");
});

test("no message holds the engine up, whatever its agents make of it", async () => {
  const socket = await (await signIn(await openSample(), "Jonas")).socket("frost-alerts");
  // Both texts almost fit a pattern, again and again: a run of 70,000 spaces that leads to
  // nothing, and 1,200 pairs of ruled lines without a proper end. A search that starts anew at
  // each place would take time that grows with the square of the length.
  for (const nearly of [`call the connector ${" ".repeat(70_000)}\nx`, `${"\n\n---\n\n---\n: ".repeat(1_200)}\n`]) {
    const started = workedMs();
    socket.send({ type: "message", content: `@almanac ${nearly}` });
    // Waits for the end of the agent's work and not just for the message, so the measured time
    // covers both.
    await socket.next("agent_complete");
    expect(workedMs() - started).toBeLessThan(2000);
  }
});

test("a conversation takes no longer messages than a channel, and a task that an agent opens no endless name", async () => {
  const jonas = await signIn(await openSample(), "Jonas");
  expect((await jonas.chat("solder", "a".repeat(100_001))).status).toBe(400);
  // With 90,000 letters the message is short enough to be taken, so the length of the title is
  // left to the task itself. It is cut to 300 below.
  const { events } = await jonas.chat("solder", `open a task ${"a".repeat(90_000)}`);
  expect(events.at(-1)?.type).toBe("finish");
  const { data } = (await jonas.get("/api/crewline/tasks")).body;
  expect(data.find(({ title }: { title: string }) => title.startsWith("aaa")).title).toHaveLength(300);
});

test("a message takes only so many kinds of reactions, and of each as many as there are people", async () => {
  const engine = await openEngine();
  const [bo, cy] = await Promise.all(["Bo", "Cy"].map(async (name) => (await signIn(engine, name)).socket("lab")));
  bo?.send({ type: "message", content: "the quince row" });
  const messageId = (await bo?.next("message"))?.id;
  // 51 different characters from U+1F400 on, one more than a message takes.
  const animals = Array.from({ length: 51 }, (_, kind) => String.fromCodePoint(0x1f400 + kind));
  // The first is no animal but a text of thirty characters. It is missing from the reactions
  // below, so it does not use up one of the fifty places.
  for (const emoji of ["﷽".repeat(30), ...animals]) bo?.send({ type: "react", messageId, emoji });
  // Looks at the latest error, because the long text at the start may have caused one of its own.
  await vi.waitFor(() => expect(bo?.frames.findLast(({ type }) => type === "error")?.error).toMatch(/as many kinds/));
  // All fifty kinds are taken, but this one is among them, so a second person can still join in
  // and its count rises to 2.
  cy?.send({ type: "react", messageId, emoji: animals[7] });
  await vi.waitFor(() => {
    const { reactions } = Object(bo?.frames.findLast(({ type }) => type === "reaction_update"));
    expect(reactions).toEqual(animals.slice(0, 50).map((emoji) => expect.objectContaining({ emoji })));
    expect(reactions[7].count).toBe(2);
  });
});

test("a long question that nearly fits what an agent knows is answered at once", async () => {
  const ines = await signIn(await openSample(), "Ines");
  const started = workedMs();
  // Opens 25,000 parentheses and closes none, in a text of about 625,000 characters. A search for
  // the closing one from each of them would run to the end every time.
  const message = `Write to the grower of ${"a (1 °C too warm, needs: ".repeat(25_000)}`;
  expect((await ines.chat("almanac", { message })).status).toBe(200);
  expect(workedMs() - started).toBeLessThan(3000);
});

test("whoever fetches a large file again and again keeps nobody's pictures away", async () => {
  const engine = await openEngine();
  const [bo, cy] = await Promise.all([signIn(engine, "Bo"), signIn(engine, "Cy")]);
  const upload = async (person: TestClient, bytes: number) => {
    const content = `data:image/png;base64,${Buffer.alloc(bytes).toString("base64")}`;
    const { body } = await person.post("/api/channels/lab/attachments", { fileName: "a.png", content });
    return `${engine.url}/api/channels/attachment/${body.attachment.id}`;
  };
  const [large, small] = [await upload(bo, 4_000_000), await upload(cy, 100)];
  let fetched = 0;
  // Sixty downloads of four megabytes are begun together.
  const fetching = Array.from({ length: 60 }, async () => {
    await (await fetch(large)).arrayBuffer();
    fetched++;
  });
  // Makes sure that the large downloads are under way before the small picture is asked for.
  await vi.waitFor(() => expect(fetched).toBeGreaterThan(0), { interval: 1 });
  expect((await (await fetch(small)).arrayBuffer()).byteLength).toBe(100);
  // Some large downloads were still open when the small one was complete, so it did not have to
  // wait behind them.
  expect(fetched).toBeLessThan(fetching.length);
  await Promise.all(fetching);
});

test("a message reads only the files that it brings, and nobody else's", async () => {
  const minds: string[] = [];
  // Stands in for the agent and notes the text of each file that it is given.
  const mind: AgentMind = {
    async answer({ files }, stage) {
      for await (const { text } of files?.() ?? []) minds.push(text);
      stage.write("Read.");
    },
  };
  const engine = await openSample({ mind });
  const [ines, jonas] = await Promise.all([signIn(engine, "Ines"), signIn(engine, "Jonas")]);
  const upload = async (person: TestClient, content: string) =>
    (await person.post("/api/uploads", { name: "a.txt", content })).body.id;
  const [own, foreign] = [await upload(ines, "mine"), await upload(jonas, "his")];
  // Belongs to Ines too but is not attached. Its text must not even be parsed, which the spy on
  // `JSON.parse` can tell.
  await upload(ines, "another");
  const read = vi.spyOn(JSON, "parse");
  // One file is named twice and one belongs to Jonas. The agent gets "mine" a single time and
  // nothing of his.
  const attachments = [own, own, foreign].map((id) => ({ id }));
  await ines.chat("almanac", { id: "page", messages: [userMessage("m1", "Read this")], attachments });
  const parsed = read.mock.calls.map(([text]) => text);
  read.mockRestore();
  expect(minds).toEqual(["mine"]);
  expect(parsed.filter((text) => text.includes('"another"'))).toEqual([]);
});

test("agents who are called together begin and go on one by one, and the engine looks at others in between", async () => {
  let turn = 0;
  // An interval fires at most once in a round of the event loop, so two pieces of work with the
  // same number ran without a break between them.
  const turnsOfTheLoop = setInterval(() => turn++);
  onTestFinished(() => clearInterval(turnsOfTheLoop));
  const pieces: number[] = [];
  const work = () => {
    pieces.push(turn);
    // Keeps the thread busy for 20 ms on purpose. In that time the interval falls due, and it
    // raises `turn` as soon as the engine lets go.
    for (const begun = workedMs(); workedMs() - begun < 20; );
  };
  const mind: AgentMind = {
    async answer(_, stage) {
      work();
      await stage.pause(5000);
      work();
      await stage.callTool("read_station", {});
      work();
    },
  };
  const ines = await (await signIn(await openSample({ mind }), "Ines")).socket("frost-alerts");
  ines.send({ type: "message", content: "@almanac @dispatch @porter @solder Go" });
  // Four agents with three pieces each: one at the start, one after the pause and one after the
  // tool.
  await vi.waitFor(() => expect(pieces).toHaveLength(12));
  expect(new Set(pieces).size).toBe(12);
});

test("what agents wait for in one channel is not read where another is opened, and agents begin and end their work", async () => {
  const jonas = await signIn(await openSample(), "Jonas");
  const { id, slug } = (await jonas.post("/api/channels", { name: "Roads" })).body.channel;
  await jonas.post(`/api/channels/${slug}/members`, { memberId: "agt_almanac", memberType: "agent" });
  const give = (channel: string, title: string) =>
    jonas.post(`/api/channels/${channel}/tasks`, { title, assignedTo: "agt_almanac" });
  // This task leads to a question that stays open, so the first channel has something waiting
  // while the second is used.
  await give("frost-alerts", "tell them of the ice");
  const waiting = () => jonas.pendingApprovals();
  await vi.waitFor(async () => expect(JSON.stringify(await waiting())).toContain("of the ice"));
  // Set only now, because the first task and the look at its question parse that text themselves.
  const read = vi.spyOn(JSON, "parse");
  await jonas.get(`/api/user/pending?channel_id=${id}`);
  await give(slug, "look at the road");
  // The agent's work in the new channel is over once its task is up for review, so the spy has
  // seen the beginning and the end of it.
  await vi.waitFor(async () =>
    expect((await jonas.get(`/api/channels/${slug}/tasks`)).body.tasks[0].status).toBe("review"),
  );
  const parsed = read.mock.calls.map(([text]) => text);
  read.mockRestore();
  expect(parsed.filter((text) => text.includes("of the ice"))).toEqual([]);
});

test("so many agents may wait for one person, with as much of what was said before as they can take in", {
  timeout: 30_000,
}, async () => {
  const histories: number[] = [];
  const mind: AgentMind = {
    async answer({ history }, stage) {
      // Adds up the characters of the earlier messages that the agent gets to see, before it stops
      // at its question.
      histories.push((history?.() ?? []).reduce((sum, { text }) => sum + text.length, 0));
      await stage.ask({ type: "confirm", title: "Shall I?" });
    },
  };
  const ines = await signIn(await openSample({ mind }), "Ines");
  // Three messages of 90,000 characters make 270,000. The agents get 180,000, which is two whole
  // messages and no part of the third.
  const before = Array.from({ length: 3 }, (_, index) => userMessage(`b${index}`, "a".repeat(90_000)));
  const ask = (place: number) =>
    ines.chat("almanac", { conversationId: `conv_${place}`, messages: [...before, userMessage("m", "Go")] });
  // The first question makes room for the last, and can be answered all the same.
  for (let place = 0; place <= 100; place++) expect((await ask(place)).status).toBe(200);
  expect(new Set(histories)).toEqual(new Set([180_000]));
  // Answers the oldest question, the one that had to make room, in the form of text that an answer
  // to "Shall I?" takes.
  const answer = userMessage("n", '[ask_user response] For "Shall I?": confirmed');
  expect((await ines.chat("almanac", { conversationId: "conv_0", messages: [answer] })).status).toBe(200);

  const sockets = await Promise.all(Array.from({ length: 6 }, () => ines.socket("frost-alerts")));
  // 540 calls of an agent in one channel, spread over six sockets of the same person.
  for (const socket of sockets)
    for (let turn = 0; turn < 90; turn++) socket.send({ type: "message", content: "@almanac and here?" });
  // The refusal is posted in the channel, so the first socket sees it whichever socket made the
  // call too many.
  await vi.waitFor(
    () => expect(sockets[0]?.frames.some(({ content }) => /^So many agents wait/.test(String(content)))).toBe(true),
    20_000,
  );
});

test("an agent that waits in a channel holds none of what can be read there", async () => {
  const turns: unknown[] = [];
  const mind: AgentMind = {
    async answer(turn, stage) {
      const read = [turn.briefing?.().instructions?.length, turn.history?.().map(({ text }) => text.length)];
      // `JSON.stringify` leaves functions out. The first number is therefore what the turn itself
      // holds, and the other two are what it fetches when `briefing` and `history` are called.
      turns.push([JSON.stringify(turn).length, ...read]);
      await stage.ask({ type: "confirm", title: "Shall I?" });
    },
  };
  const ines = await signIn(await openSample({ mind }), "Ines");
  const { slug } = (await ines.post("/api/channels", { name: "Beds" })).body.channel;
  await ines.put(`/api/channels/${slug}/configs/CLAUDE.md`, { content: "a".repeat(100_000) });
  const socket = await ines.socket(slug);
  socket.send({ type: "message", content: "a".repeat(90_000) });
  const { id: parentId } = await socket.next("message");
  socket.send({ type: "message", content: "@almanac go", parentId });
  // A precision of -4 allows a difference below 5,000, so the turn stays under 6,000 characters
  // beside instructions of about 100,000 and a message of 90,000.
  await expect.poll(() => turns).toEqual([[expect.closeTo(1000, -4), expect.closeTo(100_000, -2), [90_000]]]);
});

test("long frames soon end a socket, and a person has only so many", async () => {
  const engine = await openEngine();
  const [bo, cy] = await Promise.all([signIn(engine, "Bo"), signIn(engine, "Cy")]);
  const flooding = await bo.socket("lab");
  // Each frame stays a little below one mebibyte, so it is their sum and not a single frame that
  // ends the socket.
  for (let index = 0; index < 40; index++) flooding.send({ type: "typing", text: "a".repeat(mebibyte - 100) });
  expect(await flooding.closed).toBe(4029);

  // Ten sockets are opened and stay open. The ticket for an eleventh is still handed out, and the
  // refusal comes when it is used.
  for (let index = 0; index < 10; index++) await cy.socket("lab");
  const { ticket } = (await cy.post("/api/channels/lab/ws-ticket")).body;
  const { port } = new URL(engine.url);
  const answer = await new Promise<string>((resolve) => {
    const raw = connect(Number(port), "127.0.0.1");
    // The handshake is written by hand because the test wants to see the status line of the
    // refusal.
    raw.write(
      `GET /api/channels/lab/ws?ticket=${ticket} HTTP/1.1\r\nHost: a\r\nConnection: Upgrade\r\nUpgrade: websocket\r\n` +
        "Sec-WebSocket-Version: 13\r\nSec-WebSocket-Key: dGhlIHNhbXBsZSBub25jZQ==\r\n\r\n",
    );
    raw.once("data", (data) => {
      resolve(String(data));
      raw.destroy();
    });
  });
  expect(answer).toMatch(/^HTTP\/1.1 429 /);
});

test("somebody who opens streams without end has only so many, and others go on opening theirs", async () => {
  const engine = await openEngine();
  const [ada, bo] = await Promise.all([signIn(engine, "Ada"), signIn(engine, "Bo")]);
  const headers = { Authorization: `Bearer ${ada.token}` };
  const open = async () => {
    // Without a shared agent each request has a connection of its own, which `destroy` can close
    // by itself.
    const request = get(`${engine.url}/api/admin/approvals/stream`, { agent: false, headers });
    // The response is there once its headers have arrived. The stream behind it stays open and
    // unread.
    const [{ statusCode }] = await once(request, "response");
    return { statusCode, request };
  };
  const streams: Awaited<ReturnType<typeof open>>[] = [];
  // Opens fifty at a time, forty times over, to reach exactly 2,000.
  while (streams.length < 2000) streams.push(...(await Promise.all(Array.from({ length: 50 }, open))));
  expect(new Set(streams.map(({ statusCode }) => statusCode))).toEqual(new Set([200]));
  expect((await open()).statusCode).toBe(429);
  await bo.socket("lab");
  // Closing one stream gives its place back. The engine learns of it a moment later, hence the
  // repeated tries.
  streams[0]?.request.destroy();
  await vi.waitFor(async () => expect((await open()).statusCode).toBe(200));
  for (const { request } of streams) request.destroy();
});

test("a socket that is refused is let go, also when who asked for it never hangs up", async () => {
  const { port } = new URL((await openEngine()).url);
  // With `allowHalfOpen` this side does not hang up when the engine does, so the engine has to let
  // go by itself.
  const raw = connect({ port: Number(port), host: "127.0.0.1", allowHalfOpen: true }).on("error", () => undefined);
  onTestFinished(() => void raw.destroy());
  raw.write("GET /nothing HTTP/1.1\r\nHost: a\r\nConnection: Upgrade\r\nUpgrade: websocket\r\n\r\n");
  expect(String(await once(raw, "data"))).toMatch(/^HTTP\/1.1 404 /);
  await vi.waitFor(() => {
    // Writing to a connection that the other side has given up brings back a reset, and that
    // destroys this socket. If the engine still held on, the writing would succeed and the check
    // would run out of time.
    raw.write("still here");
    expect(raw.destroyed).toBe(true);
  });
});

test("nobody is locked out when the time of day is set back", async () => {
  const bo = await signIn(await openEngine(), "Bo");
  const socket = await bo.socket("lab");
  const now = Date.now();
  // Moves the time of day back by an hour after the socket is open. Waits that are measured with
  // `performance.now()` do not notice.
  const clock = vi.spyOn(Date, "now").mockImplementation(() => now - 60 * 60_000);
  try {
    socket.send({ type: "message", content: "an hour ago" });
    expect((await socket.next("message")).content).toBe("an hour ago");
  } finally {
    clock.mockRestore();
  }
});

/** Each thing counts as a thousand. */
function spendQuickly(): void {
  const { take } = PersonAllowances.prototype;
  // A plain function and not an arrow, because `this` has to be the allowance object on which the
  // engine calls it.
  const takeMore = function (this: PersonAllowances, person: string, units = 1) {
    take.call(this, person, units * 1000);
  };
  const spy = vi.spyOn(PersonAllowances.prototype, "take").mockImplementation(takeMore);
  onTestFinished(() => spy.mockRestore());
}

test("whoever changes thousands of things at once waits, by whatever door, and goes on reading", async () => {
  const engine = await openEngine();
  const bo = await signIn(engine, "Bo");
  const cy = await signIn(engine, "Cy");
  const socket = await bo.socket("lab");
  // Comes after the sign-ins and the socket, so that they do not use up what the test is about to
  // measure.
  spendQuickly();
  const change = (client: TestClient) => client.post("/api/channels/me/activity/mark-read");
  // The four run one after the other. Two pass and the last is refused; where exactly the limit
  // falls between them is left open.
  const statuses = [await change(bo), await change(bo), await change(bo), await change(bo)].map(({ status }) => status);
  expect(statuses.slice(0, 2)).toEqual([200, 200]);
  expect(statuses.at(-1)).toBe(429);
  // The socket draws on the same allowance as the requests, so a change of door does not help.
  socket.send({ type: "message", content: "One more" });
  expect(await socket.next("error")).toMatchObject({ code: "rate_limited" });
  expect((await bo.get("/api/channels")).status).toBe(200);
  // Cy has an allowance of her own, which Bo's changes have not touched.
  expect((await cy.post("/api/channels/me/activity/mark-read")).status).toBe(200);
});

test("one person's files don't fill the disk for all, and small things go on", async () => {
  const bo = await signIn(await openEngine(), "Bo");
  spendQuickly();
  const picture = `data:image/png;base64,${"A".repeat(2 * mebibyte)}`;
  const send = () => bo.post("/api/channels/lab/attachments", { fileName: "a.png", content: picture });
  // The first picture already uses up the thousandfold allowance, so the second of the same size
  // is refused.
  expect([(await send()).status, (await send()).status]).toEqual([200, 429]);
});

test("long texts that agents and webhooks write for somebody have an end as their own have", async () => {
  const engine = await openSample();
  const jonas = await signIn(engine, "Jonas");
  // 21 characters, 2,000 times, make rules of 42,000 characters for the agent to quote.
  await jonas.put("/api/channels/frost-alerts/configs/CLAUDE.md", { content: "Keep the doors shut. ".repeat(2000) });
  const hook = {
    name: "Build",
    type: "inbound_webhook",
    config: { messageTemplate: "{{body.message}}{{body.message}}" },
  };
  const { webhookUrl, token } = (await jonas.post("/api/channels/frost-alerts/connectors", hook)).body;
  const socket = await jonas.socket("frost-alerts");
  spendQuickly();
  const lengths: number[] = [];
  for (let count = 0; count < 2; count++) {
    socket.send({ type: "message", content: "@almanac what are the rules" });
    // The first message to arrive is the question itself, and the next one is the agent's answer.
    await socket.next("message");
    const answer = await socket.next("message");
    lengths.push(String(answer.content).length);
  }
  // The first answer comes whole, within 500 characters of the length of the rules. It uses up the
  // allowance, so the second is cut to 4,000 and not refused.
  expect(lengths).toEqual([expect.closeTo(42_000, -3), 4000]);
  // The template repeats the text, so 7,500 characters sent become 15,000 written. The sender is
  // not signed in and shows just the token of the webhook.
  const post = () => new TestClient(engine.url).post(`${webhookUrl}?token=${token}`, { message: "Done ".repeat(1500) });
  expect([(await post()).status, (await post()).status]).toEqual([200, 429]);
});

import { once } from "node:events";
import { get, type IncomingMessage } from "node:http";
import { get as getEncrypted } from "node:https";
import { setImmediate as nextTurn, setTimeout as sleep } from "node:timers/promises";
import { expect, onTestFinished, test, vi } from "vitest";
import { temporaryFolder } from "../test-client";
import { createApi } from "./api";
import { readCertificate } from "./certificate";
import { Effort } from "./limits/effort";
import { inTurns } from "./limits/in-turns";
import { OneByOne } from "./limits/one-by-one";
import { PersonAllowances } from "./limits/person-allowances";
import { createApp, listen } from "./server";

/** Everybody is who their credential says. */
function openApi() {
  const app = createApp();
  // What is asked without a connection has a socket without a clock.
  app.addHook("onRequest", async ({ raw }) => void Object.assign(raw.socket, { setTimeout() {} }));
  // Handed out as well, because a handler that calls inTurns itself must report to the same effort
  // that the api asks about long work.
  const effort = new Effort();
  const ending = new AbortController();
  const api = createApi(app, {
    tokens: { read: (sub: string) => ({ kind: "user", sub, exp: Number.POSITIVE_INFINITY }) },
    people: { signedIn: ({ sub }: { sub: string }) => ({ id: sub }) },
    effort,
    changes: new PersonAllowances(1000, 1),
    uploads: new PersonAllowances(1000, 1),
    closing: ending.signal,
  } as never);
  return { app, api, effort, ending };
}
const longList = () => Array.from({ length: 300_000 }, (_, at) => ({ at, text: "frost" }));

test("what somebody changes while a long list is written down for them is changed in the order in which it came", async () => {
  const { app, api } = openApi();
  const changed: string[] = [];
  api.user("GET /list", longList);
  api.user("POST /changes/:name", ({ params }) => ({ count: changed.push(params.name) }));
  let isWritten = false;
  const list = app.inject("/list").then(() => {
    isWritten = true;
  });
  const sent: string[] = [];
  const answers: Promise<unknown>[] = [];
  // One change for each turn of the event loop while the list is written; the bound of 500 ends
  // the loop if the list never comes.
  while (!isWritten && sent.length < 500) {
    const name = String(sent.length);
    sent.push(name);
    answers.push(app.inject({ method: "POST", url: `/changes/${name}` }));
    await nextTurn();
  }
  await Promise.all([list, ...answers]);
  // With fewer changes sent during the writing, their order would prove little.
  expect(sent.length).toBeGreaterThan(2);
  expect(changed).toEqual(sent);
});

test("a long list that many ask for in one moment is read for one when it is written for another", async () => {
  const { app, api } = openApi();
  let read = 0;
  api.user("GET /list", () => {
    read++;
    return longList();
  });
  const ask = (person: string) => app.inject({ url: "/list", headers: { authorization: `Bearer ${person}` } });
  const answers = ["bo", "cy", "dee", "eve"].map(ask);
  await Promise.race(answers);
  // By the first answer the next person's reading may have begun, hence 2. If nobody waited for
  // the writing, all 4 would have read by then.
  expect(read).toBeLessThanOrEqual(2);
  for (const { statusCode } of await Promise.all(answers)) expect(statusCode).toBe(200);
});

test("of the long lists that somebody asks for in one moment one is read at a time", async () => {
  const { app, api, effort } = openApi();
  let [reading, most] = [0, 0];
  api.user("GET /list/:name", async () => {
    // Counts up on entry and down after the work, so two handlers at work together would leave 2
    // in most.
    most = Math.max(most, ++reading);
    const steps = (function* () {
      for (let at = 0; at < 20; at++) {
        const end = performance.now() + 5;
        // Holds the thread on purpose, as real work does: 20 steps of 5 ms make about 100 ms, and
        // the work can be paused only at each yield.
        while (performance.now() < end);
        yield;
      }
    })();
    await inTurns({ effort, line: new OneByOne() }, "bo", steps);
    reading--;
    return {};
  });
  const ask = (name: number) => app.inject({ url: `/list/${name}`, headers: { authorization: "Bearer bo" } });
  await Promise.all([1, 2, 3, 4, 5].map(ask));
  expect(most).toBe(1);
});

test("whoever asks once for a long list has it before somebody who asks for it all the time has all theirs", async () => {
  const { app, api } = openApi();
  api.user("GET /list", longList);
  const ask = (person: string) => app.inject({ url: "/list", headers: { authorization: `Bearer ${person}` } });
  const first = ask("dee");
  let given = 0;
  const greedy = Array.from({ length: 12 }, () => ask("bo").then(() => given++));
  // While it is written for the first, they all come.
  for (let turn = 0; turn < 30; turn++) await nextTurn();
  await ask("cy");
  // cy came after all 12 of bo's requests, yet has an answer while bo has 6 at most.
  expect(given).toBeLessThan(7);
  await Promise.all([first, ...greedy]);
});

test("somebody who asks for hundreds of long things in one moment leaves time for those who connect anew", async () => {
  const { app, api } = openApi();
  api.user("GET /long/:name", () => {
    // Blocks the event loop for 50 ms without a pause, so ten of them take half a second.
    for (const end = performance.now() + 50; performance.now() < end; );
    return {};
  });
  const ask = (name: number) => app.inject({ url: `/long/${name}`, headers: { authorization: "Bearer bo" } });
  let isDone = false;
  const answers = Promise.all(Array.from({ length: 10 }, (_, name) => ask(name))).then(() => {
    isDone = true;
  });
  let turns = 0;
  for (; !isDone; turns++) await nextTurn();
  await answers;
  // Run back to back, ten handlers would leave the loop only a few turns; hundreds show that it
  // went round freely between them.
  expect(turns).toBeGreaterThan(500);
});

test("thousands of empty records count for what they take in memory, as long as they lie there", async () => {
  const { app, api } = openApi();
  let answer = () => {};
  const answered = new Promise<object>((resolve) => {
    answer = () => resolve({});
  });
  api.user("POST /question", () => answered);
  // About 147 kB of text, so 40 of them stay below 6 MB, far from the 128 MiB that may wait. Only
  // counting the values they hold leads to a refusal.
  const payload = JSON.stringify(Array(49_000).fill({}));
  const ask = async () => {
    const { statusCode } = await app.inject({ method: "POST", url: "/question", payload });
    // The first refusal lets the held requests finish; until then their bodies must stay in
    // memory. Without any refusal the test would hang.
    if (statusCode === 429) answer();
    return statusCode;
  };
  expect(new Set(await Promise.all(Array.from({ length: 40 }, ask)))).toEqual(new Set([200, 429]));
  // The room has been given back once the others were answered.
  expect(await ask()).toBe(200);
});

test("whoever doesn't read the long lists that they ask for gets no more of them until they do", async () => {
  const { app, api } = openApi();
  let made = 0;
  api.user("GET /list", () => ({ made: made++, text: "a".repeat(20_000_000) }));
  api.user("GET /name", () => ({}));
  await app.ready();
  const { port, close } = await listen(app, null, 0);
  onTestFinished(close);
  const ask = async (path: string, authorization: string): Promise<IncomingMessage> => {
    // Resolves with the head of the answer; the body stays unread until resume is called.
    const [answer] = await once(get({ port, path, headers: { authorization }, agent: false }), "response");
    return answer;
  };
  const lists = Array.from({ length: 5 }, () => ask("/list", "Bearer bo"));
  await Promise.race(lists);
  for (let times = 0; times < 20; times++) expect((await ask("/name", "Bearer cy")).statusCode).toBe(200);
  // The bound is 32 MiB, about 33.5 million bytes: after one list of 20 million there is room
  // left, after two there is none, so the third waits.
  expect(made).toBe(2);
  for (const list of lists) void list.then((answer) => answer.resume());
  await Promise.all(lists);
  expect(made).toBe(5);
});

test("a long answer comes whole over a slow line", { timeout: 30_000 }, async () => {
  const { app, api } = openApi();
  const length = 30_000_000;
  api.user("GET /list", () => ({ text: "a".repeat(length) }));
  app.addHook("onRequest", async ({ raw: { socket } }) => {
    // Taken from the prototype, as openApi's hook has already put an empty setTimeout on the
    // socket itself. The api's own 60 seconds become 1.5 whatever it asks for.
    const set = socket.constructor.prototype.setTimeout;
    // Shorter than in use, and still much longer than the line ever pauses.
    Object.assign(socket, { setTimeout: () => set.call(socket, 1500) });
  });
  await app.ready();
  const { port, close } = await listen(app, null, 0, readCertificate(temporaryFolder()));
  onTestFinished(close);
  const options = { port, headers: { authorization: "Bearer bo" }, agent: false, rejectUnauthorized: false };
  const [answer] = await once(getEncrypted("https://127.0.0.1/list", options), "response");
  let read = 0;
  for await (const piece of answer) {
    read += piece.length;
    // 4000 bytes for each millisecond: 30 million take about 7.5 seconds, several times the 1.5
    // that a standstill may last.
    await sleep(piece.length / 4000);
  }
  // The JSON around the text adds a few bytes, so a whole answer is longer than the text.
  expect(read).toBeGreaterThan(length);
});

test.each(["GET", "POST"] as const)(
  "thousands of strangers who hang up (%s) leave room for the next",
  async (method) => {
    const { app, api } = openApi();
    const answer = vi.fn(() => ({}));
    api.open(`${method} /health`, answer);
    api.open("POST /sign-in", () => ({}));
    // Only the requests for /health look hung up; the sign-in keeps its connection.
    app.addHook("onRequest", async ({ raw }) => void Object.assign(raw.socket, { destroyed: raw.url === "/health" }));
    const refused: number[] = [];
    for (let count = 0; count < 10_000; count++) {
      // Not awaited: a hijacked reply brings no answer, so this promise stays open and refused
      // stays empty.
      void app.inject({ method, url: "/health" }).then(({ statusCode }) => refused.push(statusCode));
      if (count % 100 === 0) await nextTurn();
    }
    expect((await app.inject({ method: "POST", url: "/sign-in" })).statusCode).toBe(200);
    expect(refused).toEqual([]);
    expect(answer).not.toHaveBeenCalled();
  },
);

test("what waits for its turn when the engine ends is not begun: its database is closed by then", async () => {
  const { app, api, ending } = openApi();
  let begun = 0;
  api.user("POST /changes", () => {
    begun++;
    // Ends the engine from within the first change, while the other two still stand in the same
    // person's line.
    ending.abort();
    return {};
  });
  const change = () => app.inject({ method: "POST", url: "/changes" });
  // Only the first is awaited, since the other two get no answer.
  const [first] = [change(), change(), change()];
  await first;
  // Gives the waiting changes time to begin, if anything still let them.
  for (let turn = 0; turn < 50; turn++) await nextTurn();
  expect(begun).toBe(1);
});

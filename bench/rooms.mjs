// How long a click on a channel takes until its head and its messages stand there, for small and very large rooms; how
// long the engine searches a large workspace for a word that every message has; how smoothly a day's live messages
// scroll, beside the bare virtual list with as many plain rows.
//   node bench/rooms.mjs [ROUNDS] [LIVE MESSAGES]
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import WebSocket from "ws";
import { bareList } from "./bare-page.mjs";
import { onStage, openBare, pageMemory, quantile, scrollThrough, wait, whole } from "./stage.mjs";

const rounds = Number(process.argv[2] ?? 7);
const live = Number(process.argv[3] ?? 5000);
const LIST = "[data-message-list]";
/** Nobody may write more than a hundred messages at once. */
const EACH = 90;
const me = { email: "me@bench.example", password: "many messages here", name: "Me" };
const rooms = { small: 50, large: 200_000 };
const writers = Array.from({ length: Math.ceil(live / EACH) }, (_, index) => ({
  email: `writer-${index}@bench.example`,
  password: me.password,
  name: `Writer ${index}`,
}));
const channels = [
  ...Object.entries(rooms).map(([name, messages]) => ({ name, members: [me.email], messages })),
  { name: "live", members: [me, ...writers].map(({ email }) => email), messages: 1 },
];

/** Runs in the page: milliseconds until the frame that shows the channel's name, and the one with its messages. */
async function openRoom(name) {
  const start = performance.now();
  const painted = () =>
    new Promise((resolve) => requestAnimationFrame(() => setTimeout(() => resolve(performance.now() - start))));
  document.querySelector(`.sidebar [aria-label^="${name}"]`).click();
  let head = 0;
  for (;;) {
    const now = await painted();
    if (!head && document.querySelector(".channel-view .head-title")?.textContent.includes(name)) head = now;
    if (head && document.querySelector(".channel-messages .msg")) return { head, messages: now };
    if (now > 10_000) throw new Error(`${name} did not open`);
  }
}

async function write(ask, url, writer) {
  const { token } = await ask("/api/auth/login", null, writer);
  const { ticket } = await ask("/api/channels/live/ws-ticket", token, {});
  const socket = new WebSocket(
    `${url.replace("http", "ws")}/api/channels/live/ws?ticket=${encodeURIComponent(ticket)}`,
  );
  await new Promise((resolve) => socket.once("open", resolve));
  for (let message = 0; message < EACH; message++)
    socket.send(JSON.stringify({ type: "message", content: `${writer.name} reads ${message / 10} °C in the row.` }));
  await wait(500);
  socket.close();
}

const report = (name, { rate, late }, memory) =>
  console.log(`${name}: ${whole(rate)} frames a second, ${whole(late * 100)} % late, ${whole(memory)} MB`);

await onStage({ extra: { people: [me, ...writers], channels } }, async ({ engine, ask, openClient }) => {
  const { page, browser } = await openClient(me);
  await page.waitForSelector(".shell main textarea", { timeout: 60_000 });
  await wait(2000);
  const taken = { small: [], large: [] };
  for (let round = 0; round <= rounds; round++)
    for (const name of Object.keys(rooms)) {
      const times = await page.evaluate(openRoom, name);
      // The first opening loads the screen's code.
      if (round) taken[name].push(times);
      await wait(500);
    }
  for (const [name, times] of Object.entries(taken)) {
    const middle = (part) =>
      quantile(
        times.map((time) => time[part]),
        0.5,
      ).toFixed(0);
    console.log(`${rooms[name]} messages: head after ${middle("head")} ms, messages after ${middle("messages")} ms`);
  }

  const { token } = await ask("/api/auth/login", null, me);
  const searches = [];
  for (let round = 0; round < rounds; round++) {
    const begin = performance.now();
    await ask("/api/me/search/messages?q=row", token);
    searches.push(performance.now() - begin);
  }
  console.log(`A common word among ${whole(rooms.large)} messages: ${whole(quantile(searches, 0.5))} ms`);

  await page.evaluate(openRoom, "live");
  for (const writer of writers) await write(ask, engine.url, writer);
  await wait(3000);
  report(
    `${whole(writers.length * EACH)} live messages`,
    await page.evaluate(scrollThrough, 800, LIST),
    await pageMemory(browser),
  );

  const folder = mkdtempSync(join(tmpdir(), "tamberlyn-bench-list-"));
  const bare = await openBare(await bareList(join(folder, "page"), live), join(folder, "profile"));
  report("The bare list", await bare.page.evaluate(scrollThrough, 800, LIST), await pageMemory(bare.browser));
  await bare.browser.close();
  rmSync(folder, { recursive: true, force: true });
});

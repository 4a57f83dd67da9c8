// How long a click on a channel takes until its head and its messages stand there, for small and very large rooms.
//   node bench/rooms.mjs [ROUNDS]
import { onStage, quantile, wait } from "./stage.mjs";

const rounds = Number(process.argv[2] ?? 7);
const me = { email: "me@bench.example", password: "many messages here", name: "Me" };
const rooms = { small: 50, large: 50_000 };
const channels = Object.entries(rooms).map(([name, messages]) => ({ name, members: [me.email], messages }));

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

await onStage({ extra: { people: [me], channels } }, async ({ openClient }) => {
  const { page } = await openClient(me);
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
});

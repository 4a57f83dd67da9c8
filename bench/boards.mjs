// How long a board with thousands of tasks takes from its choice until its cards stand there, and how smoothly
// a lane of it scrolls, beside the bare virtual list with as many plain rows.
//   node bench/boards.mjs [ROUNDS] [TASKS]
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { bareList } from "./bare-page.mjs";
import { onStage, openBare, pageMemory, quantile, scrollThrough, wait, whole } from "./stage.mjs";

const rounds = Number(process.argv[2] ?? 7);
const tasks = Number(process.argv[3] ?? 5000);
const me = { email: "me@bench.example", password: "many tasks here", name: "Me" };
/** Nobody may make the engine work as much as all these tasks do. */
const writers = Array.from({ length: 10 }, (_, index) => ({ ...me, email: `writer-${index}@bench.example` }));
const STATUSES = ["todo", "in_progress", "blocked", "review", "done"];

/** Runs in the page: milliseconds from the choice of a board until the frame with its cards. */
async function openBoard(name, least) {
  const painted = () => new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)));
  const cards = () =>
    [...document.querySelectorAll(".lane-count")].map(({ textContent }) => Number.parseInt(textContent, 10));
  document.querySelector(".board-pick").click();
  await painted();
  const start = performance.now();
  [...document.querySelectorAll("[role=menuitemradio]")].find(({ textContent }) => textContent === name).click();
  const isThere = () => Math.max(...cards()) >= least && Boolean(document.querySelector(".task-card")) === least > 0;
  while (!isThere()) {
    await painted();
    if (performance.now() - start > 20_000) throw new Error(`${name} did not open`);
  }
  return performance.now() - start;
}

await onStage({ extra: { people: [me, ...writers] } }, async ({ ask, openClient }) => {
  const { token } = await ask("/api/auth/login", null, me);
  await ask("/api/crewline/boards", token, { name: "Nothing" });
  const { data: board } = await ask("/api/crewline/boards", token, { name: "Everything" });
  const tokens = await Promise.all(writers.map(async (one) => (await ask("/api/auth/login", null, one)).token));
  for (let task = 0; task < tasks; task++) {
    const title = `Read station ${task} again${task % 3 ? "" : " and write down what the thermometer in the row says"}`;
    // Most tasks of a board are in one lane.
    const status = task % 2 ? "done" : STATUSES[task % STATUSES.length];
    await ask("/api/crewline/tasks", tokens[task % tokens.length], { title, status, boardId: board.id });
  }

  const { page, browser } = await openClient(me);
  await page.locator('.rail [aria-label^="Crewline"]').setTimeout(60_000).click();
  await page.waitForSelector(".board-pick");
  const times = [];
  for (let round = 0; round <= rounds; round++) {
    const time = await page.evaluate(openBoard, "Everything", tasks / 2);
    // The first time prepares what the next ones use.
    if (round) times.push(time);
    await wait(500);
    if (round < rounds) await page.evaluate(openBoard, "Nothing", 0);
  }
  console.log(`${whole(tasks)} tasks: the board stands after ${whole(quantile(times, 0.5))} ms`);

  const report = (name, { rate, late }, memory) =>
    console.log(`${name}: ${whole(rate)} frames a second, ${whole(late * 100)} % late, ${whole(memory)} MB`);
  const lane = '.lane[aria-label="Done"] > .lane-cards';
  const held = await page.$eval('.lane[aria-label="Done"] .lane-count', ({ textContent }) => Number(textContent));
  report(`A lane of ${whole(held)}`, await page.evaluate(scrollThrough, 800, lane), await pageMemory(browser));

  const folder = mkdtempSync(join(tmpdir(), "tamberlyn-bench-list-"));
  const address = await bareList(join(folder, "page"), held);
  const bare = await openBare(address, join(folder, "profile"));
  const list = "[data-message-list]";
  report("The bare list", await bare.page.evaluate(scrollThrough, 800, list), await pageMemory(bare.browser));
  await bare.browser.close();
  rmSync(folder, { recursive: true, force: true });
});

// What the pages load before the sign-in card and before the main screen can be used, and how long a start takes.
//   node bench/first-load.mjs [STARTS]
import { readFileSync } from "node:fs";
import { join } from "node:path";
import { gzipSync } from "node:zlib";
import { root } from "../scripts/setup.mjs";
import { onStage, quantile, whole } from "./stage.mjs";

const starts = Number(process.argv[2] ?? 7);
const card = "input[type=password]";

/** Runs before the page's scripts and notes when the screen can be seen, and the style sheets that it took. */
function watchFor(selector) {
  const look = () => {
    if (!document.querySelector(selector)) return;
    observer.disconnect();
    requestAnimationFrame(() =>
      setTimeout(() => {
        const sheets = [...document.styleSheets].flatMap(({ href }) => href ?? []);
        globalThis.firstScreen = { ms: performance.now(), sheets };
        console.debug("first screen");
      }),
    );
  };
  const observer = new MutationObserver(look);
  observer.observe(document, { childList: true, subtree: true });
}

/** Loads the page anew and gives what was noted, and how long the page's main thread has worked for it. */
async function load(page, selector) {
  const session = await page.createCDPSession();
  // The thread's own time, whatever else the machine does.
  await session.send("Performance.enable", { timeDomain: "threadTicks" });
  const busy = async () => {
    const { metrics } = await session.send("Performance.getMetrics");
    return metrics.find(({ name }) => name === "TaskDuration").value * 1000;
  };
  const { identifier } = await page.evaluateOnNewDocument(watchFor, selector);
  const before = await busy();
  await page.reload({ waitUntil: "domcontentloaded" });
  const seen = await page.waitForFunction(() => globalThis.firstScreen, { polling: 20, timeout: 60_000 });
  const busyMs = (await busy()) - before;
  await page.removeScriptToEvaluateOnNewDocument(identifier);
  await session.detach();
  return { busyMs, ...(await seen.jsonValue()) };
}

/** The files that a load needs up to its first screen. They are listed apart, since the debugger slows the page. */
async function filesOf(page, selector) {
  const session = await page.createCDPSession();
  const scripts = [];
  let isSeen = false;
  session.on("Runtime.consoleAPICalled", ({ args }) => {
    isSeen ||= args[0]?.value === "first screen";
  });
  session.on("Debugger.scriptParsed", ({ url }) => isSeen || scripts.push(url));
  await session.send("Runtime.enable");
  await session.send("Debugger.enable");
  // Both tell first of the page that is there.
  scripts.length = 0;
  isSeen = false;
  const { sheets } = await load(page, selector);
  await session.detach();
  return [...scripts, ...sheets].filter((url) => url.includes("/dist/pages/"));
}

const pages = join(root, "dist/pages");
function sizeOf(files) {
  const codes = [...new Set(files)].map((file) => readFileSync(join(pages, file.split("/dist/pages/")[1])));
  const kilobytes = (sizes) => whole(sizes.reduce((sum, { length }) => sum + length, 0) / 1000);
  return `${kilobytes(codes)} kB (${kilobytes(codes.map((code) => gzipSync(code)))} kB gzip)`;
}

await onStage({}, async ({ engine, ask, openClient }) => {
  const [person] = engine.people;
  const { token } = await ask("/api/auth/login", null, person);
  const { channels } = await ask("/api/channels", token);
  // The channels are listed and there is a field to write in: the data has come, and all that is seen can be used.
  const { name } = channels.find(({ type }) => type === "channel");
  const mainScreen = `.shell:has(.sidebar [aria-label^="${name}"]) main textarea`;

  const fresh = await openClient(null);
  console.log(`Sign-in card: ${sizeOf(await filesOf(fresh.page, card))}`);
  await fresh.stop();

  const client = await openClient(person);
  await client.page.waitForSelector(mainScreen, { timeout: 60_000 });
  const loads = [];
  for (let round = 0; round < starts; round++) loads.push(await load(client.page, mainScreen));
  console.log(`Main screen: ${sizeOf(await filesOf(client.page, mainScreen))}`);
  const middle = (part) => whole(quantile(loads.map(part), 0.5));
  console.log(
    `  from the page's start: ${middle(({ ms }) => ms)} ms, of which it works ${middle((load) => load.busyMs)} ms`,
  );
  await client.stop();

  const whens = [];
  for (let round = 0; round < starts; round++) {
    const begin = performance.now();
    const again = await openClient(null, { dataFolder: client.dataFolder });
    await again.page.waitForSelector(mainScreen, { timeout: 60_000 });
    whens.push(performance.now() - begin);
    await again.stop();
  }
  console.log(`  from the program's start, browser included: ${whole(quantile(whens, 0.5))} ms`);
});

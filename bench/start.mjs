// How long a start takes until the main screen can be used, and what the client works while nobody does anything, both
// beside the same browser with a page of one line; how long the host takes to answer a page; what both need of memory.
//   node bench/start.mjs [STARTS]
import { mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { pathToFileURL } from "node:url";
import { idleWork, memoryOf, onStage, openBare, pageMemory, quantile, shownAt, wait, whole } from "./stage.mjs";

const starts = Number(process.argv[2] ?? 7);
const questions = 2000;
const folder = mkdtempSync(join(tmpdir(), "tamberlyn-bench-bare-"));
// The browser may still write for a moment.
process.on("exit", () => rmSync(folder, { recursive: true, force: true, maxRetries: 10, retryDelay: 200 }));
const line = join(folder, "line.html");
writeFileSync(line, "<!doctype html><title>Bare</title><p>One line");

const startBare = () => openBare(pathToFileURL(line), join(folder, "profile"));

async function timeBare() {
  const begin = performance.now();
  const { browser, page } = await startBare();
  await page.evaluate(() => new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve))));
  const ms = performance.now() - begin;
  await browser.close();
  return ms;
}

await onStage({}, async ({ engine, ask, openClient }) => {
  const [person] = engine.people;
  const { token } = await ask("/api/auth/login", null, person);
  const { channels } = await ask("/api/channels", token);
  // The channels are listed and there is a field to write in.
  const { name } = channels.find(({ type }) => type === "channel");
  const mainScreen = `.shell:has(.sidebar [aria-label^="${name}"]) main textarea`;

  const first = await openClient(person);
  await first.page.waitForSelector(mainScreen, { timeout: 60_000 });
  await first.stop();
  await timeBare();

  const [ours, bare] = [[], []];
  for (let round = 0; round < starts; round++) {
    bare.push(await timeBare());
    const begin = Date.now();
    const watch = async (port) => void ours.push((await shownAt(port, mainScreen)) - begin);
    const client = await openClient(null, { dataFolder: first.dataFolder, watch });
    await client.stop();
  }
  const [client, browser] = [quantile(ours, 0.5), quantile(bare, 0.5)];
  console.log(
    `Start: ${whole(client)} ms; the bare browser ${whole(browser)} ms: ${(client / browser).toFixed(2)} times`,
  );

  const last = await openClient(null, { dataFolder: first.dataFolder });
  await last.page.waitForSelector(mainScreen, { timeout: 60_000 });
  const ms = await last.page.evaluate(async (questions) => {
    const begin = performance.now();
    for (let asked = 0; asked < questions; asked++) await globalThis.qor.getAppVersion();
    return (performance.now() - begin) / questions;
  }, questions);
  console.log(`Question to the host and its answer: ${ms.toFixed(2)} ms`);
  console.log(`Memory: host ${whole(memoryOf(last.pid))} MB, page ${whole(await pageMemory(last.browser))} MB`);

  // A browser tidies up for most of a minute after its start.
  await wait(60_000);
  const idle = await idleWork(last.browser);
  await last.stop();
  const { browser: still } = await startBare();
  await wait(60_000);
  const bareIdle = await idleWork(still);
  await still.close();
  console.log(`Idle: ${idle.toFixed(1)} ms of work a second; the bare browser ${bareIdle.toFixed(1)} ms`);
});

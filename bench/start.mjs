// How long a start takes until the client can be used, beside the same browser with a page of one line; how long the host
// takes to answer a page; what both need of memory.
//   node bench/start.mjs [STARTS]
import { mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { pathToFileURL } from "node:url";
import { memoryOf, onStage, openBare, pageMemory, quantile, wait, whole } from "./stage.mjs";

const starts = Number(process.argv[2] ?? 7);
const questions = 2000;
const folder = mkdtempSync(join(tmpdir(), "tamberlyn-bench-bare-"));
process.on("exit", () => rmSync(folder, { recursive: true, force: true }));
const line = join(folder, "line.html");
writeFileSync(line, "<!doctype html><title>Bare</title><p>One line");

async function startBare() {
  const begin = performance.now();
  const { browser, page } = await openBare(pathToFileURL(line), join(folder, "profile"));
  await page.evaluate(() => new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve))));
  const ms = performance.now() - begin;
  await browser.close();
  return ms;
}

/** The host writes its marks down once it has nothing more urgent to do. */
async function firstInteractive(client) {
  for (;;) {
    const mark = /first-interactive=(\d+)ms/.exec(client.log());
    if (mark) return Number(mark[1]);
    await wait(50);
  }
}

await onStage({}, async ({ engine, openClient }) => {
  const first = await openClient(engine.people[0]);
  await first.page.waitForSelector(".shell main textarea", { timeout: 60_000 });
  await first.stop();
  await startBare();

  const [ours, bare] = [[], []];
  for (let round = 0; round < starts; round++) {
    bare.push(await startBare());
    const client = await openClient(null, { dataFolder: first.dataFolder });
    ours.push(await firstInteractive(client));
    await client.stop();
  }
  const [client, browser] = [quantile(ours, 0.5), quantile(bare, 0.5)];
  console.log(
    `Start: ${whole(client)} ms; the bare browser ${whole(browser)} ms: ${(client / browser).toFixed(2)} times`,
  );

  const last = await openClient(null, { dataFolder: first.dataFolder });
  await last.page.waitForSelector(".shell main textarea", { timeout: 60_000 });
  const ms = await last.page.evaluate(async (questions) => {
    const begin = performance.now();
    for (let asked = 0; asked < questions; asked++) await globalThis.qor.getAppVersion();
    return (performance.now() - begin) / questions;
  }, questions);
  console.log(`Question to the host and its answer: ${ms.toFixed(2)} ms`);
  console.log(`Memory: host ${whole(memoryOf(last.pid))} MB, page ${whole(await pageMemory(last.browser))} MB`);
});

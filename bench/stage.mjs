// What every benchmark stands on: the built client, an engine of its own and the person who uses both.
import { execFileSync } from "node:child_process";
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import puppeteer from "puppeteer-core";
import { runnerImport } from "vite";
import WebSocket from "ws";
import { buildAll } from "../scripts/build.mjs";
import { ensureBrowser, root } from "../scripts/setup.mjs";

await buildAll();
process.env.QOR_BROWSER = await ensureBrowser();

/** In windows where there is a screen, as users have it. */
const isHeadless = process.platform === "linux" && !process.env.DISPLAY && !process.env.WAYLAND_DISPLAY;

/** Loads one of the project's TypeScript modules. */
export const source = async (file) => (await runnerImport(join(root, file), { configFile: false, root })).module;

export const whole = (number) => Math.round(number).toLocaleString("en");
export const wait = (ms) => new Promise((resolve) => setTimeout(resolve, ms));

/** The value below which the given share of the numbers lies: 0.5 gives the median. */
export const quantile = (numbers, share) => {
  const sorted = [...numbers].sort((a, b) => a - b);
  return sorted[Math.min(sorted.length - 1, Math.floor(sorted.length * share))];
};

/** In MB, as the system counts it. */
export const memoryOf = (pid) =>
  Number(execFileSync("ps", ["-o", "rss=", "-p", String(pid)], { encoding: "utf8" })) / 1024;

/** What the process that draws the browser's pages needs. */
export async function pageMemory(browser) {
  const session = await browser.target().createCDPSession();
  const { processInfo } = await session.send("SystemInfo.getProcessInfo");
  await session.detach();
  return Math.max(...processInfo.filter(({ type }) => type === "renderer").map(({ id }) => memoryOf(id)));
}

/** What the browser's processes work within a second, in ms, while nobody touches the page. */
export async function idleWork(browser, seconds = 20) {
  const session = await browser.target().createCDPSession();
  const worked = async () => {
    const { processInfo } = await session.send("SystemInfo.getProcessInfo");
    return processInfo.reduce((sum, { cpuTime }) => sum + cpuTime * 1000, 0);
  };
  const before = await worked();
  await wait(seconds * 1000);
  const work = ((await worked()) - before) / seconds;
  await session.detach();
  return work;
}

const now = () => performance.timeOrigin + performance.now();

/** What an expression in the page comes to; null when the page went elsewhere meanwhile. */
function ask(address, expression) {
  const socket = new WebSocket(address);
  const params = { expression, awaitPromise: true, returnByValue: true };
  return new Promise((resolve) => {
    socket.on("open", () => socket.send(JSON.stringify({ id: 1, method: "Runtime.evaluate", params })));
    socket.on("message", (answer) => resolve(JSON.parse(answer).result?.result.value ?? null));
    for (const end of ["error", "close"]) socket.on(end, () => resolve(null));
    setTimeout(resolve, 3000, null);
  }).finally(() => socket.close());
}

/**
 * When the client's window showed what the selector names. The page is asked with as little as that takes: puppeteer would
 * hold it up, and the start with it.
 */
export async function shownAt(port, selector) {
  const look = (wanted) =>
    new Promise((resolve) => {
      const end = performance.now() + 1000;
      const next = () => {
        if (document.querySelector(wanted))
          requestAnimationFrame(() => setTimeout(() => resolve(performance.timeOrigin + performance.now())));
        else if (performance.now() > end) resolve(null);
        else setTimeout(next, 5);
      };
      next();
    });
  for (const end = now() + 60_000; now() < end; await wait(100)) {
    const pages = await fetch(`http://127.0.0.1:${port}/json/list`).then(
      (answer) => answer.json(),
      () => [],
    );
    const page = pages.find(({ url }) => url.includes("index.html") && !url.includes("popover"));
    const at = page && (await ask(page.webSocketDebuggerUrl, `(${look})(${JSON.stringify(selector)})`));
    if (at) return at;
  }
  throw new Error(`${selector} did not appear`);
}

/** The same browser with one page in a window of its own and nothing of ours around it. */
export async function openBare(address, userDataDir) {
  const { sandboxFlags } = await source("src/shell/browser/launch-flags.ts");
  const browser = await puppeteer.launch({
    executablePath: process.env.QOR_BROWSER,
    pipe: true,
    headless: isHeadless,
    userDataDir,
    defaultViewport: null,
    args: [`--app=${address}`, "--allow-file-access-from-files", "--test-type", ...sandboxFlags()],
  });
  const [page] = await browser.pages();
  // The window begins with an empty page.
  await page.waitForFunction(() => location.protocol !== "about:" && document.readyState === "complete");
  return { browser, page };
}

/** Runs in the page: from the end of the list to its beginning and back, as fast as frames come. */
export async function scrollThrough(step, selector) {
  const list = document.querySelector(selector);
  const gaps = [];
  let last = await new Promise(requestAnimationFrame);
  const go = async (by) => {
    for (let at = Number.NaN; at !== list.scrollTop; ) {
      at = list.scrollTop;
      list.scrollTop += by;
      const now = await new Promise(requestAnimationFrame);
      gaps.push(now - last);
      last = now;
    }
  };
  list.scrollTop = list.scrollHeight;
  await go(-step);
  await go(step);
  const ms = gaps.reduce((sum, gap) => sum + gap, 0);
  return { rate: (gaps.length / ms) * 1000, late: gaps.filter((gap) => gap > 25).length / gaps.length };
}

/** Runs the benchmark with an engine and clients that end with it, however it ends. */
export async function onStage(engineOptions, run) {
  const { startEngine } = await source("engine/index.ts");
  const { signIn, startClient } = await source("e2e/client.ts");
  const dataDir = mkdtempSync(join(tmpdir(), "tamberlyn-bench-"));
  const engine = await startEngine({ dataDir, quiet: true, ...engineOptions });
  const clients = [];

  const ask = async (path, token, body) => {
    const headers = token ? { Authorization: `Bearer ${token}` } : {};
    const options = body ? { method: "POST", headers, body: JSON.stringify(body) } : { headers };
    return (await fetch(engine.url + path, options)).json();
  };
  const openClient = async (person, options) => {
    const client = await startClient({
      engineUrl: engine.url,
      env: { QOR_HEADLESS: isHeadless ? "1" : "0" },
      ...options,
    });
    clients.push(client);
    if (person) await signIn(client.page, person.email, person.password);
    return client;
  };

  let code = 0;
  try {
    await run({ engine, ask, openClient });
  } catch (error) {
    console.error(error);
    code = 1;
  }
  for (const client of clients) {
    await client.stop();
    // The browser may still write for a moment.
    rmSync(client.dataFolder, { recursive: true, force: true, maxRetries: 10, retryDelay: 200 });
  }
  await engine.close();
  rmSync(dataDir, { recursive: true, force: true });
  process.exit(code);
}

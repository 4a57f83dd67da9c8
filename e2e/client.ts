import { fork } from "node:child_process";
import { randomInt } from "node:crypto";
import { mkdtempSync, rmSync } from "node:fs";
import { createServer } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { setTimeout as sleep } from "node:timers/promises";
import { fileURLToPath } from "node:url";
import type { Browser, Page } from "puppeteer-core";
import type { RunningEngine } from "../engine";
import { attach, mainPage } from "../scripts/attach.mjs";
import type { QorBridge } from "../src/shared/bridge";
import type { RequestMember } from "../src/shared/bridge-requests";

/** Those that have not been stopped; what a failed test leaves behind is taken from them. */
export const running = new Set<Client>();

const hostProgram = fileURLToPath(new URL("../dist/node/host.js", import.meta.url));

/** Below the ports that systems hand out by themselves, so that no other connection takes it before it is used. */
export function freePort(): Promise<number> {
  const port = randomInt(20_000, 32_000);
  return new Promise((resolve) => {
    const server = createServer();
    server.on("error", () => resolve(freePort()));
    server.listen(port, "127.0.0.1", () => server.close(() => resolve(port)));
  });
}

export interface Client {
  page: Page;
  browser: Browser;
  /** Everything that the host has written to its console. */
  log(): string;
  /** Ends the program as its user would, or at once with "SIGKILL"; what it stored stays. */
  stop(signal?: NodeJS.Signals): Promise<void>;
  /** Kills the host and the browser under it at the same moment: neither can put anything in order. */
  crash(): Promise<void>;
  /** What the host writes from now on has nowhere to go. */
  closeTerminal(): void;
  /** Finds the window again after the browser under it has ended. */
  attachAgain(): Promise<void>;
  /** Starts the program once more while it runs, as the system does for a link; gives the exit code of that launch. */
  launchAgain(...args: string[]): Promise<number | null>;
  dataFolder: string;
  /** The host's process. */
  pid: number | undefined;
}

export interface ClientOptions {
  engineUrl: string;
  dataFolder?: string;
  args?: string[];
  /** The arguments of another launch at the same moment. */
  twin?: string[];
  env?: Record<string, string>;
  size?: { width: number; height: number };
  /** Is done first, with the port on which the browser can be asked: whoever drives a page holds its start up. */
  watch?: (port: number) => Promise<void>;
}

/** The real client, headless, with a profile of its own; give `dataFolder` to start the same one again. */
export async function startClient(options: ClientOptions): Promise<Client> {
  const dataFolder = options.dataFolder ?? mkdtempSync(join(tmpdir(), "tamberlyn-client-"));
  const port = await freePort();
  const env = {
    ...process.env,
    QOR_ENGINE_URL: options.engineUrl,
    QOR_USER_DATA: dataFolder,
    QOR_KEYRING_FILE: join(dataFolder, "keyring"),
    QOR_HEADLESS: "1",
    QOR_DEBUG_PORT: String(port),
    // No test may start a Claude Code that happens to be installed here.
    QOR_CLAUDE_BIN: join(dataFolder, "no-claude"),
    ...options.env,
  };
  let output = "";
  const launch = (args: string[]) => {
    const child = fork(hostProgram, args, { silent: true, env });
    child.stdout?.on("data", (chunk) => (output += chunk));
    child.stderr?.on("data", (chunk) => (output += chunk));
    return { child, ended: new Promise<number | null>((resolve) => child.once("exit", resolve)) };
  };
  const launches = [options.args ?? [], ...(options.twin ? [options.twin] : [])].map(launch);
  const kill = async (signal: NodeJS.Signals) => {
    for (const { child } of launches) child.kill(signal);
    await Promise.all(launches.map(({ ended }) => ended));
  };
  const ending = Promise.all(launches.map(({ ended }) => ended)).then((codes) => {
    throw new Error(`it ended with the code ${codes}`);
  });
  ending.catch(() => {});
  const attachToWindow = async () => {
    const browser = await Promise.race([attach(port, { timeout: 90_000 }), ending]);
    const page = await mainPage(browser);
    page.setDefaultTimeout(20_000);
    await page.setViewport(options.size ?? { width: 1200, height: 800 });
    return { browser, page };
  };
  try {
    await Promise.race([options.watch?.(port), ending]);
    const client: Client = {
      ...(await attachToWindow()),
      log: () => output,
      dataFolder,
      pid: launches[0]?.child.pid,
      closeTerminal() {
        for (const { child } of launches) for (const stream of [child.stdout, child.stderr]) stream?.destroy();
      },
      async attachAgain() {
        Object.assign(client, await attachToWindow());
      },
      async stop(signal = "SIGTERM") {
        running.delete(client);
        await client.browser.disconnect().catch(() => undefined);
        await kill(signal);
      },
      async crash() {
        const root = await client.browser.target().createCDPSession();
        const { processInfo } = await root.send("SystemInfo.getProcessInfo");
        for (const { id } of processInfo) process.kill(id, "SIGKILL");
        await client.stop("SIGKILL");
      },
      launchAgain: (...args) => launch(args).ended,
    };
    running.add(client);
    return client;
  } catch (error) {
    await kill("SIGKILL");
    throw new Error(`the client did not start: ${error instanceof Error ? error.message : error}\n${output}`);
  }
}

export function forget(client: Client): void {
  rmSync(client.dataFolder, { recursive: true, force: true });
}

/** Ends what a test file has started for itself. */
export async function endAll(clients: Client[], engine: RunningEngine | undefined, dataDir: string): Promise<void> {
  for (const client of clients) {
    await client.stop();
    forget(client);
  }
  await engine?.close();
  rmSync(dataDir, { recursive: true, force: true });
}

/** Puts a text into a field in place of what stands there, as pasting does. */
export async function fill(page: Page, field: string, text: string): Promise<void> {
  await page.waitForSelector(field, { timeout: 20_000 });
  await page.$eval(field, (element) => element instanceof HTMLInputElement && element.select());
  await page.keyboard.sendCharacter(text);
}

/** Signs in through the card as a person would. */
export async function signIn(page: Page, email: string, password: string): Promise<void> {
  await fill(page, "input[type=email]", email);
  await fill(page, "input[type=password]", password);
  await page.keyboard.press("Enter");
}

export async function signOut(page: Page): Promise<void> {
  // The page begins anew; what is typed into the card before that is lost.
  await Promise.all([page.waitForNavigation(), page.locator('[aria-label="Log out"]').click()]);
  await seesText(page, "Enter your email and password to continue");
}

/** Waits until a text stands on the page. It asks anew each time, since a wait inside a page is lost when that loads again. */
export async function seesText(page: Page, text: string, timeout = 15_000): Promise<void> {
  const end = Date.now() + timeout;
  let shown = "";
  while (Date.now() < end) {
    shown = await Promise.race([page.evaluate(() => document.body?.innerText ?? "").catch(() => ""), sleep(2000, "")]);
    if (shown.includes(text)) return;
    await sleep(100);
  }
  throw new Error(`"${text}" did not appear; the page shows:\n${shown.slice(0, 2000)}`);
}

/** Asks the host as the page's own code would. */
export const askHost = <Member extends RequestMember>(
  page: Page,
  member: Member,
  ...args: Parameters<QorBridge[Member]>
): Promise<Awaited<ReturnType<QorBridge[Member]>>> =>
  page.evaluate((member, args) => Reflect.get(globalThis, "qor")[member](...args), member, args);

/** What counts only after a press of the page's user. */
export async function askByPress<Member extends RequestMember>(
  page: Page,
  member: Member,
  ...args: Parameters<QorBridge[Member]>
): Promise<Awaited<ReturnType<QorBridge[Member]>>> {
  await page.mouse.click(1, 1);
  return askHost(page, member, ...args);
}

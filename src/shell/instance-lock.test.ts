/*
 * Checks that one instance runs on a data folder and that later launches hand it their arguments.
 * Most tests start real processes, because a crash, a halted process or a full disk can't be
 * staged within the test's own. Each process prints "first" or "second" and then a line for each
 * launch that it hears of, and the tests wait by asking for the next line. `folder` is shared
 * state: it has to be set before `launch`, which reads it.
 */
import { type ChildProcess, spawn } from "node:child_process";
import { mkdirSync, mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { createInterface } from "node:readline";
import { fileURLToPath } from "node:url";
import { afterAll, expect, test, vi } from "vitest";
import { DesktopApp } from "./shell-app";
import { readSettings } from "./shell-settings";

const root = mkdtempSync(join(tmpdir(), "shell-lock-"));
let folder = root;
const children: ChildProcess[] = [];
afterAll(() => {
  for (const child of children) child.kill("SIGKILL");
  rmSync(root, { recursive: true, force: true });
});

/**
 * Run by Node from the command line; Vite loads the TypeScript source for it. The interval keeps
 * the process alive after it has printed its answer.
 */
const program = `
  import { runnerImport } from "vite";
  const { module } = await runnerImport(${JSON.stringify(fileURLToPath(new URL("create-shell.ts", import.meta.url)))}, { logLevel: "error" });
  const { app } = module.createShell({ isPackaged: false, appRoot: ".", version: "1" });
  app.on("second-instance", (argv) => console.log("launched again with " + argv.at(-1)));
  console.log(await app.requestSingleInstanceLock() ? "first" : "second");
  setInterval(() => {}, 1000);
`;

/** A launch in a process of its own, and what it says, line by line. */
function launch(argument: string, { isByLink = false, isDiskFull = false } = {}) {
  // With `isByLink` the folder goes in as an argument instead of through the variable, so both
  // ways must lead to the same lock.
  const env = { ...process.env, HOME: folder, QOR_USER_DATA: isByLink ? "" : folder };
  const named = isByLink ? [`--user-data=${folder}`] : [];
  const command = [process.execPath, "--input-type=module", "-e", program, "--", ...named, argument];
  // A process that may write no file is as badly off as one whose disk is full.
  const [name = "", ...args] = isDiskFull ? ["sh", "-c", 'ulimit -f 0; exec "$@"', "sh", ...command] : command;
  const child = spawn(name, args, {
    env,
    stdio: ["ignore", "pipe", "inherit"],
  });
  children.push(child);
  // One iterator for the whole life of the process: each `next()` takes a line away, so a later
  // call gets the line after it.
  return { child, lines: createInterface(child.stdout)[Symbol.asyncIterator]() };
}

test.each([
  ["", ""],
  [" in a folder whose path is too long for a socket", "x".repeat(100)],
])("of two launches at once%s one runs and hears of the other; after its crash the next one runs", async (_, name) => {
  folder = join(root, name);
  const launches = [launch("qor://a"), launch("qor://b", { isByLink: true })];
  const said = await Promise.all(launches.map(async ({ lines }) => (await lines.next()).value));
  expect([...said].sort()).toEqual(["first", "second"]);
  const first = said.indexOf("first");
  expect((await launches[first]?.lines.next())?.value).toBe(`launched again with qor://${first === 0 ? "b" : "a"}`);

  const running = launches[first]?.child;
  // Listens before the kill, so that the exit can't be missed. The system frees the lock only when
  // the process is gone, hence the wait before the next launch.
  const ended = new Promise((resolve) => running?.on("exit", resolve));
  running?.kill("SIGKILL");
  await ended;
  expect((await launch("qor://c").lines.next()).value).toBe("first");
});

test("a launch reaches the running one after the temporary folder was cleaned, however long the folder's path is", async () => {
  folder = join(root, "y".repeat(100));
  const temporary = join(root, "temporary");
  mkdirSync(temporary);
  // `launch` copies the environment of this process, so the stub reaches the first launch. It is
  // taken back before the second, which would otherwise get a temporary folder that no longer
  // exists.
  vi.stubEnv("TMPDIR", temporary);
  const first = launch("qor://a");
  expect((await first.lines.next()).value).toBe("first");
  rmSync(temporary, { recursive: true });
  vi.unstubAllEnvs();
  expect((await launch("qor://b").lines.next()).value).toBe("second");
  expect((await first.lines.next()).value).toBe("launched again with qor://b");
});

test.skipIf(process.platform === "win32")(
  "a launch does not wait for one that is held up, which hears of it later",
  async () => {
    folder = join(root, "held-up");
    const first = launch("qor://a");
    expect((await first.lines.next()).value).toBe("first");
    // A halted process keeps its lock, and the system still accepts connections for it. The second
    // launch gets no answer, gives up after the 5 seconds of `HAND_OVER_MS`, and its message lies
    // in the socket until the first one goes on.
    first.child.kill("SIGSTOP");
    expect((await launch("qor://b").lines.next()).value).toBe("second");
    first.child.kill("SIGCONT");
    expect((await first.lines.next()).value).toBe("launched again with qor://b");
  },
);

test.skipIf(process.platform === "win32")("a full disk keeps nobody from starting", async () => {
  folder = join(root, "full");
  expect((await launch("qor://a", { isDiskFull: true }).lines.next()).value).toBe("first");
});

test("a launch that comes while the first one ends takes its place", async () => {
  const options = { isPackaged: false, appRoot: ".", version: "1", env: { QOR_USER_DATA: join(folder, "ending") } };
  let end = () => {};
  const ending = new Promise<void>((resolve) => {
    end = resolve;
  });
  // The end of the first app is in the test's hands: `end` stays pending until the timer below
  // resolves it.
  const parts = { ready: async () => {}, browserVersion: () => "", registerScheme: () => true, end: () => ending };
  const [first, second] = [1, 2].map(
    () => new DesktopApp({ ...options, exit: () => {} }, readSettings(options), parts),
  );
  expect(await first?.requestSingleInstanceLock()).toBe(true);
  first?.quit();
  // 300 ms spans several of the 100 ms pauses between tries in `lockInstance` and stays far below
  // its limit of 5 seconds, so the second request has to wait and still succeeds.
  setTimeout(end, 300);
  expect(await second?.requestSingleInstanceLock()).toBe(true);
  second?.quit();
});

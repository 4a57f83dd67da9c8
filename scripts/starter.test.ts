/*
 * Runs real processes to see that a script ends once whoever started it is gone, even when a shell
 * in between lives on. Each test learns a process id from what a child prints, kills something,
 * and polls `isRunning` until the process is gone. The first uses the watch alone, the second
 * checks ended processes that stay listed, and the last runs `start.mjs` itself among small
 * substitutes for its modules.
 */
import { spawn } from "node:child_process";
import { once } from "node:events";
import { cpSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { fileURLToPath } from "node:url";
import { expect, onTestFinished, test, vi } from "vitest";
import { isRunning } from "./starter.mjs";

/**
 * The wait comes before the import, so with a delay the starters are looked up only after npm has
 * been killed. The interval keeps the script alive until the watch ends it.
 */
const script = `await new Promise((begun) => setTimeout(begun, Number(process.env.BEGINS_AFTER)));
const { whenStarterEnds } = await import(${JSON.stringify(new URL("starter.mjs", import.meta.url).href)});
await whenStarterEnds(() => process.exit());
console.log("It watches.");
setInterval(() => {}, 1000)`;
/** As npm does: a shell that outlives it stands between. */
const command = 'echo $$; "$0" --input-type=module -e "$1"; true';
/**
 * Plays npm: the shell gets the path of Node.js as `$0` and the script's text as `$1`.
 */
const starter = `require("node:child_process").spawn("sh", ["-c", process.env.npm_lifecycle_script, process.execPath, process.argv[1]], { stdio: "inherit" })`;

test.skipIf(process.platform === "win32").each([
  ["that started it", 0],
  ["that has ended before it begins", 1000],
])("a script ends with the npm %s", async (_, beginsAfter) => {
  // `detached` gives these processes a group of their own, which the clean-up below can kill as a
  // whole.
  const npm = spawn(process.execPath, ["-e", starter, script], {
    cwd: fileURLToPath(new URL(".", import.meta.url)),
    env: {
      ...process.env,
      ...{ npm_lifecycle_event: "start", npm_lifecycle_script: command, BEGINS_AFTER: String(beginsAfter) },
    },
    stdio: ["ignore", "pipe", "inherit"],
    detached: true,
  });
  // The shell ends with the script.
  const shell = Number(String((await once(npm.stdout, "data"))[0]));
  // Without a delay, the kill must wait for "It watches."; with one, it has to come before the
  // watch begins.
  if (!beginsAfter) await once(npm.stdout, "data");
  expect(process.kill(shell, 0)).toBe(true);
  npm.kill("SIGKILL");
  try {
    await vi.waitFor(() => expect(isRunning(shell)).toBe(false), { timeout: 20_000 });
  } catch (error) {
    // A negative id reaches the whole group, so the shell and the script go too.
    process.kill(-Number(npm.pid), "SIGKILL");
    throw error;
  }
});

test.runIf(process.platform === "linux")("a process ends though nobody waits for it", async () => {
  // `exec` turns the shell into a `sleep` that never waits for its child, so the child stays
  // listed once it has ended.
  const parent = spawn("sh", ["-c", "sleep 1000 & echo $!; exec sleep 1000"], { stdio: ["ignore", "pipe", "inherit"] });
  onTestFinished(() => void parent.kill());
  const pid = Number(String((await once(parent.stdout, "data"))[0]));
  expect(isRunning(pid)).toBe(true);
  // The shell itself might still wait for it.
  const name = () => readFileSync(`/proc/${parent.pid}/comm`, "utf8").trim();
  await vi.waitFor(() => expect(name()).toBe("sleep"));
  process.kill(pid);
  await vi.waitFor(() => expect(isRunning(pid)).toBe(false));
  // Signal 0 still succeeds for the ended process, so `isRunning` has to look at its state as
  // well.
  expect(process.kill(pid, 0)).toBe(true);
});

test.skipIf(process.platform === "win32")("npm start also ends with its starter while it builds", async () => {
  const folder = mkdtempSync(join(tmpdir(), "tamberlyn-starter-"));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  for (const name of ["start.mjs", "starter.mjs"]) cpSync(new URL(name, import.meta.url), join(folder, name));
  mkdirSync(join(folder, "claude-stand-in"));
  // The build prints the id to watch and takes half a second; `openEngine` then never settles and
  // its interval holds the process open, so only the end of the starter can stop it.
  const others = {
    "build.mjs": `export const buildOrKeepLast = () => new Promise((done) => setTimeout(done, 500, console.log(process.pid)));`,
    "setup.mjs": `export const root = ${JSON.stringify(folder)}; export const ensurePackages = () => {}; export const ensureBrowser = () => ""; export const takeTurn = () => () => {};`,
    "local-engine.mjs": `export const clientEnvironment = () => ({}); export const openEngine = () => new Promise(() => setInterval(() => {}, 1000));`,
    "claude-stand-in/environment.mjs": `export const standInEnvironment = () => ({});`,
  };
  for (const [name, text] of Object.entries(others)) writeFileSync(join(folder, name), text);
  // With this variable set, `start.mjs` would pass over the local engine and go on to the client.
  const { QOR_ENGINE_URL: _, ...env } = process.env;
  const shell = spawn("sh", ["-c", '"$0" "$1"; true', process.execPath, join(folder, "start.mjs")], {
    env,
    stdio: ["ignore", "pipe", "inherit"],
  });
  const pid = Number(String((await once(shell.stdout, "data"))[0]));
  shell.kill("SIGKILL");
  try {
    await vi.waitFor(() => expect(isRunning(pid)).toBe(false), { timeout: 10_000 });
  } catch (error) {
    process.kill(pid, "SIGKILL");
    throw error;
  }
});

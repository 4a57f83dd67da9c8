/*
 * Runs the start script in a throwaway folder and judges it by what it prints. The folder holds a
 * copy of the scripts and a fake vite, whose "build" depends on the text of src/host: "slow"
 * hangs, "broken…" throws, and other text ends up in a program that prints it. The fake also adds
 * an x to the file `builds` for each build of the programs, which lets tests count builds and see
 * that one has begun. Tests set the source with `change`, then use `start` to wait for the output
 * or `launch` to get a process that they can kill.
 */
import { type ChildProcess, spawn, spawnSync } from "node:child_process";
import { createHash } from "node:crypto";
import { once } from "node:events";
import { cpSync, mkdirSync, mkdtempSync, readFileSync, renameSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { text } from "node:stream/consumers";
import { fileURLToPath } from "node:url";
import { afterEach, beforeEach, expect, test, vi } from "vitest";

/** Builds a host that prints the text of its source, one file after the other as a real one does. */
const vite = `
import { appendFileSync, mkdirSync, readFileSync, writeFileSync } from "node:fs";
import { setTimeout as delay } from "node:timers/promises";
export async function build({ build: { outDir, ssr } }) {
  if (ssr !== true) return;
  mkdirSync(outDir, { recursive: true });
  appendFileSync("builds", "x");
  writeFileSync(outDir + "/find-browser.js", "export const findBrowser = () => 'browser';");
  const source = readFileSync("src/host", "utf8");
  if (source === "slow") await delay(60_000);
  await delay(300);
  if (source.startsWith("broken")) throw new Error(source);
  writeFileSync(outDir + "/host.js", "console.log('host " + source + "')");
}`;

let folder: string;
/**
 * Launched processes, kept so that those a test leaves behind can be ended after it.
 */
const started: ChildProcess[] = [];

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "tamberlyn-build-"));
  cpSync(fileURLToPath(new URL(".", import.meta.url)), join(folder, "scripts"), { recursive: true });
  for (const name of ["src", "engine", "ui", "assets", "node_modules/vite"])
    mkdirSync(join(folder, name), { recursive: true });
  // With `exports` in this file, `import("vite")` in the copied scripts finds the fake.
  writeFileSync(join(folder, "node_modules/vite/package.json"), '{ "type": "module", "exports": "./index.js" }');
  writeFileSync(join(folder, "node_modules/vite/index.js"), vite);
  writeFileSync(join(folder, "package.json"), '{ "type": "module" }');
  writeFileSync(join(folder, "package-lock.json"), "{}");
  // Taken from the same text that package-lock.json gets above, so the two must change together.
  const digest = createHash("sha256").update("{}").digest("hex");
  writeFileSync(join(folder, "node_modules/.tamberlyn-lock"), `${digest} ${process.versions.modules}`);
});

afterEach(() => {
  // `splice(0)` empties the list while handing it over, so no later test kills these again. They
  // must end before the folder goes, or one that still builds could write into it.
  for (const child of started.splice(0)) child.kill("SIGKILL");
  rmSync(folder, { recursive: true, force: true, maxRetries: 5 });
});

/**
 * `before` stands in front of Node, for example to wrap it in a container, and `after` is passed
 * to the start script.
 */
function launch(before: string[] = [], after: string[] = [], engine = "http://127.0.0.1:9"): ChildProcess {
  const [command = "", ...args] = [...before, process.execPath, "scripts/start.mjs", ...after];
  const child = spawn(command, args, {
    cwd: folder,
    env: { ...process.env, QOR_ENGINE_URL: engine, QOR_HEADLESS: "1" },
    stdio: ["ignore", "pipe", "pipe"],
  });
  started.push(child);
  return child;
}

async function start(...how: Parameters<typeof launch>): Promise<string> {
  const { stdout, stderr } = launch(...how);
  // Waits until both streams are closed. Standard output comes first in the result, whatever the
  // order of printing, so a pattern can't tell which of the two was written earlier.
  return stdout && stderr ? (await Promise.all([text(stdout), text(stderr)])).join("") : "";
}

/**
 * Writing also renews the file's time, which is part of the fingerprint that decides about a new
 * build.
 */
const change = (source: string) => writeFileSync(join(folder, "src/host"), source);

test("a build that fails or is killed half-way leaves the last one to start with", async () => {
  change("broken at first");
  // No build exists yet that could be kept, so the failure leaves nothing to start.
  expect(await start()).not.toContain("host");
  change("one");
  expect(await start()).toContain("host one");

  change("broken: a word is missing");
  expect(await start()).toMatch(
    /a word is missing.*as it was before the last changes.*host one|host one.*a word is missing/s,
  );
  change("broken by ENOSPC");
  expect(await start()).toContain(`The disk is full. Make room for ${folder}`);

  change("slow");
  const killed = launch();
  const begun = readFileSync(join(folder, "builds"), "utf8").length;
  // One more x means that the fake has begun and now sleeps for a minute, so the kill lands in the
  // middle of the build.
  await vi.waitFor(() => expect(readFileSync(join(folder, "builds"), "utf8").length).toBeGreaterThan(begun), 20_000);
  killed.kill("SIGKILL");
  await once(killed, "exit");
  // Another change forces another attempt. It fails too, so "host one" can only come from the
  // build made before the kill.
  change("broken again");
  expect(await start()).toContain("host one");
});

test("a link starts the client with the engine that it had last", async () => {
  // The quotes end the string in the program that the fake writes, which becomes 'host at ' +
  // process.env.QOR_ENGINE_URL + '' and so prints the address it was given.
  change("at ' + process.env.QOR_ENGINE_URL + '");
  await start([], [], "http://127.0.0.1:8");
  // The address is empty this time, so the one printed must have been remembered from the start
  // before.
  expect(await start([], ["--alone", "qor://channel/lab"], "")).toContain("host at http://127.0.0.1:8");
});

test("where nothing can be built, the start says so at once", async () => {
  renameSync(folder, `${folder} C#`);
  // Keeps `folder` pointing at the renamed folder, for the next start and for the removal after
  // the test.
  folder += " C#";
  expect(await start()).toMatch(/^Tamberlyn can't be built where a folder has # .* C#\/?\n$/);
});

test("two starts at once build one after the other, and once", async () => {
  change("one");
  await start();
  change("two");
  // Forgets the build of "one", so that a single x below stands for one build shared by these
  // starts.
  writeFileSync(join(folder, "builds"), "");
  const both = await Promise.all([start(), start(), start()]);
  expect(both.map((printed) => /host .*/.exec(printed)?.[0])).toEqual(["host two", "host two", "host two"]);
  expect(readFileSync(join(folder, "builds"), "utf8")).toBe("x");
});

/** Gives its processes numbers from 1 on, as a container does each time that it is started. */
const container = ["unshare", "--user", "--map-root-user", "--pid", "--fork", "--mount-proc", "--kill-child"];
/**
 * The status is 0 only where `unshare` exists and may make such a container; otherwise the tests
 * that need one are skipped.
 */
const hasContainers = spawnSync(container[0] ?? "", [...container.slice(1), "true"]).status === 0;

test.skipIf(!hasContainers)(
  "in a container that was killed while it built, the next start waits for nobody",
  async () => {
    change("slow");
    const killed = launch(container);
    // Until the build begins the file is missing and reading it throws, which `waitFor` takes as a
    // reason to try again.
    await vi.waitFor(() => expect(readFileSync(join(folder, "builds"), "utf8")).toBe("x"), 20_000);
    killed.kill("SIGKILL");
    await once(killed, "exit");
    change("one");
    // Numbers begin at 1 here as well, so a process number left by the killed start may belong to
    // a living process of this one.
    const printed = await start(container);
    expect(printed).toContain("host one");
    expect(printed).not.toContain("waits for it");
  },
);

test.skipIf(!hasContainers)("the first process of a container ends with nobody: none has started it", async () => {
  const script = `const { whenStarterEnds } = await import("./scripts/starter.mjs");
    await whenStarterEnds(() => console.log("ended"));
    setTimeout(() => process.exit(), 1500);`;
  const [command = "", ...args] = [...container, process.execPath, "--input-type=module", "-e", script];
  // As number 1 the script sees no parent. Empty output shows that the callback wasn't called in
  // the 1.5 seconds before it exits.
  expect(spawnSync(command, args, { cwd: folder, encoding: "utf8" })).toMatchObject({ status: 0, stdout: "" });
});

/*
 * Tests the store across real processes, since the lock and the renames matter only between them.
 * A writer program is built once into a temporary root, and each test starts it on a data folder
 * of its own. The task goes in as a JSON argument; the exit and the printed text come back. Stores
 * opened in the test process then read the same folder to see what reached the disk.
 */
import { spawn } from "node:child_process";
import { cpSync, existsSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { fileURLToPath } from "node:url";
import { build } from "vite";
import { afterAll, beforeAll, expect, test } from "vitest";
import { createSecretStore } from "./index";
import { TestKeychain } from "./test-keychain";
import type { WriterTask } from "./test-writer";

const root = mkdtempSync(join(tmpdir(), "secret-store-"));
const folder = () => mkdtempSync(join(root, "data-"));
/**
 * A new store has an empty cache and no key, so what it returns comes from the files.
 */
const openStore = (dir: string, options = {}) =>
  createSecretStore({ keychainService: new TestKeychain(), dir, ...options });
const generationIn = (dir: string): number => JSON.parse(readFileSync(join(dir, "secrets.v1.json"), "utf8")).generation;

// The bundle takes its dependencies in, because it runs from the temporary root, where Node would
// find no installed packages.
beforeAll(() =>
  build({
    configFile: false,
    logLevel: "error",
    ssr: { noExternal: true },
    build: {
      ssr: fileURLToPath(new URL("./test-writer.ts", import.meta.url)),
      outDir: join(root, "program"),
      rollupOptions: { output: { entryFileNames: "writer.mjs" } },
    },
  }),
);
afterAll(() => rmSync(root, { recursive: true, force: true }));

function startWriter(task: Partial<WriterTask> & Pick<WriterTask, "dir" | "secrets">) {
  // Six writers queue for one lock, so the wait is far longer than the store's own 2 seconds. A
  // task's own values come last and win.
  const full: WriterTask = { lockTimeoutMs: 15_000, lockStaleMs: 10_000, ...task };
  const child = spawn(process.execPath, [join(root, "program", "writer.mjs"), JSON.stringify(full)], {
    stdio: ["ignore", "pipe", "inherit"],
  });
  let output = "";
  child.stdout.on("data", (chunk) => {
    output += chunk;
  });
  // "close" comes after the output has ended, so the text is complete by then. A killed process
  // gives its signal's name, another its exit code as text.
  const ended = new Promise<string>((resolve) => child.on("close", (code, signal) => resolve(signal ?? String(code))));
  return { ended, output: () => output };
}

async function until(condition: () => boolean): Promise<void> {
  while (!condition()) await new Promise((resolve) => setTimeout(resolve, 10));
}

test("processes that write at once lose none of each other's secrets", async () => {
  const dir = folder();
  const secrets = [0, 1, 2, 3, 4, 5].map((writer) =>
    Object.fromEntries([0, 1, 2, 3, 4, 5, 6, 7].map((n) => [`key-${writer}-${n}`, `value-${writer}-${n}`])),
  );
  // The folder starts empty, so the writers also race to create the data key; the lock lets one do
  // it, and the others unwrap that key.
  const ends = await Promise.all(secrets.map((own) => startWriter({ dir, secrets: own }).ended));
  expect(ends).toEqual(ends.map(() => "0"));

  const reader = openStore(dir);
  await reader.prepare();
  for (const [key, value] of secrets.flatMap((own) => Object.entries(own))) expect(reader.getSecret(key)).toBe(value);
  // One more than the writes: the first process also made the empty blob.
  expect(generationIn(dir)).toBe(6 * 8 + 1);
});

test("a process killed before any of its file operations leaves the old blob or the new one, whole", async () => {
  const before = folder();
  await openStore(before).setSecret("changed", "old");
  await openStore(before).setSecret("kept", "kept value");
  const crash = async (dieAt?: number) => {
    const dir = folder();
    cpSync(before, dir, { recursive: true });
    const writer = startWriter({ dir, secrets: { changed: "new" }, dieAt });
    return { dir, end: await writer.ended, output: writer.output() };
  };
  // An undisturbed run counts the operations; each number from 1 to that count then gets its own
  // crash on a fresh copy.
  const whole = await crash();
  const operations = Number(/done after (\d+)/.exec(whole.output)?.[1]);
  expect(operations).toBeGreaterThan(20);

  const found: (string | null)[] = [];
  const crashes = await Promise.all(Array.from({ length: operations }, (_, index) => crash(index + 1)));
  for (const { dir, end } of crashes) {
    expect(end).toBe("SIGKILL");
    // The dead writer may have left its lock folder; with a lease of 1 ms it is taken over at once
    // instead of outlasting the wait.
    const survivor = openStore(dir, { lockStaleMs: 1 });
    expect(await survivor.prepare()).toBe("ready");
    expect(survivor.getSecret("kept")).toBe("kept value");
    found.push(survivor.getSecret("changed"));
    await survivor.setSecret("later", "written after the crash");
    expect(await openStore(dir).get("later")).toBe("written after the crash");
  }
  const commit = found.indexOf("new");
  expect(commit).toBeGreaterThan(0);
  // The outcome switches once, at the commit: old, old, new, new would pass, old, new, old would
  // not.
  expect(found).toEqual(found.map((_, index) => (index < commit ? "old" : "new")));
});

test("a holder that stood still before its last step cannot undo what was written meanwhile", async () => {
  const dir = folder();
  await openStore(dir).setSecret("first", "1");
  const goOn = join(root, "go-on");
  const blocked = startWriter({ dir, secrets: { blocked: "2" }, lockStaleMs: 300, stopUntil: goOn });
  await until(() => blocked.output().includes("stopped"));

  // The wait outlasts the 300 ms lease, so this store takes the lock over.
  await openStore(dir, { lockStaleMs: 300, lockTimeoutMs: 8_000 }).setSecret("meanwhile", "3");
  writeFileSync(goOn, "");
  // The woken writer's commit is refused, and it succeeds by reading the file again under a new
  // lock.
  expect(await blocked.ended).toBe("0");

  const reader = openStore(dir);
  await reader.prepare();
  expect(["first", "blocked", "meanwhile"].map(reader.getSecret)).toEqual(["1", "2", "3"]);
  expect(existsSync(reader.lockPath)).toBe(false);
  // No staged file and no folder moved aside may remain either.
  expect(readdirSync(dir).sort()).toEqual(["secrets.v1.json", "secrets.v1.json.floor"]);
});

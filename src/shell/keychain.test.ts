/*
 * Checks encryption with a key that comes from an exchangeable store: one in a file, some that
 * fail, and a key ring that leaves its question open. The first tests work within this process on
 * key files in one temporary folder. The last one starts the whole shell in a process of its own,
 * since the open question holds a thread there and the point is whether that process can still
 * end.
 */
import { spawn } from "node:child_process";
import { once } from "node:events";
import { mkdtempSync, rmSync, statSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { fileURLToPath } from "node:url";
import { afterAll, expect, onTestFinished, test, vi } from "vitest";
import { createKeychain, fileKeyStore } from "./keychain";

const folder = mkdtempSync(join(tmpdir(), "shell-keys-"));
afterAll(() => rmSync(folder, { recursive: true }));

test("what one process encrypts, another with the same key store reads, and nobody without it", async () => {
  const path = join(folder, "key");
  const secret = "ein Geheimnis – 秘密";
  const bytes = createKeychain(fileKeyStore(path)).encrypt(secret);
  expect(bytes.includes("Geheimnis")).toBe(false);
  // A second keychain that shares nothing but the file stands in for the other process.
  expect(await createKeychain(fileKeyStore(path)).decryptAsync(bytes)).toEqual({
    text: secret,
    shouldReEncrypt: false,
  });
  // The mask leaves only the permission bits of the mode: the owner may read and write, others
  // nothing.
  if (process.platform !== "win32") expect(statSync(path).mode & 0o777).toBe(0o600);

  const stranger = createKeychain(fileKeyStore(join(folder, "other")));
  expect(() => stranger.decrypt(bytes)).toThrow();
  // Flips the lowest bit of the last byte, 0x41 to 0x40 for instance. Even with the right key this
  // must throw rather than give altered text.
  const changed = Buffer.concat([bytes.subarray(0, -1), Buffer.from([(bytes.at(-1) ?? 0) ^ 1])]);
  expect(() => createKeychain(fileKeyStore(path)).decrypt(changed)).toThrow();
});

test("is unavailable when its store fails or holds no key, and then encrypts nothing", () => {
  writeFileSync(join(folder, "broken"), "too short");
  // Has no key yet and can't keep a new one either, since `expect.fail` throws.
  const refusing = { name: "refusing", read: () => null, write: () => expect.fail("locked") };
  for (const store of [fileKeyStore(join(folder, "broken")), refusing]) {
    const keychain = createKeychain(store);
    expect(keychain.isAvailable()).toBe(false);
    expect(() => keychain.encrypt("x")).toThrow();
  }
});

// The columns are how long the refusal takes, its message, and how often three checks may ask. A
// slow refusal means that a person was kept waiting, and a dismissed prompt that one said no;
// neither is asked again. A quick failure of another kind is tried each time, so 3.
test.each([
  ["asks a person once in a run", 5_000, "gave no answer", 1],
  ["also one who says no at once", 5, "Secret Service: unlock prompt was dismissed", 1],
  ["finds a key ring that starts late", 5, "there is none", 3],
])("a key ring that refuses: %s", (_name, answerMs, reason, questions) => {
  // Only the `performance` clock is faked. `read` moves it on, so a refusal seems to take 5
  // seconds without any real wait.
  vi.useFakeTimers({ toFake: ["performance"] });
  const read = vi.fn(() => {
    vi.advanceTimersByTime(answerMs);
    throw new Error(reason);
  });
  const keychain = createKeychain({ name: "locked", read, write: () => {} });
  for (let n = 0; n < 3; n++) expect(keychain.isAvailable()).toBe(false);
  expect(read).toHaveBeenCalledTimes(questions);
  vi.useRealTimers();
});

/** A key ring whose question nobody answers holds a thread of whoever asks, as the real one does. */
const program = `
  import { pbkdf2 } from "node:crypto";
  import { createRequire } from "node:module";
  import { runnerImport } from "vite";
  const require = createRequire(${JSON.stringify(import.meta.url)});
  const path = require.resolve("@napi-rs/keyring");
  const ask = () => console.log("asks");
  class Entry {
    getPassword() { ask(); Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0); }
  }
  class AsyncEntry {
    getPassword() { ask(); return new Promise((give) => pbkdf2("", "", 2 ** 31 - 1, 64, "sha512", give)); }
  }
  require.cache[path] = { id: path, filename: path, loaded: true, exports: { Entry, AsyncEntry } };
  const { module } = await runnerImport(${JSON.stringify(fileURLToPath(new URL("create-shell.ts", import.meta.url)))}, { logLevel: "error" });
  const { app, keychain } = module.createShell({ isPackaged: false, appRoot: ".", version: "1" });
  process.on("SIGTERM", () => app.quit());
  await app.whenReady();
  keychain.isAvailable();
`;

test.skipIf(process.platform === "win32")(
  "the program can be ended while the key ring still asks its user",
  async () => {
    const env = { ...process.env, QOR_USER_DATA: join(folder, "asking"), QOR_HEADLESS: "1", QOR_KEYRING_FILE: "" };
    const child = spawn(process.execPath, ["--input-type=module", "-e", program], {
      env,
      stdio: ["ignore", "pipe", "inherit"],
    });
    // Also runs when the test fails. SIGKILL, because a process whose main thread is blocked would
    // not get to its SIGTERM handler.
    onTestFinished(() => void child.kill("SIGKILL"));
    const ended = once(child, "exit", { signal: AbortSignal.timeout(60_000) });
    // The question must be open before the signal is sent, or the test would only show that an
    // idle program ends.
    expect(String(await once(child.stdout, "data"))).toBe("asks\n");
    // Sends SIGTERM, which the program answers with `app.quit()`. Node runs that handler on the
    // main thread, so it works only if the key ring does not block that one.
    child.kill();
    await ended;
  },
);

import { mkdtempSync, rmSync, statSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, expect, test, vi } from "vitest";
import { createKeychain, fileKeyStore } from "./keychain";

const folder = mkdtempSync(join(tmpdir(), "shell-keys-"));
afterAll(() => rmSync(folder, { recursive: true }));

test("what one process encrypts, another with the same key store reads, and nobody without it", async () => {
  const path = join(folder, "key");
  const secret = "ein Geheimnis – 秘密";
  const bytes = createKeychain(fileKeyStore(path)).encrypt(secret);
  expect(bytes.includes("Geheimnis")).toBe(false);
  expect(await createKeychain(fileKeyStore(path)).decryptAsync(bytes)).toEqual({
    text: secret,
    shouldReEncrypt: false,
  });
  if (process.platform !== "win32") expect(statSync(path).mode & 0o777).toBe(0o600);

  const stranger = createKeychain(fileKeyStore(join(folder, "other")));
  expect(() => stranger.decrypt(bytes)).toThrow();
  const changed = Buffer.concat([bytes.subarray(0, -1), Buffer.from([(bytes.at(-1) ?? 0) ^ 1])]);
  expect(() => createKeychain(fileKeyStore(path)).decrypt(changed)).toThrow();
});

test("is unavailable when its store fails or holds no key, and then encrypts nothing", () => {
  writeFileSync(join(folder, "broken"), "too short");
  const refusing = { name: "refusing", read: () => null, write: () => expect.fail("locked") };
  for (const store of [fileKeyStore(join(folder, "broken")), refusing]) {
    const keychain = createKeychain(store);
    expect(keychain.isAvailable()).toBe(false);
    expect(() => keychain.encrypt("x")).toThrow();
  }
});

test.each([
  ["asks a person once in a run", 5_000, 1],
  ["finds a key ring that starts late", 5, 3],
])("a key ring that refuses: %s", (_name, answerMs, questions) => {
  vi.useFakeTimers({ toFake: ["performance"] });
  const read = vi.fn(() => {
    vi.advanceTimersByTime(answerMs);
    throw new Error("unlock prompt was dismissed");
  });
  const keychain = createKeychain({ name: "locked", read, write: () => {} });
  for (let n = 0; n < 3; n++) expect(keychain.isAvailable()).toBe(false);
  expect(read).toHaveBeenCalledTimes(questions);
  vi.useRealTimers();
});

/*
 * Runs the secret store against a fresh temporary directory per test, with an in-memory key ring
 * in place of the system's. Several stores opened on that one directory play the part of several
 * processes: they share the blob, the lock folder and the floor file, but no memory, so what one
 * learns of another must come through the files. Many tests read the blob directly and follow its
 * generation, which grows with a commit: the first write to an empty directory leaves 2, the next
 * one 3.
 */
import {
  copyFileSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  utimesSync,
  writeFileSync,
} from "node:fs";
import { tmpdir } from "node:os";
import { basename, join } from "node:path";
import { afterEach, beforeEach, describe, expect, test } from "vitest";
import { createSecretStore, type SecretStoreOptions } from "./index";
import { TestKeychain } from "./test-keychain";

let dir: string;
let blobPath: string;
let lockPath: string;
beforeEach(() => {
  dir = mkdtempSync(join(tmpdir(), "secret-store-"));
  blobPath = join(dir, "secrets.v1.json");
  lockPath = join(dir, "secrets.v1.lock");
});
afterEach(() => rmSync(dir, { recursive: true, force: true }));

/**
 * Without options the store gets a new key ring that knows the credential "login", so stores
 * opened this way can unwrap each other's key although they share no object.
 */
const openStore = (options: Partial<SecretStoreOptions> = {}) =>
  createSecretStore({ keychainService: new TestKeychain(), dir, ...options });
const blob = () => JSON.parse(readFileSync(blobPath, "utf8"));

test("what one store writes, another serves at its next read, with one keychain call a process", async () => {
  const writer = openStore();
  expect(writer.probe()).toBe("ready");
  expect(writer.getSecret("token")).toBeNull();
  await writer.setSecret("token", "first value");
  // On an ordinary object, assigning this key would set the prototype instead of adding an entry,
  // and the value would be lost on the way to the file.
  await writer.setSecret("__proto__", "a key like any other");

  const keychain = new TestKeychain();
  const reader = openStore({ keychainService: keychain });
  // A blob exists, but this store has not yet unwrapped its key. The synchronous reads below work
  // because prepare() has done that beforehand.
  expect(reader.probe()).toBe("locked");
  await reader.prepare();
  expect(reader.getSecret("token")).toBe("first value");
  expect(reader.getSecret("__proto__")).toBe("a key like any other");
  await writer.put("token", "second value");
  expect(reader.getSecret("token")).toBe("second value");
  await writer.deleteSecret("token");
  expect(await reader.get("token")).toBeNull();
  // The one call is the unwrapping in prepare(). The later reads notice the writer's changes from
  // the file and decrypt with the key already in memory, without asking the key ring again.
  expect(keychain.calls).toEqual({ encrypt: 0, decrypt: 0, encryptAsync: 0, decryptAsync: 1 });
});

test("no file and no status holds a secret or its name", async () => {
  const store = openStore();
  await store.setSecret("token", "plain-secret-value");
  const written = readdirSync(dir).map((name) => readFileSync(join(dir, name), "utf8"));
  // The status is searched along with the files, because the name of a secret counts as
  // confidential too, not just its value. The quotes around the name keep the pattern from
  // matching the word inside a longer one.
  const told = JSON.stringify([written, store.status()]);
  expect(told).not.toMatch(/plain-secret-value|"token"/);
  expect(store.status()).toEqual({
    state: "ready",
    backend: expect.any(String),
    provider: "gnome_libsecret",
    initialized: true,
    encryptedBlobPresent: true,
  });
});

describe("a blob that somebody else put there is neither served nor overwritten", () => {
  const swaps: Record<string, () => void | Promise<void>> = {
    "an older copy": () => copyFileSync(join(dir, "older"), blobPath),
    "damaged text": () => writeFileSync(blobPath, readFileSync(blobPath, "utf8").slice(0, -9)),
    "an empty file": () => writeFileSync(blobPath, ""),
    "a changed ciphertext of a later generation": () => {
      // Flips the lowest bit of the first ciphertext byte. Generation 9 is above the current 3, so
      // the blob cannot be turned down for its age; the damage itself has to be noticed.
      const { payload, ...rest } = blob();
      const bytes = Buffer.from(payload.ciphertext, "base64");
      bytes.writeUInt8(bytes.readUInt8() ^ 1);
      const ciphertext = bytes.toString("base64");
      writeFileSync(blobPath, JSON.stringify({ ...rest, generation: 9, payload: { ...payload, ciphertext } }));
    },
    "another blob of the same generation, made with the same key": () =>
      writeFileSync(
        blobPath,
        JSON.stringify({ ...JSON.parse(readFileSync(join(dir, "older"), "utf8")), generation: 3 }),
      ),
    "something that cannot be read": () => {
      rmSync(blobPath);
      mkdirSync(blobPath);
    },
  };
  test.each(Object.entries(swaps))("%s", async (_name, swap) => {
    const store = openStore();
    await store.setSecret("token", "cleared since");
    // This copy holds generation 2 with the value "cleared since". It was valid once and its key
    // still unwraps, so serving it would bring back a replaced secret.
    copyFileSync(blobPath, join(dir, "older"));
    await store.setSecret("token", "current");
    expect(blob().generation).toBe(3);

    await swap();
    const contents = () => (existsSync(join(blobPath, ".")) ? "a folder" : readFileSync(blobPath, "utf8"));
    const swapped = contents();
    // A new store has no memory of generation 3. It can learn that the older copy is outdated from
    // nothing but what the directory still holds.
    const restarted = openStore();
    expect(await restarted.prepare()).toBe("locked");
    for (const reader of [store, restarted]) {
      expect(reader.probe()).toBe("locked");
      expect(() => reader.getSecret("token")).toThrow(/locked/);
      await expect(reader.get("token")).rejects.toThrow(/locked/);
      await expect(reader.setSecret("token", "new")).rejects.toThrow(/locked/);
      // Deleting resolves in the locked state, whereas reading and writing fail there. A caller
      // that has to know whether the secret is gone cannot conclude it from the absence of an
      // error.
      await reader.deleteSecret("token");
    }
    expect(contents()).toBe(swapped);
  });
});

test("a key ring that goes away makes the store unreachable; when it is back, the secrets are too", async () => {
  const keychain = new TestKeychain();
  const store = openStore({ keychainService: keychain });
  await store.setSecret("token", "value");
  // A key ring can answer that it is unavailable or throw while being asked. Both must end in the
  // same state, and prepare() reports it as its result instead of rejecting.
  for (const gone of [false, new Error("no key ring")]) {
    keychain.available = gone;
    expect(store.probe()).toBe("unreachable");
    expect(await openStore({ keychainService: keychain }).prepare()).toBe("unreachable");
    expect(() => store.getSecret("token")).toThrow(/unreachable/);
    await expect(store.setSecret("token", "plain?")).rejects.toThrow(/unreachable/);
  }
  keychain.available = true;
  // The same store object recovers, with no need to open a new one.
  expect(await store.get("token")).toBe("value");
});

test("a Linux key ring that protects nothing gets nothing", async () => {
  const keychain = new TestKeychain();
  keychain.backendName = "basic_text";
  // The platform is passed in so that the Linux rule applies on whatever system the tests run.
  const store = openStore({ keychainService: keychain, platform: "linux" });
  await expect(store.put("token", "value")).rejects.toThrow(/unreachable/);
  // The refusal comes before anything stays on disk: neither a blob nor a lock folder is left.
  expect(readdirSync(dir)).toEqual([]);
});

test("another login cannot open the blob; a renewed one wraps the key anew and keeps the values", async () => {
  await openStore().setSecret("token", "value");
  const { wrappedKey } = blob();
  const stranger = openStore({ keychainService: new TestKeychain(["other login"]) });
  await expect(stranger.setSecret("token", "mine")).rejects.toThrow(/locked/);

  // The newest credential does not open the wrapped key but the second one does, so the key ring
  // asks for re-encryption. The store then wraps the same key under "new login", which is the
  // extra commit from generation 2 to 3.
  const keychainService = new TestKeychain(["new login", "login"]);
  expect(await openStore({ keychainService }).get("token")).toBe("value");
  expect(blob()).toMatchObject({ version: 2, generation: 3 });
  expect(blob().wrappedKey).not.toBe(wrappedKey);
  // With the old credential gone, this succeeds only if the new wrapping really reached the file.
  expect(await openStore({ keychainService: new TestKeychain(["new login"]) }).get("token")).toBe("value");
});

test("a write keeps the wrapping that another process renewed while the writer waited for the lock", async () => {
  const renewal = openStore({ keychainService: new TestKeychain(["new login", "login"]) });
  const writer = openStore({
    // Called while the writer waits for the lock. It frees the lock by hand first, since the
    // renewal needs it too, and then lets the other store rewrap the key before the writer tries
    // again.
    sleep: async () => {
      rmSync(lockPath, { recursive: true });
      await renewal.prepare();
    },
  });
  await writer.setSecret("first", "1");
  mkdirSync(lockPath);
  // The writer still remembers the old wrapping from its first write. Putting that back would undo
  // the renewal, and the reader below, which knows just the new credential, could open nothing.
  await writer.setSecret("second", "2");
  const reader = openStore({ keychainService: new TestKeychain(["new login"]) });
  expect([await reader.get("first"), await reader.get("second")]).toEqual(["1", "2"]);
});

test("a blob of the first version is taken over with its values", async () => {
  const keychainService = new TestKeychain();
  // In version 1 the whole map was a single key ring ciphertext. This call is also the one
  // `encrypt` counted at the end; `decrypt` opens the old blob and `encryptAsync` wraps the new
  // key.
  const old = keychainService.encrypt(JSON.stringify({ token: "value" })).toString("base64");
  writeFileSync(blobPath, JSON.stringify({ version: 1, blob: old, generation: 7 }));
  const store = openStore({ keychainService });
  await store.prepare();
  expect(blob()).toMatchObject({ version: 2, generation: 8 });
  expect(store.getSecret("token")).toBe("value");
  expect(keychainService.calls).toEqual({ encrypt: 1, decrypt: 1, encryptAsync: 1, decryptAsync: 0 });
});

test("after the blob is deleted no process goes back below what any of them wrote", async () => {
  const idle = openStore();
  await idle.setSecret("token", "1");
  const busy = openStore();
  // These commits leave `idle` five generations behind what is on disk.
  for (let n = 0; n < 5; n++) await busy.setSecret("token", `${n}`);
  const last = blob().generation;
  rmSync(blobPath);

  expect(idle.probe()).toBe("ready");
  await idle.setSecret("token", "written anew");
  // Counting on from its own memory, `idle` would commit a number that `busy` has already passed,
  // and `busy` would take the new blob for an older copy. The number has to continue from the
  // highest one written, even with the blob gone.
  expect(blob().generation).toBeGreaterThan(last);
  expect(await busy.get("token")).toBe("written anew");
  expect(await openStore().get("token")).toBe("written anew");
});

describe("the lock", () => {
  const minuteAgo = () => new Date(Date.now() - 60_000);
  const owner = (ts: number) => writeFileSync(join(lockPath, "owner.json"), JSON.stringify({ token: "other", ts }));

  // A folder without an owner may belong to a process that has just created it and not yet written
  // its owner.json, so a recent one counts as held.
  test.each<[string, () => void]>([
    ["a folder without an owner", () => {}],
    ["another holder", () => owner(Date.now())],
  ])("held by %s is waited for and left alone", async (_name, hold) => {
    mkdirSync(lockPath);
    hold();
    const held = readdirSync(lockPath);
    await expect(openStore({ lockTimeoutMs: 120 }).setSecret("token", "value")).rejects.toThrow(
      `secret store lock contention: could not acquire ${lockPath}`,
    );
    expect(readdirSync(lockPath)).toEqual(held);
  });

  // The stale limit is one second here. Without an owner, the folder's modification time decides.
  // A timestamp one day ahead gives an age of -86,400,000 ms, which a plain "older than" check
  // would accept as fresh for a whole day.
  test.each<[string, () => void]>([
    ["a folder without an owner", () => utimesSync(lockPath, minuteAgo(), minuteAgo())],
    ["a holder that gave no sign of life", () => owner(minuteAgo().getTime())],
    ["a holder whose clock ran ahead", () => owner(Date.now() + 86_400_000)],
  ])("left behind by %s is taken over", async (_name, leave) => {
    mkdirSync(lockPath);
    leave();
    const store = openStore({ lockStaleMs: 1_000 });
    await store.setSecret("token", "value");
    expect(store.getSecret("token")).toBe("value");
    expect(existsSync(lockPath)).toBe(false);
  });

  test("is held for a whole section, which commits once", async () => {
    const store = openStore();
    await store.setSecret("token", "1");
    const inside = store.runExclusive(async (section) => {
      section.map = { ...section.map, other: "2" };
      section.write();
      // Changed after the commit, so it reaches neither the file nor reload(), which returns what
      // was written.
      section.map["late"] = "never written";
      expect(section.reload()).toEqual({ token: "1", other: "2" });
      expect(() => section.write()).toThrow(/contention/);
      // The lock stays taken until the section ends, not just until it has written, so another
      // store runs into its timeout here.
      await expect(openStore({ lockTimeoutMs: 50 }).prepare()).rejects.toThrow(/contention/);
      throw new Error("the section's own failure");
    });
    await expect(inside).rejects.toThrow("the section's own failure");
    // The failure does not roll back the commit made before it, and it still releases the lock, as
    // the next write shows.
    expect([store.getSecret("other"), store.getSecret("late")]).toEqual(["2", null]);
    await openStore({ lockTimeoutMs: 50 }).setSecret("token", "free again");
  });
});

test("every file is the user's alone before it gets its final name", async () => {
  const restricted: [string, boolean][] = [];
  const restrictPath = (target: string, { directory = false } = {}) => {
    // Thrown inside the store's own call, a failed expectation makes prepare() reject. It demands
    // that the blob and its floor are restricted under their temporary names, so they are never
    // visible under the final ones with wider access.
    expect([basename(blobPath), `${basename(blobPath)}.floor`]).not.toContain(basename(target));
    restricted.push([basename(target).replace(/[0-9a-f]{8}/, "*"), directory]);
    return true;
  };
  await openStore({ restrictPath }).prepare();
  expect(restricted).toEqual([
    ["secrets.v1.lock", true],
    ["owner.json.*.tmp", false],
    ["owner.json", false],
    ["commit.*.tmp", false],
    ["floor.*.tmp", false],
  ]);

  const failing = () => {
    throw new Error("access denied");
  };
  // A failed restriction stops the write and must not leave the lock behind for the next process
  // to wait on.
  await expect(openStore({ restrictPath: failing }).setSecret("token", "value")).rejects.toThrow("access denied");
  expect(existsSync(lockPath)).toBe(false);
});

test("placeholders are filled at the read, once, and stay when the environment lacks them", async () => {
  const store = openStore();
  await store.setSecret("token", `\${A}-\${B}-\${C}`);
  // A becomes the text of another placeholder, which is not filled in turn. B is missing from the
  // environment and stays as it is, while the empty C counts as present and leaves nothing after
  // the last dash.
  expect(await store.get("token", { A: `\${B}`, C: "" })).toBe(`\${B}-\${B}-`);
  expect(store.getSecret("token")).toBe(`\${A}-\${B}-\${C}`);
  expect(store.resolve({ list: [`\${A}`, 1, null] }, { A: "a" })).toEqual({ list: ["a", 1, null] });
});

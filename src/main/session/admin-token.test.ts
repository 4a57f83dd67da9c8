import { mkdtempSync, readFileSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, describe, expect, test, vi } from "vitest";
import { installDesktop, type Shell, type ShellApp } from "../../shell";
import { findSecretLeak } from "../egress/egress-guard";
import { createSecretStore } from "../secrets/secret-store";
import { TestKeychain } from "../secrets/secret-store/test-keychain";
import { clearAuth, getAuth, getDb, initDb, setAuth } from "../store/local-store";
import * as custody from "./admin-token";

/** The custody over its real stores: the encrypted blob and the database's old row. Only the desktop stands in. */
let folder: string;
let dataFolder: string;
let keychain: TestKeychain;

function standIn<Whole>(parts: Partial<Whole>): Whole {
  return Object.assign(Object.create(null), parts);
}

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "admin-token-"));
  dataFolder = folder;
  keychain = new TestKeychain();
  installDesktop(standIn<Shell>({ keychain, app: standIn<ShellApp>({ folder: () => dataFolder }) }));
  initDb();
  custody.configure();
});
afterEach(() => {
  getDb().close();
  rmSync(folder, { recursive: true });
  vi.restoreAllMocks();
});

const openStore = (keychainService = keychain) => createSecretStore({ keychainService, dir: folder });
const legacyRow = () => getAuth(custody.ADMIN_TOKEN_KEY);
const setLegacyRow = (token: string) => setAuth(custody.ADMIN_TOKEN_KEY, token);
/** What a failing disk or a locked database does to a delete. */
const deletesOnly = (effect: "RAISE(IGNORE)" | "RAISE(ABORT, 'disk full')") =>
  getDb().exec(`CREATE TRIGGER keep BEFORE DELETE ON auth BEGIN SELECT ${effect}; END`);
const restart = () => {
  custody.configure();
  return custody.migrateAtBoot();
};

test("nothing may start before the migration has settled, however it settles", async () => {
  expect(custody.assertMigrationSettled).toThrow(/^admin-token boot migration has not run — agent sessions must not/);
  vi.spyOn(console, "error").mockImplementation(() => {});
  dataFolder = join(folder, "missing");
  expect(await custody.migrateAtBoot()).toBe("locked");
  expect(custody.status()).toMatchObject({
    state: "locked",
    migrationReason: expect.stringMatching(/^unexpected.*ENOENT/),
  });
  expect(custody.assertMigrationSettled).not.toThrow();
});

test("an old plain token moves into the encrypted store, is served and can no longer leave the host", async () => {
  setLegacyRow("old-admin-token");
  expect(await custody.migrateAtBoot()).toBe("migrated");
  expect(legacyRow()).toBeNull();
  expect(await openStore().get(custody.ADMIN_TOKEN_KEY)).toBe("old-admin-token");
  expect(await custody.getToken()).toBe("old-admin-token");

  await openStore().setSecret(custody.ADMIN_TOKEN_KEY, "token-of-another-process");
  expect(await custody.getToken()).toBe("token-of-another-process");
  for (const token of ["old-admin-token", "token-of-another-process"]) expect(findSecretLeak(token)).not.toBeNull();
  expect(JSON.stringify(custody.status())).not.toContain("token-of");
  expect(await restart()).toBe("no-legacy");
});

test("a token that is cleared on a full disk is served no more, and the other secrets stay", async () => {
  vi.spyOn(console, "warn").mockImplementation(() => {});
  await custody.migrateAtBoot();
  await custody.setToken("admin-token");
  const store = openStore();
  await store.setSecret("print-shop", "its-key");
  const refuse = () => {
    throw new Error("disk full");
  };
  custody.configure({
    store: { ...store, runExclusive: refuse },
    legacyRead: legacyRow,
    legacyRemove: () => clearAuth(custody.ADMIN_TOKEN_KEY),
    registerSecret: () => {},
  });
  expect((await custody.clearToken()).ok).toBe(false);
  expect(await custody.getToken()).toBeNull();
  await restart();
  expect([await custody.getToken(), await openStore().get(custody.ADMIN_TOKEN_KEY)]).toEqual([null, null]);
  expect(await openStore().get("print-shop")).toBe("its-key");
  await custody.setToken("next-token");
  expect(await custody.getToken()).toBe("next-token");
});

test("a token that is cleared while the key ring is away is served no more once that is back", async () => {
  await custody.migrateAtBoot();
  await custody.setToken("admin-token");
  keychain.available = false;
  await restart();
  expect(await custody.clearToken()).toEqual({ ok: true });
  await restart();
  keychain.available = true;
  expect(await custody.getToken()).toBeNull();
  await restart();
  expect([await custody.getToken(), await openStore().get(custody.ADMIN_TOKEN_KEY)]).toEqual([null, null]);
  await custody.setToken("next-token");
  await restart();
  expect(await custody.getToken()).toBe("next-token");
});

test("a cleared token stays cleared when an old copy of it turns up again", async () => {
  setLegacyRow("old-admin-token");
  await custody.migrateAtBoot();
  expect(await custody.clearToken()).toEqual({ ok: true });
  expect(await custody.getToken()).toBeNull();

  setLegacyRow("old-admin-token");
  expect(await restart()).toBe("no-legacy");
  expect([await custody.getToken(), legacyRow()]).toEqual([null, null]);

  expect(await custody.setToken("new-admin-token")).toEqual({ ok: true });
  await restart();
  expect(await custody.getToken()).toBe("new-admin-token");
});

test("a token that has expired is dropped, and with it the administrator's session", async () => {
  await custody.migrateAtBoot();
  const tokenUntil = (seconds: number) =>
    `e30.${Buffer.from(JSON.stringify({ exp: Date.now() / 1000 + seconds })).toString("base64url")}.x`;
  for (const [seconds, isServed] of [
    [60, true],
    [-1, false],
  ] as const) {
    const token = tokenUntil(seconds);
    await custody.setToken(token);
    expect(await custody.getToken()).toBe(isServed ? token : null);
    expect(await openStore().get(custody.ADMIN_TOKEN_KEY)).toBe(isServed ? token : null);
  }
});

test("without a usable keychain the old row serves on, and no new plain copy is made", async () => {
  keychain.available = false;
  setLegacyRow("old-admin-token");
  expect(await custody.migrateAtBoot()).toBe("skipped-unreachable");
  expect(await custody.getToken()).toBe("old-admin-token");
  expect(await custody.setToken("new-admin-token")).toEqual({ ok: false, error: "secure storage unreachable" });
  expect(legacyRow()).toBe("old-admin-token");
  expect(await custody.clearToken()).toEqual({ ok: true });
  expect(await custody.getToken()).toBeNull();
});

test.each(["RAISE(IGNORE)", "RAISE(ABORT, 'disk full')"] as const)(
  "a clear that leaves the old row behind (%s) is not reported as done",
  async (effect) => {
    keychain.available = false;
    setLegacyRow("old-admin-token");
    await custody.migrateAtBoot();
    deletesOnly(effect);
    expect(await custody.clearToken()).toEqual({ ok: false, error: expect.stringMatching(/^clear failed: ./) });
  },
);

test("a blob that this login cannot open locks the token; the old row is neither read nor touched", async () => {
  await openStore(new TestKeychain(["somebody else"])).setSecret(custody.ADMIN_TOKEN_KEY, "theirs");
  setLegacyRow("old-admin-token");
  expect(await custody.migrateAtBoot()).toBe("locked");
  expect(await custody.getToken()).toBeNull();
  expect(await custody.setToken("new-admin-token")).toEqual({ ok: false, error: "secure storage locked" });
  expect(custody.status()).toEqual({
    state: "locked",
    migration: "locked",
    migrationReason: "secret store blob is undecryptable",
  });
  expect(legacyRow()).toBe("old-admin-token");
});

describe("a migration that cannot finish serves nothing until the next start", () => {
  test("when the old row cannot be deleted", async () => {
    setLegacyRow("old-admin-token");
    deletesOnly("RAISE(IGNORE)");
    expect(await custody.migrateAtBoot()).toBe("locked");
    expect(custody.status()).toMatchObject({ state: "locked", migrationReason: expect.stringContaining("dual copy") });
    expect(await custody.getToken()).toBeNull();

    const blob = () => readFileSync(join(folder, "secrets.v1.json"), "utf8");
    const before = blob();
    expect(await custody.setToken("new-admin-token")).toEqual({ ok: false, error: "secure storage locked" });
    expect(blob()).toBe(before);

    getDb().exec("DROP TRIGGER keep");
    expect(await restart()).toBe("migrated");
    expect(await custody.getToken()).toBe("old-admin-token");
  });

  test("when the disk does not give back what was written", async () => {
    const store = openStore();
    setLegacyRow("old-admin-token");
    custody.configure({
      store: {
        ...store,
        runExclusive: (work) => store.runExclusive((section) => work({ ...section, reload: () => ({}) })),
      },
      legacyRead: legacyRow,
      legacyRemove: () => clearAuth(custody.ADMIN_TOKEN_KEY),
      registerSecret: () => {},
    });
    expect(await custody.migrateAtBoot()).toBe("locked");
    expect(custody.status().migrationReason).toContain("readback mismatch");
    expect(legacyRow()).toBe("old-admin-token");
  });
});

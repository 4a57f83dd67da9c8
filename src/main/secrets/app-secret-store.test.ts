/*
 * Runs the app token functions against a secret store kept in a temporary directory. Before each
 * test the directory and keychain are new and a store built on them is passed to configure,
 * replacing the one the module still holds from the previous test. The tests then go through the
 * exported functions alone, so they check results and not the stored format.
 */
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test } from "vitest";
import * as secrets from "./app-secret-store";
import { createSecretStore } from "./secret-store";
import { TestKeychain } from "./secret-store/test-keychain";

let dir: string;
let keychain: TestKeychain;
/**
 * Swaps in a new store object over the same directory and keychain, so entries written earlier
 * must be found again through those two.
 */
const restart = () => secrets.configure({ store: createSecretStore({ keychainService: keychain, dir }) });

beforeEach(() => {
  dir = mkdtempSync(join(tmpdir(), "app-secrets-"));
  keychain = new TestKeychain();
  restart();
});
afterEach(() => rmSync(dir, { recursive: true }));

test("keeps apart what apps and servers store under ids that look alike", async () => {
  // Joined by a bare slash, the first and third pairs would both give "a/b/c"; encoded, they
  // become "a/b%2Fc" and "a%2Fb/c".
  for (const [app, server] of [
    ["a", "b/c"],
    ["a", "second"],
    ["a/b", "c"],
    ["b", "second"],
  ] as const) {
    // Checked before each write, so a key shared with an earlier pair would show up as true.
    expect(await secrets.hasToken(app, server)).toBe(false);
    expect(await secrets.setToken(app, server, `  token of ${app} at ${server} `)).toEqual({ ok: true });
  }
  restart();
  expect(await secrets.secretsForApp("a")).toEqual({ "b/c": "token of a at b/c", second: "token of a at second" });
  expect(await secrets.clearApp("a")).toEqual({ ok: true, cleared: 2 });
  expect(await secrets.secretsForApp("a")).toEqual({});
  expect([await secrets.hasToken("a/b", "c"), await secrets.hasToken("b", "second")]).toEqual([true, true]);
});

test("a blank token and a clear remove the entry", async () => {
  await secrets.setToken("app", "server", "token");
  // The blank trims to an empty string, which takes the delete path.
  expect(await secrets.setToken("app", "server", "  ")).toEqual({ ok: true });
  expect(await secrets.hasToken("app", "server")).toBe(false);
  await secrets.setToken("app", "server", "token");
  expect(await secrets.clearToken("app", "server")).toEqual({ ok: true });
  expect(await secrets.hasToken("app", "server")).toBe(false);
});

test("refuses ids that name nothing", async () => {
  expect(await secrets.setToken("", "server", "token")).toEqual({ ok: false, error: "invalid app/server id" });
  expect(await secrets.setToken("app", 7, "token")).toEqual({ ok: false, error: "invalid app/server id" });
  expect(await secrets.clearToken("app", "")).toEqual({ ok: false });
  expect(await secrets.clearApp(null)).toEqual({ ok: false, cleared: 0 });
});

test("without a keychain no write claims success, and unreadable tokens are not taken for none", async () => {
  await secrets.setToken("app", "server", "token");
  // Readiness is probed on every call, so this takes effect without a restart.
  keychain.available = false;
  const unavailable = { ok: false, error: "secret store unavailable" };
  expect(await secrets.setToken("app", "server", "new")).toEqual(unavailable);
  expect(await secrets.clearToken("app", "server")).toEqual(unavailable);
  expect(await secrets.clearApp("app")).toEqual({ ok: false, cleared: 0 });
  // False here can also mean unreadable; secretsForApp throws instead.
  expect(await secrets.hasToken("app", "server")).toBe(false);
  await expect(secrets.secretsForApp("app")).rejects.toThrow("secret store unavailable");
  keychain.available = true;
  // The old value shows that the refused write and both clears changed nothing.
  expect(await secrets.secretsForApp("app")).toEqual({ server: "token" });
});

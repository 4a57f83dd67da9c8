/*
 * Checks which environment keys count as credentials, and the two uses of that answer: cleaning a
 * child process's environment and finding keys that a page build would expose.
 */
import { expect, it } from "vitest";
import {
  envKeyMatchesReserved,
  findReservedPageEnvKeys,
  RESERVED_ENV_KEYS,
  sanitizeSpawnEnv,
} from "./reserved-env-keys";

// The name ends at the first "=", then loses its outer spaces and its case.
it.each([
  ...RESERVED_ENV_KEYS,
  "QOR_ADMIN_TOKEN=evil",
  "ADMIN_TOKEN=1=2",
  "qor_admin_token=evil",
  " QOR_ADMIN_TOKEN =x",
  "Qor_Admin_Token",
  "jwt_secret",
  "Tunnel_Token",
])("%j is reserved", (key) => {
  expect(envKeyMatchesReserved(key)).toBe(true);
});

// Names must match whole, and "=ADMIN_TOKEN" has an empty name before its "=".
it.each(["PATH", "HOME", "MY_ADMIN_TOKEN_BACKUP", "ADMIN_TOKENS", "", "=ADMIN_TOKEN", undefined])(
  "%j is not",
  (key) => {
    expect(envKeyMatchesReserved(key)).toBe(false);
  },
);

it("a cleaned environment keeps the rest in its order", () => {
  const env = { Z: "1", "QOR_ADMIN_TOKEN=evil": "x", qor_admin_secret: "x", TUNNEL_TOKEN: "x", A: "2" };
  // Compared as entries, because `toEqual` on objects ignores the order of keys.
  expect(Object.entries(sanitizeSpawnEnv(env))).toEqual([
    ["Z", "1"],
    ["A", "2"],
  ]);
  expect(sanitizeSpawnEnv(null)).toEqual({});
});

it("a page build may not carry a credential into the pages", () => {
  const env = { VITE_ADMIN_TOKEN: "x", VITE_QOR_ADMIN_SECRET: "x", vite_jwt_secret: "x" };
  // `ADMIN_TOKEN` is left out here, as pages can't see a key without the prefix.
  expect(findReservedPageEnvKeys({ ...env, VITE_DEV_PORT: "5173", ADMIN_TOKEN: "x", PATH: "x" })).toEqual(
    Object.keys(env),
  );
  expect(findReservedPageEnvKeys(undefined)).toEqual([]);
});

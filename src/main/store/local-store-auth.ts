/*
 * Reads and writes two key-value tables of the local database: settings as plain text, auth
 * through the keychain encryption on the way in and out. Deletions from auth are followed by a
 * checkpoint, so that old rows don't stay behind in the write-ahead log. The seed functions build
 * on these with one key per user. The database must have been opened first; only reads through
 * storedText answer with an empty string instead of failing.
 */
import { decrypted, encrypted, getDb } from "./local-store-database";
import { forgetOldRows } from "./local-store-encryption";
import { keepAnyway } from "./local-store-room";

export function getSetting(key: string): string | null {
  return (
    getDb().prepare<[string], { value: string | null }>("SELECT value FROM settings WHERE key = ?").get(key)?.value ??
    null
  );
}

export function setSetting(key: string, value: string): void {
  keepAnyway(() => getDb().prepare("INSERT OR REPLACE INTO settings (key, value) VALUES (?, ?)").run(key, value));
}

export function setAuth(key: string, value: string | null): void {
  const stored = encrypted(value);
  keepAnyway(() => getDb().prepare("INSERT OR REPLACE INTO auth (key, value) VALUES (?, ?)").run(key, stored));
}

/**
 * Null can mean no row, a row that setAuth stored with null, or a value this keychain can't
 * decrypt.
 */
export function getAuth(key: string): string | null {
  const row = getDb().prepare<[string], { value: string | null }>("SELECT value FROM auth WHERE key = ?").get(key);
  return decrypted(row?.value ?? null);
}

/** For whoever can do without it: "" where there is none, and where there is no store to read. */
export function storedText(key: string): string {
  try {
    return getAuth(key) ?? "";
  } catch {
    return "";
  }
}

/** Without a key, every row goes. */
export function clearAuth(key?: string): void {
  keepAnyway(() => {
    if (key) getDb().prepare("DELETE FROM auth WHERE key = ?").run(key);
    else getDb().prepare("DELETE FROM auth").run();
  });
  forgetOldRows(getDb());
}

/** The admin token and the tools' credentials belong to the machine and stay. */
export function clearUserAuth(): void {
  keepAnyway(() => getDb().prepare("DELETE FROM auth WHERE key IN ('jwt_token', 'user_data')").run());
  forgetOldRows(getDb());
}

/**
 * A missing or empty user id gives claw_seed:anon, so clearAuth never gets an empty key from here,
 * which would delete every row.
 */
const clawSeedKey = (userId?: string | null) => `claw_seed:${userId || "anon"}`;

export function setClawSeed(userId: string | null | undefined, token?: string | null): void {
  if (token) setAuth(clawSeedKey(userId), token);
  else clearAuth(clawSeedKey(userId));
}

export function getClawSeed(userId: string | null | undefined): string {
  return storedText(clawSeedKey(userId));
}

import type { Database } from "better-sqlite3";
import { messageOf } from "../../shared/message-of";
import type { Keychain } from "../../shell";
import { log } from "../egress/log";

/** The prefix alone tells an encrypted value from a plain one; nothing is ever decrypted to find out. */
const ENCRYPTED = "ENC1:";

export function canEncrypt(keychain: Pick<Keychain, "isAvailable">): boolean {
  try {
    return keychain.isAvailable();
  } catch {
    return false;
  }
}

/** All that is stored through `encryptValue`. */
const SEALED_COLUMNS = [
  ["auth", "value"],
  ["kept_texts", "value"],
  ["picture_contents", "value"],
  ["offline_queue", "content"],
  ["offline_queue", "pictures"],
  ["unheard_reactions", "command"],
] as const;

/** A write must never lose the value, so without a working keychain it is stored as plain text. */
export function encryptValue(
  value: string | null | undefined,
  keychain: Pick<Keychain, "isAvailable" | "encrypt">,
): string | null {
  if (value === null || value === undefined) return null;
  if (!canEncrypt(keychain)) return value;
  try {
    return sealed(value, keychain);
  } catch {
    return value;
  }
}

/** Null also stands for a value of another machine or user, which this keychain cannot read. */
export function decryptValue(value: string | null, keychain: Pick<Keychain, "decrypt">): string | null {
  if (!value?.startsWith(ENCRYPTED)) return value;
  try {
    return keychain.decrypt(Buffer.from(value.slice(ENCRYPTED.length), "base64"));
  } catch {
    return null;
  }
}

/**
 * Changes lie in a log at first. Until that is written into the file, what they took away can still be read there. On a full
 * disk this waits for the next time; the rows themselves are gone.
 */
export function forgetOldRows(db: Database): void {
  try {
    db.pragma("wal_checkpoint(TRUNCATE)");
  } catch (error) {
    log.warn("[qor-desktop] The database's log was not emptied:", messageOf(error));
  }
}

/**
 * Encrypts what was stored while the keychain was away. It runs at every start, since a value can have been saved in
 * plain text at any time; the marker only records that a start with encryption has been seen.
 */
export function migrateAuthEncryption(db: Database, keychain: Pick<Keychain, "isAvailable" | "encrypt">): void {
  if (!canEncrypt(keychain)) return;
  try {
    db.function("sealed", { directOnly: true }, (value) => sealed(String(value), keychain));
    const hadPlainRows = db.transaction(() => {
      const changes = SEALED_COLUMNS.map(([table, column]) =>
        db
          .prepare(`UPDATE ${table} SET ${column} = sealed(${column}) WHERE substr(${column}, 1, 5) <> ?`)
          .run(ENCRYPTED),
      );
      db.prepare("INSERT OR REPLACE INTO settings (key, value) VALUES ('auth_enc_version', '1')").run();
      return changes.some((change) => change.changes > 0);
    })();
    if (hadPlainRows) forgetOldRows(db);
  } catch (error) {
    log.warn("[qor-desktop] auth encryption migration skipped:", messageOf(error));
  }
}

function sealed(value: string, keychain: Pick<Keychain, "encrypt">): string {
  return ENCRYPTED + keychain.encrypt(String(value)).toString("base64");
}

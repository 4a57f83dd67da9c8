import type { KeptText } from "../../shared/bridge";
import { getDb, storeKeychain } from "./local-store-database";
import { decryptValue, encryptValue } from "./local-store-encryption";
import { storedUserId } from "./local-store-user";

/** What the pages keep for the signed-in user: drafts, pins, searches. Nobody else's can be read or changed. */
export function getKeptTexts(): KeptText[] {
  return getDb()
    .prepare<[string | null], { name: string; value: string }>("SELECT name, value FROM kept_texts WHERE user_id = ?")
    .all(storedUserId())
    .map(({ name, value }) => ({ name, value: decryptValue(value, storeKeychain()) }));
}

/** Null forgets it. False when it is not the signed-in user's: a page may be late, and somebody else there by now. */
export function keepText(user: string, name: string, value: string | null): boolean {
  if (user !== storedUserId()) return false;
  if (value === null) getDb().prepare("DELETE FROM kept_texts WHERE user_id = ? AND name = ?").run(user, name);
  else
    getDb()
      .prepare("INSERT OR REPLACE INTO kept_texts (user_id, name, value) VALUES (?, ?, ?)")
      .run(user, name, encryptValue(value, storeKeychain()));
  return true;
}

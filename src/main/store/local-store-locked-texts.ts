import type { Database } from "better-sqlite3";
import { joinTexts } from "./join-texts";
import type { LocalStorePlace } from "./local-store-database";
import { decryptValue, encryptValue } from "./local-store-encryption";

/** Their key ring is away. They step aside, so that nothing that is written meanwhile takes their place. */
export function setAside(db: Database, user: string | null, texts: readonly { name: string }[]): void {
  const these = "FROM kept_texts WHERE user_id = ? AND name = ?";
  db.transaction(() => {
    for (const { name } of texts) {
      db.prepare(`INSERT INTO locked_texts SELECT user_id, name, value ${these}`).run(user, name);
      db.prepare(`DELETE ${these}`).run(user, name);
    }
  })();
}

/** Those that can be read again. It happens before a page opens, which would write over what it has not read. */
export function bringBack(db: Database, keychain: LocalStorePlace["keychain"]): void {
  const locked = db
    .prepare<[], { id: number; user_id: string; name: string; value: string }>(
      "SELECT rowid AS id, * FROM locked_texts ORDER BY id DESC",
    )
    .all();
  const writtenSince = db
    .prepare<[string, string], string>("SELECT value FROM kept_texts WHERE user_id = ? AND name = ?")
    .pluck();
  db.transaction(() => {
    for (const { id, user_id, name, value } of locked) {
      const since = writtenSince.get(user_id, name);
      const [first, later] = [decryptValue(value, keychain), decryptValue(since ?? null, keychain)];
      // Two key rings have taken turns: the other one's text steps aside first.
      if (first === null || (since !== undefined && later === null)) continue;
      const both = later === null ? first : joinTexts(name, first, later);
      db.prepare("INSERT OR REPLACE INTO kept_texts (user_id, name, value) VALUES (?, ?, ?)").run(
        ...[user_id, name, encryptValue(both, keychain)],
      );
      db.prepare("DELETE FROM locked_texts WHERE rowid = ?").run(id);
    }
  })();
}

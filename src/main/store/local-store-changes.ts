import type { ChannelCommand } from "../../shared/bridge";
import { decrypted, encrypted, getDb } from "./local-store-database";
import { keepAnyway } from "./local-store-room";
import { storedUserId } from "./local-store-user";

const MOST_IN_CHANNEL = 100;

/** Keeps a reaction, a deletion, a form or a stop until the engine has acknowledged it, for the user who made it. */
export function keepChange(id: string, slug: string, command: ChannelCommand): void {
  const user = storedUserId();
  keepAnyway(
    getDb().transaction(() => {
      getDb()
        .prepare("INSERT OR IGNORE INTO unheard_reactions (id, user_id, channel_slug, command) VALUES (?, ?, ?, ?)")
        .run(id, user, slug, encrypted(JSON.stringify(command)));
      getDb()
        .prepare(
          `DELETE FROM unheard_reactions WHERE id IN (
             SELECT id FROM unheard_reactions WHERE user_id IS ? AND channel_slug = ?
             ORDER BY rowid DESC LIMIT -1 OFFSET ${MOST_IN_CHANNEL})`,
        )
        .run(user, slug);
    }),
  );
}

/** In the order in which they were made. */
export const unheardChanges = (slug: string): ChannelCommand[] =>
  getDb()
    .prepare<[string | null, string], string>(
      "SELECT command FROM unheard_reactions WHERE user_id IS ? AND channel_slug = ? ORDER BY rowid",
    )
    .pluck()
    .all(storedUserId(), slug)
    .flatMap((stored) => JSON.parse(decrypted(stored) ?? "[]"));

export const forgetChange = (id: string): void =>
  void keepAnyway(() => getDb().prepare("DELETE FROM unheard_reactions WHERE id = ?").run(id));

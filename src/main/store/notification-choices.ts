import type { Database } from "better-sqlite3";
import { getSetting, setSetting } from "./local-store-auth";
import { getDb } from "./local-store-database";
import { keepAnyway } from "./local-store-room";
import { storedUserId } from "./local-store-user";

const OWNER = "notification_choices_of";
/** "0" when all notifications are off. */
export const ENABLED = "notifications_enabled";
const COLUMNS = {
  notification_prefs: ["channel_slug", "channel_name", "muted", "mention_only", "updated_at"],
  demoted_agents: ["agent_slug", "demoted", "updated_at"],
  dnd_schedule: ["id", "enabled", "start_time", "end_time", "days"],
} as const;

const asideOf = (user: string, table: string) => `${table}:${user}`;

function exchange(db: Database, before: string, user: string): void {
  for (const [table, columns] of Object.entries(COLUMNS)) {
    setSetting(asideOf(before, table), JSON.stringify(db.prepare(`SELECT * FROM ${table}`).all()));
    db.prepare(`DELETE FROM ${table}`).run();
    const values = columns.map((column) => `value ->> '${column}'`);
    db.prepare(`INSERT INTO ${table} (${columns}) SELECT ${values} FROM json_each(?)`).run(
      getSetting(asideOf(user, table)) ?? "[]",
    );
  }
  db.prepare("INSERT OR IGNORE INTO dnd_schedule (id) VALUES (1)").run();
  setSetting(asideOf(before, ENABLED), getSetting(ENABLED) ?? "1");
  setSetting(ENABLED, getSetting(asideOf(user, ENABLED)) ?? "1");
}

/**
 * The database, with what the signed-in user wants to be notified of in its tables. These know no users: what others of this
 * computer have chosen waits aside until they are back. Choices from before they had an owner go to the first who comes.
 */
export function choicesOfUser(): Database {
  const db = getDb();
  const user = storedUserId();
  const before = getSetting(OWNER);
  if (!user || user === before) return db;
  const change = db.transaction(() => {
    if (before) exchange(db, before, user);
    setSetting(OWNER, user);
  });
  keepAnyway(change);
  return db;
}

import { join } from "node:path";
import Database from "better-sqlite3";
import { diskTrouble } from "../../shared/disk-trouble";
import { DRAFT_PICTURE_PREFIX } from "../../shared/draft-names";
import { desktop, type Keychain } from "../../shell";
import { bestEffort } from "../best-effort";
import { decryptValue, encryptValue, migrateAuthEncryption } from "./local-store-encryption";
import { bringBack } from "./local-store-locked-texts";
import { moveIntoMemory } from "./local-store-room";

export interface LocalStorePlace {
  folder: string;
  keychain: Pick<Keychain, "isAvailable" | "encrypt" | "decrypt">;
}

let open: { db: Database.Database; keychain: LocalStorePlace["keychain"] } | null = null;

const SCHEMA = `
  CREATE TABLE IF NOT EXISTS auth (key TEXT PRIMARY KEY, value TEXT);
  CREATE TABLE IF NOT EXISTS notification_prefs (
    channel_slug TEXT PRIMARY KEY,
    channel_name TEXT,
    muted INTEGER DEFAULT 0,
    mention_only INTEGER DEFAULT 0,
    updated_at INTEGER DEFAULT (unixepoch())
  );
  CREATE TABLE IF NOT EXISTS demoted_agents (
    agent_slug TEXT PRIMARY KEY,
    demoted INTEGER DEFAULT 1,
    updated_at INTEGER DEFAULT (unixepoch())
  );
  CREATE TABLE IF NOT EXISTS dnd_schedule (
    id INTEGER PRIMARY KEY CHECK (id = 1),
    enabled INTEGER DEFAULT 0,
    start_time TEXT DEFAULT '22:00',
    end_time TEXT DEFAULT '08:00',
    days TEXT DEFAULT 'mon,tue,wed,thu,fri,sat,sun'
  );
  CREATE TABLE IF NOT EXISTS offline_queue (
    id TEXT PRIMARY KEY,
    channel_slug TEXT NOT NULL,
    content TEXT NOT NULL,
    parent_id TEXT,
    created_at INTEGER DEFAULT (unixepoch()),
    user_id TEXT,
    also_send INTEGER DEFAULT 0,
    pictures TEXT,
    refused INTEGER DEFAULT 0,
    channel_id TEXT,
    unanswered INTEGER DEFAULT 0,
    refusal TEXT
  );
  CREATE TABLE IF NOT EXISTS kept_texts (
    user_id TEXT NOT NULL,
    name TEXT NOT NULL,
    value TEXT NOT NULL,
    PRIMARY KEY (user_id, name)
  );
  CREATE TABLE IF NOT EXISTS picture_contents (picture INTEGER PRIMARY KEY, value TEXT NOT NULL);
  CREATE TABLE IF NOT EXISTS picture_places (
    picture INTEGER PRIMARY KEY,
    user_id TEXT NOT NULL,
    draft TEXT,
    message TEXT
  );
  CREATE TABLE IF NOT EXISTS locked_texts (user_id TEXT NOT NULL, name TEXT NOT NULL, value TEXT NOT NULL);
  CREATE TABLE IF NOT EXISTS unheard_reactions (
    id TEXT PRIMARY KEY,
    user_id TEXT,
    channel_slug TEXT NOT NULL,
    command TEXT NOT NULL
  );
  CREATE TABLE IF NOT EXISTS settings (key TEXT PRIMARY KEY, value TEXT);
  INSERT OR IGNORE INTO dnd_schedule (id) VALUES (1);
`;

export const DATABASE_FILE = "qor-desktop.db";

export const usualPlace = (): LocalStorePlace => ({
  folder: desktop().app.folder("userData"),
  keychain: desktop().keychain,
});

/** Opens the host's one database. Without a place given, it lies in the user's data folder. */
export function initDb({ folder, keychain } = usualPlace(), isAlone = false): Database.Database {
  const db = new Database(join(folder, DATABASE_FILE));
  try {
    // SQLite then needs no further file, for which the disk may have no room. It waits for whoever has the database open.
    if (isAlone) db.pragma("locking_mode = EXCLUSIVE");
    const state = db.pragma("quick_check(1)", { simple: true });
    if (state !== "ok") throw new Database.SqliteError(String(state), "SQLITE_CORRUPT");
    try {
      db.pragma("journal_mode = WAL");
    } catch (error) {
      // A new file can't even be begun: all is in memory, until there is room.
      if (!isAlone || diskTrouble(error) !== "full") throw error;
    }
    db.pragma("foreign_keys = ON");
    // A credential that was deleted or encrypted anew would otherwise stay readable in the file's free space.
    db.pragma("secure_delete = ON");
    const prepare = (schema: string) => {
      db.exec(schema);
      addQueueColumns(db);
      separatePictures(db);
    };
    try {
      prepare(SCHEMA);
    } catch (error) {
      if (diskTrouble(error) !== "full") throw error;
      moveIntoMemory(db);
      prepare(SCHEMA.replaceAll("CREATE TABLE", "CREATE TEMP TABLE"));
    }
    migrateAuthEncryption(db, keychain);
    // On a full disk they wait for the next start.
    bestEffort(() => bringBack(db, keychain));
  } catch (error) {
    db.close();
    if (!isAlone && diskTrouble(error) === "full") return initDb({ folder, keychain }, true);
    throw error;
  }
  open = { db, keychain };
  return db;
}

export function getDb(): Database.Database {
  return opened().db;
}

/** A value as it is stored. */
export const encrypted = (value: string | null) => encryptValue(value, opened().keychain);
/** A stored value as it was given; null for one that cannot be read here. */
export const decrypted = (stored: string | null) => decryptValue(stored, opened().keychain);

function opened() {
  if (!open) throw new Error("Database not initialized");
  return open;
}

/** Once they lay among the texts. Apart from their places, they go from a draft to a message without being written anew. */
export function separatePictures(db: Database.Database): void {
  const next = db.prepare<[], { id: number; user_id: string; name: string }>(
    `SELECT rowid AS id, user_id, name FROM kept_texts WHERE name GLOB '${DRAFT_PICTURE_PREFIX}*' LIMIT 1`,
  );
  const put = db.prepare("INSERT INTO picture_contents SELECT random() >> 11, value FROM kept_texts WHERE rowid = ?");
  const place = db.prepare("INSERT INTO picture_places (picture, user_id, draft) VALUES (?, ?, ?)");
  const forget = db.prepare("DELETE FROM kept_texts WHERE rowid = ?");
  const move = db.transaction(({ id, user_id, name }) => {
    place.run(put.run(id).lastInsertRowid, user_id, name);
    forget.run(id);
  });
  for (let one = next.get(); one; one = next.get()) move(one);
}

/** Files from before queued messages belonged to a user and a channel, or could have pictures, lack these columns. */
function addQueueColumns(db: Database.Database): void {
  const columns = db.prepare<[], string>("SELECT name FROM pragma_table_info('offline_queue')").pluck().all();
  const later = ["user_id TEXT", "also_send INTEGER DEFAULT 0", "pictures TEXT", "refused INTEGER DEFAULT 0"];
  for (const column of [...later, "channel_id TEXT", "unanswered INTEGER DEFAULT 0", "refusal TEXT"])
    if (!columns.includes(column.slice(0, column.indexOf(" "))))
      db.exec(`ALTER TABLE offline_queue ADD COLUMN ${column}`);
}

import { existsSync, renameSync } from "node:fs";
import { join } from "node:path";
import Database from "better-sqlite3";
import { diskTrouble } from "../../shared/disk-trouble";
import { bestEffort } from "../best-effort";
import {
  DATABASE_FILE,
  getDb,
  initDb,
  type LocalStorePlace,
  separatePictures,
  usualPlace,
} from "./local-store-database";
import { isOnlyInMemory, keepAnyway, whenWritten } from "./local-store-room";

/** SQLite keeps the latest changes beside the file, in two others. */
const COMPANIONS = ["", "-wal", "-shm"];

/**
 * Opens the database. A damaged one is put aside, and all that can still be read of it goes into a new one. Gives the path
 * of the damaged file, or null.
 */
export function openLocalStore(place: LocalStorePlace = usualPlace()): string | null {
  const file = join(place.folder, DATABASE_FILE);
  // It has this name until the disk has taken what could be read of it: a full one may do so only after another start.
  const unsaved = `${file}.unsaved`;
  try {
    initDb(place);
    if (!existsSync(unsaved)) return null;
  } catch (error) {
    if (!isDamage(error)) throw error;
    move(file, unsaved);
    initDb(place);
  }
  const db = getDb();
  keepAnyway(() => db.transaction(() => rescue(unsaved, db))());
  // On a full disk they wait for the next start.
  bestEffort(() => separatePictures(db));
  const damaged = `${file}.damaged-${Date.now()}`;
  whenWritten(() => move(unsaved, damaged));
  return isOnlyInMemory() ? unsaved : damaged;
}

const isDamage = (error: unknown) =>
  error instanceof Database.SqliteError && /^SQLITE_(CORRUPT|NOTADB)/.test(error.code);

function move(file: string, to: string): void {
  for (const end of COMPANIONS) if (existsSync(file + end)) renameSync(file + end, to + end);
}

function rescue(damaged: string, db: Database.Database): void {
  const names = (of: string) => db.prepare<[], string>(of).pluck().all();
  // Also those that are only in memory.
  const tables = "SELECT DISTINCT name FROM pragma_table_list WHERE type = 'table' AND name NOT LIKE 'sqlite_%'";
  for (const table of names(tables)) {
    const columns = names(`SELECT name FROM pragma_table_info('${table}')`);
    const insert = db.prepare(
      `INSERT OR REPLACE INTO ${table} (${columns}) VALUES (${columns.map((column) => `@${column}`)})`,
    );
    const empty = Object.fromEntries(columns.map((column) => [column, null]));
    for (const row of readableRows(damaged, table))
      try {
        insert.run({ ...empty, ...row });
      } catch (error) {
        // What the disk doesn't take goes into memory.
        if (diskTrouble(error)) throw error;
      }
  }
}

/** The rows up to the first that cannot be read. */
function* readableRows(file: string, table: string): Generator<object> {
  let source: Database.Database | null = null;
  try {
    source = new Database(file);
    // It then needs no further file, for which the disk may have no room.
    source.pragma("locking_mode = EXCLUSIVE");
    yield* source.prepare<[], object>(`SELECT * FROM ${table}`).iterate();
  } catch {
    // What is left of the table stays in the damaged file.
  } finally {
    source?.close();
  }
}

import type { Database } from "better-sqlite3";
import { diskTrouble } from "../../shared/disk-trouble";
import { messageOf } from "../../shared/message-of";
import { endsAtQuit } from "../boot/lifetimes";
import { log } from "../egress/log";
import { getDb } from "./local-store-database";

/** What the user has written and done, and what the engine has not heard of it. */
const TABLES = ["kept_texts", "offline_queue", "unheard_reactions"] as const;
const TRY_AGAIN_MS = 5000;

let waiting: { db: Database; timer: NodeJS.Timeout } | null = null;

/** The disk takes nothing: what the user writes is lost if the program ends before that has changed. */
export const isOnlyInMemory = (): boolean => waiting?.db === getDb();

/** Does a change of these tables. When the disk takes nothing, it is done in memory, and written as soon as that has changed. */
export function keepAnyway<T>(change: () => T): T {
  try {
    return change();
  } catch (error) {
    if (!diskTrouble(error) || isOnlyInMemory()) throw error;
    moveIntoMemory(getDb());
    log.warn("[qor-desktop] What is written is only in memory for now:", messageOf(error));
    return change();
  }
}

/** SQLite looks for a name among the temporary tables first, so every statement finds these in the place of those on disk. */
function moveIntoMemory(db: Database): void {
  db.pragma("temp_store = MEMORY");
  db.transaction(() => {
    for (const table of TABLES) {
      const made = db
        .prepare<[string], string>("SELECT sql FROM main.sqlite_schema WHERE type = 'table' AND name = ?")
        .pluck()
        .get(table);
      db.exec(String(made).replace(/^CREATE TABLE/, "CREATE TEMP TABLE"));
      db.exec(`INSERT INTO temp.${table} SELECT * FROM main.${table} ORDER BY rowid`);
    }
  })();
  if (waiting) clearInterval(waiting.timer);
  waiting = { db, timer: setInterval(writeKept, TRY_AGAIN_MS).unref() };
  endsAtQuit("memory", "what the disk did not take", writeKept);
}

/** Brings to the disk what it did not take, if it does now. */
export function writeKept(): void {
  if (!waiting) return;
  const { db, timer } = waiting;
  try {
    if (db.open)
      db.transaction(() => {
        for (const table of TABLES) {
          db.exec(`DELETE FROM main.${table}`);
          db.exec(`INSERT INTO main.${table} SELECT * FROM temp.${table} ORDER BY rowid`);
          db.exec(`DROP TABLE temp.${table}`);
        }
      })();
  } catch (error) {
    if (!diskTrouble(error)) log.warn("[qor-desktop] What is in memory was not written:", messageOf(error));
    return;
  }
  clearInterval(timer);
  waiting = null;
}

import type { Database } from "better-sqlite3";
import { diskTrouble } from "../../shared/disk-trouble";
import { messageOf } from "../../shared/message-of";
import { endsAtQuit } from "../boot/lifetimes";
import { log } from "../egress/log";
import { getDb } from "./local-store-database";
import { forgetOldRows } from "./local-store-encryption";

const TRY_AGAIN_MS = 5000;

interface Waiting {
  db: Database;
  timer: NodeJS.Timeout;
  afterwards: (() => void)[];
}

let waiting: Waiting | null = null;

/** The disk takes nothing: what the user writes is lost if the program ends before that has changed. */
export const isOnlyInMemory = (): boolean => waiting?.db === getDb();

/** At once, unless something is only in memory yet. */
export function whenWritten(action: () => void): void {
  if (waiting && isOnlyInMemory()) waiting.afterwards.push(action);
  else action();
}

/** When the disk doesn't take a change, it is done in memory, and written as soon as there is room. */
export function keepAnyway<T>(change: () => T): T {
  // Whoever began the transaction does all of it again.
  if (getDb().inTransaction) return change();
  try {
    return change();
  } catch (error) {
    if (!diskTrouble(error) || isOnlyInMemory()) throw error;
    moveIntoMemory(getDb());
    log.warn("[qor-desktop] What is written is only in memory for now:", messageOf(error));
    return change();
  }
}

const tablesOf = (db: Database, place: "main" | "temp") =>
  db
    .prepare<[], { name: string; sql: string }>(`SELECT name, sql FROM ${place}.sqlite_schema WHERE type = 'table'`)
    .all();

/** SQLite looks for a name among the temporary tables first, so every statement finds these in the place of those on disk. */
export function moveIntoMemory(db: Database): void {
  db.pragma("temp_store = MEMORY");
  db.transaction(() => {
    for (const { name, sql } of tablesOf(db, "main")) {
      db.exec(sql.replace(/^CREATE TABLE/, "CREATE TEMP TABLE"));
      db.exec(`INSERT INTO temp.${name} SELECT * FROM main.${name} ORDER BY rowid`);
    }
  })();
  if (waiting) clearInterval(waiting.timer);
  waiting = { db, timer: setInterval(writeKept, TRY_AGAIN_MS).unref(), afterwards: [] };
  endsAtQuit("memory", "what the disk did not take", writeKept);
}

/** Brings to the disk what it did not take, if it does now. */
export function writeKept(): void {
  if (!waiting) return;
  const { db, timer, afterwards } = waiting;
  const isGone = !db.open;
  try {
    if (!isGone)
      db.transaction(() => {
        // Made anew: at the first start of a new version, the disk may have refused its tables and columns, too.
        for (const { name, sql } of tablesOf(db, "temp")) {
          db.exec(`DROP TABLE IF EXISTS main.${name}`);
          db.exec(sql.replace(/^CREATE TABLE /, "CREATE TABLE main."));
          db.exec(`INSERT INTO main.${name} SELECT * FROM temp.${name} ORDER BY rowid`);
          db.exec(`DROP TABLE temp.${name}`);
        }
      })();
  } catch (error) {
    if (!diskTrouble(error)) log.warn("[qor-desktop] What is in memory was not written:", messageOf(error));
    return;
  }
  clearInterval(timer);
  waiting = null;
  if (isGone) return;
  forgetOldRows(db);
  for (const action of afterwards) action();
}

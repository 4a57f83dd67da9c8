import { closeSync, existsSync, openSync, statSync } from "node:fs";
import { uptime } from "node:os";
import { setTimeout as sleep } from "node:timers/promises";
import Database from "better-sqlite3";
import { diskTrouble } from "../../src/shared/disk-trouble";
import { migrations } from "./schema";

type Value = string | number | bigint | Buffer | null;
type Values = Value[] | [Record<string, Value>];

/** More than the engine has texts of; only those with a list of values in them are ever new. */
const mostPrepared = 1000;
const quicklyRead = 64 * 1024 * 1024;
const tryAgainMs = 1000;

/** Only reads, so that the side file stays and the next start finds the damage as well. */
function checkFile(file: string): void {
  const reader = new Database(file, { readonly: true, timeout: 500 });
  try {
    if (reader.pragma("quick_check(1)", { simple: true }) !== "ok") throw new DamagedDatabase();
  } finally {
    reader.close();
  }
}

/** The engine's one SQLite file. Whoever changes something does it inside `write`. */
export class Store {
  private readonly db: Database.Database;
  private readonly lock: Database.Database;
  private readonly prepared = new Map<string, Database.Statement<unknown[], never>>();
  private afterCommit: (() => void)[] = [];

  constructor(file: string) {
    // For its owner alone, whatever folder it lies in. SQLite gives its side files the same rights. Only a new one:
    // closing a file gives up the locks that this process has on it.
    for (const path of [file, `${file}-lock`]) if (!existsSync(path)) closeSync(openSync(path, "a", 0o600));
    // Reading a large database through takes seconds, so only when the machine stopped under it. A clean end removes this
    // side file, and the end of this program alone, however sudden, damages nothing.
    const changes = statSync(`${file}-wal`, { throwIfNoEntry: false });
    const mayBeDamaged =
      (changes && changes.mtimeMs < Date.now() - uptime() * 1000) || statSync(file).size < quicklyRead;
    if (mayBeDamaged) checkFile(file);
    this.db = new Database(file, { timeout: 500 });
    this.lock = new Database(`${file}-lock`, { timeout: 500 });
    try {
      // One engine only: two on one file would give out the same stream numbers. Others may read. Nothing is ever written
      // there, so that a full disk does not matter.
      this.lock.pragma("journal_mode = MEMORY");
      this.lock.exec("BEGIN EXCLUSIVE");
      this.db.pragma("journal_mode = WAL");
      this.db.pragma("synchronous = NORMAL");
      this.db.pragma("foreign_keys = ON");
      // SQLite's own knows English letters only.
      this.db.function("lower", { deterministic: true }, (text: string | null) => text?.toLowerCase() ?? null);
      this.migrate();
    } catch (error) {
      this.close();
      throw error;
    }
  }

  private migrate(): void {
    const version = Number(this.db.pragma("user_version", { simple: true }));
    if (version > Math.max(...Object.keys(migrations).map(Number))) throw new NewerDatabase();
    for (const [next, migration] of Object.entries(migrations)) {
      if (Number(next) <= version) continue;
      this.write(() => {
        if (typeof migration === "string") this.db.exec(migration);
        else migration(this.db);
        this.db.pragma(`user_version = ${next}`);
      });
    }
  }

  /** Reading a statement's text takes longer than what most of them do. */
  private prepare(sql: string): Database.Statement<unknown[], never> {
    const known = this.prepared.get(sql);
    if (known) return known;
    if (this.prepared.size >= mostPrepared) this.prepared.clear();
    const statement = this.db.prepare<unknown[], never>(sql);
    this.prepared.set(sql, statement);
    return statement;
  }

  all<Row>(sql: string, ...values: Values): Row[] {
    return this.prepare(sql).all(...values);
  }

  get<Row>(sql: string, ...values: Values): Row | undefined {
    return this.prepare(sql).get(...values);
  }

  /** Answers how many rows it changed. */
  run(sql: string, ...values: Values): number {
    return this.prepare(sql).run(...values).changes;
  }

  /** The same statement for many rows, prepared once. */
  runMany(sql: string, rows: Iterable<Value[]>): void {
    const statement = this.db.prepare(sql);
    for (const row of rows) statement.run(...row);
  }

  /**
   * All of the work or nothing of it. Frames and answers that tell of a change are handed to `after`, so nobody hears
   * of something that was never stored.
   */
  write<T>(work: () => T): T {
    if (this.db.inTransaction) return work();
    let result: T;
    try {
      result = this.db.transaction(work).immediate();
    } catch (error) {
      this.afterCommit = [];
      throw error;
    }
    const tasks = this.afterCommit;
    this.afterCommit = [];
    for (const task of tasks) {
      // The change is stored: a failure may not keep the others from hearing of it, nor make it look undone.
      try {
        task();
      } catch (error) {
        console.error("What follows from a stored change failed:", error);
      }
    }
    return result;
  }

  /**
   * As `write`, for what has happened already and must not be lost, such as the end of an agent's work: on a full disk it
   * waits until there is room.
   */
  async writeInTime<T>(work: () => T, signal: AbortSignal): Promise<T> {
    for (;;) {
      try {
        return this.write(work);
      } catch (error) {
        if (diskTrouble(error) !== "full") throw error;
      }
      await sleep(tryAgainMs, undefined, { signal });
    }
  }

  /** Runs the task once the change under way is stored; at once when there is none. */
  after(task: () => void): void {
    if (this.db.inTransaction) this.afterCommit.push(task);
    else task();
  }

  /** Begins work once the change under way is stored, and gives what comes of it. */
  begin<T>(work: () => Promise<T>): Promise<T> {
    return new Promise((resolve) => this.after(() => resolve(work())));
  }

  /** Writes down what follows from the change under way together with it. When that fails, only what follows is lost. */
  along(work: () => void): void {
    this.write(() => {
      const known = this.afterCommit.length;
      try {
        this.db.transaction(work)();
      } catch (error) {
        // A full disk takes back all of the change, and what came after it would stand alone.
        if (!this.db.inTransaction) throw error;
        this.afterCommit.length = known;
        console.error("What follows from a change failed:", error);
      }
    });
  }

  close(): void {
    this.db.close();
    this.lock.close();
  }
}

export class DamagedDatabase extends Error {}
export class NewerDatabase extends Error {}

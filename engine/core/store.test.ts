/*
 * Brings SQLite files into the states that a full disk, a second engine, a crash or an earlier
 * build leaves, and checks what `Store` makes of them. What a start does hangs on the size of the
 * database, on the time of its side file and on `user_version`, so the tests set these up past the
 * store, with file calls or a plain connection. One test watches remembered requests on a fresh
 * store instead.
 */
import { copyFileSync, readFileSync, utimesSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import Database from "better-sqlite3";
import { expect, test, vi } from "vitest";
import { startEngine } from "../index";
import { temporaryFolder } from "../test-client";
import { recordsOf } from "./records";
import { RequestKeys } from "./request-keys";
import { migrations } from "./schema";
import { DamagedDatabase, Store } from "./store";

const openStore = () => new Store(join(temporaryFolder(), "engine.db"));

test("a disk that is full before all is written keeps nothing of a change, not even that it was made", () => {
  vi.spyOn(console, "error").mockImplementation(() => {});
  const store = openStore();
  const put = (id: string, data: string) =>
    store.run("INSERT INTO records (kind, id, scope, position, data) VALUES ('a', ?, '', '', ?)", id, data);
  const { page_count = 0 } = store.get<{ page_count: number }>("PRAGMA page_count") ?? {};
  // Five more pages hold the short rows, but not 100,000 letters, which need some 25 pages of
  // SQLite's usual 4096 bytes.
  store.get(`PRAGMA max_page_count = ${page_count + 5}`);
  const send = () =>
    store.write(() => {
      put("message", "");
      // `along` normally swallows a failure, but here SQLite has rolled back the whole
      // transaction, not just this part. Were the error not thrown on, "answer" would be put in
      // outside any transaction and stay without "message".
      store.along(() => void put("owed", "a".repeat(100_000)));
      put("answer", "");
    });
  expect(send).toThrow("disk is full");
  expect(store.all("SELECT id FROM records")).toEqual([]);
  store.close();
});

test("two engines never work on one file, nor does one of an earlier build beside it", () => {
  const file = join(temporaryFolder(), "engine.db");
  const earlier = () => {
    const db = new Database(file, { timeout: 0 });
    try {
      for (const mode of ["locking_mode = EXCLUSIVE", "journal_mode = WAL"]) db.pragma(mode);
      return db;
    } catch (error) {
      db.close();
      throw error;
    }
  };
  const today = () => new Store(file);
  const inUse = expect.objectContaining({ code: "SQLITE_BUSY" });
  const store = today();
  for (const open of [today, earlier]) expect(open).toThrow(inUse);
  store.close();
  const old = earlier();
  old.exec("DELETE FROM records");
  // An earlier build knows nothing of the `-lock` file, so here it is the lock on the database
  // itself that stops the new one.
  expect(today).toThrow(inUse);
  old.close();
  // The `-lock` file still lies there, but only a transaction held open on it counts, and that
  // ended with `close`.
  today().close();
});

test("what was remembered of many requests is forgotten bit by bit, not at once for somebody's next one", () => {
  const store = openStore();
  const keys = new RequestKeys(store);
  const held = () => store.get<{ held: number }>("SELECT count(*) AS held FROM request_keys")?.held ?? 0;
  const keep = (key: string) => keys.keep("bo", "/", key, { fingerprint: "", status: 200, answer: {} }, 1);
  for (let made = 0; made < 1000; made++) keep(`a${made}`);
  store.run("UPDATE request_keys SET expires_at = '2000'");
  keep("b1");
  expect(held()).toBeGreaterThan(800);
  // The first call could take away 200 of the 1000 at most. With these 48 more, all of them must
  // be gone, so a call has to forget over 20 on average, far more than the one it adds.
  for (let made = 2; made < 50; made++) keep(`b${made}`);
  expect(held()).toBe(49);
  store.close();
});

test("a large database is read through after the machine has stopped under it, not after every crash of the engine", () => {
  const file = join(temporaryFolder(), "engine.db");
  const store = new Store(file);
  const put = "INSERT INTO records (kind, id, scope, position, data) VALUES ('a', ?, '', '', hex(zeroblob(500000)))";
  // Seventy rows of 1,000,000 letters pass the 64 MiB under which a file is read through at every
  // start, so from here on only the side file's time decides.
  for (let id = 0; id < 70; id++) store.run(put, String(id));
  store.get("PRAGMA wal_checkpoint(TRUNCATE)");
  store.run(put, "last");
  const folder = temporaryFolder();
  const left = join(folder, "engine.db");
  // Copied while the store is open, as a clean close would remove the side file. It holds the last
  // row, written after the checkpoint had emptied it.
  for (const end of ["", "-wal"]) copyFileSync(file + end, left + end);
  store.close();
  const content = readFileSync(left);
  writeFileSync(left, content.fill(0, 30_000_000, 30_100_000));
  const stopMachine = () => utimesSync(`${left}-wal`, 0, 0);
  const opened = () => {
    new Store(left).close();
    return "opened";
  };
  stopMachine();
  // The second start must fail like the first: the check only reads, so the side file and its old
  // time are still there.
  for (const start of [1, 2]) expect(opened, `start ${start}`).toThrow(DamagedDatabase);
  utimesSync(`${left}-wal`, new Date(), new Date());
  expect(opened()).toBe("opened");
});

test("a workspace whose database was emptied is damaged, and one whose first start was cut off is new", async () => {
  const dataDir = temporaryFolder();
  const start = () => startEngine({ dataDir, quiet: true, isEmpty: true }).then((engine) => engine.close());
  const empty = () => writeFileSync(join(dataDir, "engine.db"), "");
  empty();
  await start();
  // The same empty file and the same options as before; all that lies between is a start that came
  // to its end.
  empty();
  await expect(start()).rejects.toThrow(DamagedDatabase);
});

function earlierBuild() {
  const file = join(temporaryFolder(), "engine.db");
  const old = new Database(file);
  // Stops at the first migration that is a function. If, say, 1 to 3 were texts and 4 a function,
  // the file would stay at version 3 and `Store` would go on with 4.
  for (const [version, migration] of Object.entries(migrations)) {
    if (typeof migration !== "string") break;
    old.exec(migration);
    old.pragma(`user_version = ${version}`);
  }
  return { file, old };
}

test("the records of an earlier build are found by all their ways in the next one, and hear of new names", () => {
  const { file, old } = earlierBuild();
  old.exec(`
    INSERT INTO users (id, name, slug, email, role, status, created_at) VALUES ('bo', 'Bo', 'bo', '', 'user', 'active', '');
    INSERT INTO records VALUES ('channel_task', 't1', 'lab', '1', '{"id":"t1","assigned_to":"bo","status":"open"}')`);
  old.close();
  const store = new Store(file);
  // Renamed only after the migration has run, so a name merely copied during it would still read
  // "Bo" below.
  store.run("UPDATE users SET name = 'Beau'");
  const found = recordsOf<{ id: string }>(store, "channel_task").find(
    "channel_tasks_by_status",
    "data ->> 'status' = ?",
    "open",
  );
  expect(found).toEqual([{ id: "t1", assigned_to: "bo", status: "open", assigned_name: "Beau" }]);
  store.close();
});

test("of the missions of an earlier build the next one knows which are open, which of these are done, and what they wait for", () => {
  const { file, old } = earlierBuild();
  const add = old.prepare("INSERT INTO records VALUES ('mission', ?, 'bo', ?, ?)");
  const missions = [
    ["planned", "planning", []],
    ["halfway", "working", ["done", "todo"], [{ id: "w1", approval_id: "a1" }, { id: "w2" }]],
    ["ready", "working", ["done", "done"]],
    ["over", "completed", ["done"]],
    ["cancelled", "cancelled", ["todo"]],
  ] as const;
  for (const [at, [id, phase, states, waits = []]] of missions.entries())
    add.run(id, String(at), JSON.stringify({ id, phase, tasks: states.map((state) => ({ id, state })), waits }));
  const task = old.prepare("INSERT INTO records VALUES ('board_task', ?, '', '', ?)");
  for (const id of ["halfway", "over"]) task.run(id, JSON.stringify({ id }));
  old.close();
  const store = new Store(file);
  // A mission without tasks is not done, though none is left to do. A wait goes by its
  // `approval_id` where it has one, else by its own id: "a1", then "w2". The completed and the
  // cancelled mission are left out, whatever their tasks say.
  expect(recordsOf(store, "open_mission").list("bo")).toEqual([
    { id: "planned", is_done: false, waits: [] },
    { id: "halfway", is_done: false, waits: ["a1", "w2"] },
    { id: "ready", is_done: true, waits: [] },
  ]);
  expect(recordsOf(store, "board_task").list("")).toEqual([{ id: "halfway", missionId: "halfway" }, { id: "over" }]);
  store.close();
});

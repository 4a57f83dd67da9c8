/*
 * Runs the local store against real SQLite files, so that what it promises across restarts can be
 * checked on the disk itself. Each test gets a folder of its own and shares one fake keychain,
 * whose switch stands for a locked or absent key ring. A restart is played by closing the database
 * and opening it on the same folder; a full disk by a limit on SQLite's pages; damage by writing
 * over pages of the closed file. Most expectations go through the store's own functions, and raw
 * SQL is used where the stored form matters or an older file has to be imitated.
 */
import { mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import Database from "better-sqlite3";
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import * as store from "./local-store";

/** Turns texts around, which is enough to tell a stored value from a plain one. */
const keychain = {
  available: true,
  // Asks the switch at each call, so a test can lock or unlock the keychain while the database
  // stays open.
  isAvailable: () => keychain.available,
  // Spreading splits the text by code points, not UTF-16 units, so a character outside the basic
  // plane survives being turned around twice.
  encrypt: (text: string) => Buffer.from([...text].reverse().join("")),
  decrypt: (bytes: Buffer) => {
    // Fails for a locked keychain and for an empty value alike: the store has to take an error as
    // "cannot be read", not as a reason to stop.
    if (!keychain.available || bytes.length === 0) throw new Error("not ours");
    return [...bytes.toString()].reverse().join("");
  },
};

let folder: string;
/**
 * Goes to initDb directly, so a damaged file would throw here. The tests of the repair call
 * openLocalStore instead.
 */
const open = () => store.initDb({ folder, keychain });
/**
 * Plays a restart: what only memory held is gone, and the new connection sees just what reached
 * the folder.
 */
const reopen = () => {
  store.getDb().close();
  return open();
};
/**
 * Reads the column as it lies in the table, past the decryption in getAuth. A missing row gives
 * undefined, not null.
 */
const storedAuth = (key: string) => store.getDb().prepare("SELECT value FROM auth WHERE key = ?").pluck().get(key);

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "tamberlyn-store-"));
  // Tests leave the switch as they last set it, so it is set back before each one.
  keychain.available = true;
});
// Mocks go first, so that closing runs on the real methods. The database is closed before its
// folder is removed, because Windows refuses to delete a file that is still open. Closing one that
// a test has already closed does no harm.
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
  store.getDb().close();
  rmSync(folder, { recursive: true });
});

describe("credentials at rest", () => {
  it("are encrypted, and read as missing where the keychain cannot read them", () => {
    open();
    store.setAuth("jwt_token", "a.b.c");
    expect(storedAuth("jwt_token")).toMatch(/^ENC1:/);
    expect(store.getAuth("jwt_token")).toBe("a.b.c");

    // Leaves the prefix with nothing behind it: the value still claims to be encrypted, but the
    // keychain refuses it, and getAuth must give null instead of throwing.
    store.getDb().prepare("UPDATE auth SET value = 'ENC1:'").run();
    expect(store.getAuth("jwt_token")).toBeNull();
  });

  it("saved without a keychain are encrypted at the next start that has one, however often that happens", () => {
    // The second key is saved plain after the first round has already encrypted a value in this
    // file. A conversion that ran just once per file would pass the first round and fail the
    // second.
    for (const key of ["mailbox:token", "hestomar:adminKey"]) {
      keychain.available = false;
      if (key === "mailbox:token") open();
      else reopen();
      store.setAuth(key, "plain");
      expect(storedAuth(key)).toBe("plain");
      // A start that still has no keychain must leave the plain value as it is, and not mark the
      // work as done.
      reopen();
      expect(storedAuth(key)).toBe("plain");

      keychain.available = true;
      reopen();
      expect(storedAuth(key)).toMatch(/^ENC1:/);
      expect(store.getAuth(key)).toBe("plain");
    }
    expect(store.getSetting("auth_enc_version")).toBe("1");
  });

  it("leave nothing readable in the files once they are cleared, or encrypted later", () => {
    keychain.available = false;
    open();
    store.setAuth("admin_token", "the admin's credential");
    store.setAuth("mailbox:token", "the mailbox's credential");
    store.clearAuth("admin_token");
    store.setAuth("user_data", '{"id":"ada"}');
    store.queueMessage("m1", "general", "an unsent message", null, {
      pictures: [
        { fileName: "its picture", fileType: "image/png", fileSize: 1, content: "data:", width: 1, height: 1 },
      ],
    });
    store.keepChange("r1", "general", { type: "an unheard reaction" });
    store.keepText("ada", "draft:general", "a draft");
    const plain = ["the mailbox's credential", "an unsent message", "its picture", "an unheard reaction", "a draft"];
    // Reads every file in the folder, since SQLite also keeps changes in the -wal file beside the
    // database. Latin-1 gives each byte one character, so binary content cannot break the search
    // for plain ASCII text.
    const files = () => readdirSync(folder).map((name) => readFileSync(join(folder, name), "latin1"));
    // Shows that the search does find plain texts. Without this, their absence after the reopening
    // would prove nothing.
    for (const text of plain) expect(files().join()).toContain(text);
    // The cleared credential must be gone while the database is still open, not just after the
    // next start.
    expect(files().join()).not.toContain("the admin's credential");
    keychain.available = true;
    reopen();
    for (const text of plain) expect(files().join()).not.toContain(text);
    expect(store.getKeptTexts()).toEqual([{ name: "draft:general", value: "a draft" }]);
    expect(store.getOfflineQueue()).toMatchObject([
      { content: "an unsent message", pictures: [{ fileName: "its picture" }] },
    ]);
  });

  it("of the machine and its tools outlive a sign-out", () => {
    open();
    for (const key of ["jwt_token", "user_data", "admin_token", "mailbox:token"]) store.setAuth(key, key);
    store.setClawSeed("", "seed");
    store.clearUserAuth();
    // The second value is looked at when the first is null, so the result is null only if both are
    // gone.
    expect(store.getAuth("jwt_token") ?? store.getAuth("user_data")).toBeNull();
    expect(store.getAuth("admin_token")).toBe("admin_token");
    expect(store.getAuth("claw_seed:anon")).toBe("seed");
    store.setClawSeed(null, "");
    expect(store.getClawSeed("")).toBe("");
  });
});

describe("the offline queue", () => {
  // The user record alone decides who is signed in: currentUser reads nothing else, so no token is
  // needed here.
  const signIn = (id: string) => store.setAuth("user_data", JSON.stringify({ id }));

  it("keeps a message for the user who wrote it", () => {
    open();
    signIn("ada");
    store.queueMessage("m1", "general", "from Ada");
    // A second message with the same id changes nothing: the queue still says "from Ada" below.
    store.queueMessage("m1", "general", "a retry");
    store.queueMessage("m2", "random", "reply", "root");
    signIn("ben");
    expect(store.getOfflineQueue()).toEqual([]);
    store.clearUserAuth();
    expect(store.getOfflineQueue()).toEqual([]);
    signIn("ada");
    expect(store.getOfflineQueue("general")).toEqual([
      { id: "m1", channel_slug: "general", content: "from Ada", parent_id: null, created_at: expect.any(Number) },
    ]);
    store.removeOfflineMessage("m1");
    expect(store.getOfflineQueue().map((row) => row.parent_id)).toEqual(["root"]);
  });

  it("takes over a file from before messages had an owner", () => {
    // Builds the older table by hand before the store first opens the file. Its row names no user,
    // and must still reach the one who signs in afterwards instead of being hidden as somebody
    // else's.
    const old = new Database(join(folder, "qor-desktop.db"));
    old.exec(`CREATE TABLE offline_queue (id TEXT PRIMARY KEY, channel_slug TEXT NOT NULL, content TEXT NOT NULL,
      parent_id TEXT, created_at INTEGER DEFAULT (unixepoch()));
      INSERT INTO offline_queue (id, channel_slug, content) VALUES ('old', 'general', 'hello')`);
    old.close();
    open();
    signIn("ada");
    expect(store.getOfflineQueue("general").map((row) => row.id)).toEqual(["old"]);
  });
});

it("keeps what each user has written from the next one, and unreadable on the disk", () => {
  const signIn = (id: string) => store.setAuth("user_data", JSON.stringify({ id }));
  open();
  signIn("ada");
  expect(store.keepText("ada", "channel-draft:lab", "Ada's draft").ok).toBe(true);
  store.keepText("ada", "gone", "x");
  store.keepText("ada", "gone", null);
  store.queueMessage("m1", "lab", "Ada's message");
  signIn("ben");
  // A page of Ada's may write late, when Ben is already signed in. keepText compares the given
  // user with the stored one and refuses, so neither user's texts change.
  expect(store.keepText("ada", "channel-draft:lab", "Ben's").ok).toBe(false);
  expect([store.getKeptTexts(), store.getUnsentMessages("lab")]).toEqual([[], []]);
  signIn("ada");
  expect(store.getKeptTexts()).toEqual([{ name: "channel-draft:lab", value: "Ada's draft" }]);
  // Moves everything from the -wal file into the database file. Otherwise the search below could
  // miss a plain text merely because it had not got there yet.
  store.getDb().pragma("wal_checkpoint(TRUNCATE)");
  expect(readFileSync(join(folder, "qor-desktop.db")).includes("Ada's")).toBe(false);
});

it("gives pictures, which may be large, only to those who don't show them yet", () => {
  const picture = { fileName: "a.png", fileType: "image/png", fileSize: 1, content: "data:,a", width: 1, height: 1 };
  open();
  for (const id of ["shown", "new"]) store.queueMessage(id, "lab", "Look", null, { pictures: [picture] });
  // The ids in the list are messages whose pictures the caller already shows. These messages are
  // still returned, but with an empty list in place of the pictures.
  const pictures = store.getUnsentMessages("lab", undefined, ["shown"]).map((message) => message.pictures);
  expect(pictures).toEqual([[], [picture]]);
});

it.each([
  ["all day", false],
  ["until after the page had opened", true],
])("adds what was written to what could not be read, when the key ring had been locked %s", (_when, opensLater) => {
  // The letter and the project are JSON texts inside a JSON text, so merging has to parse them a
  // second time to join their fields.
  const written = (answer: string, letter: object, project: object) =>
    JSON.stringify({ answer, letter: JSON.stringify(letter), project: JSON.stringify(project) });
  // How the two versions are joined depends on the name. Drafts are put one after the other, the
  // older first; pinned agents become one list without doubles, so ida, bo and cleo, bo give cleo,
  // ida, bo; for a time or a mark the earlier number stays, 1000 and not 2000; for the format bar
  // the older choice stays.
  const texts: [name: string, before: string, meanwhile: string | null, afterwards: string][] = [
    ["channel-draft:lab", "an hour of work", "ok", "an hour of work\n\nok"],
    ["channel-draft:vault", "not sent yet", null, "not sent yet"],
    [
      "qor:being-written",
      written("Yes, as", { to: "bo@x.example", text: "Dear Bo,\n\nthe pump" }, { changes: { name: "Lab", url: "a" } }),
      written("No", { to: "cy@x.example", text: "Hello" }, { changes: { name: "Vault" } }),
      written(
        "Yes, as\n\nNo",
        { to: "cy@x.example", text: "Dear Bo,\n\nthe pump\n\nHello" },
        { changes: { name: "Vault", url: "a" } },
      ),
    ],
    ["qor:pinned-agents", '["ida","bo"]', '["cleo","bo"]', '["cleo","ida","bo"]'],
    [
      "qor:cwlWatch",
      '{"t1":{"lastCommentTs":5}}',
      '{"t1":{"lastCommentTs":9},"t2":{}}',
      '{"t1":{"lastCommentTs":5},"t2":{}}',
    ],
    ["qor:cwlNotifHwm", "1000", "2000", "1000"],
    ["qor:format-bar", "off", "on", "off"],
  ];
  const start = (isUnlocked: boolean) => {
    keychain.available = isUnlocked;
    reopen();
    // Signs in again after each opening, because the user record from an earlier start may be
    // encrypted and reads as missing while the key ring is locked.
    store.setAuth("user_data", JSON.stringify({ id: "ada" }));
    return Object.fromEntries(store.getKeptTexts().map(({ name, value }) => [name, value]));
  };
  open();
  start(true);
  for (const [name, before] of texts) store.keepText("ada", name, before);
  expect(start(false)).toEqual(Object.fromEntries(texts.map(([name]) => [name, null])));
  // In the second case the key ring opens while the program runs, after the texts were handed out
  // as null. Writing must not lose the older text then, either.
  keychain.available = opensLater;
  for (const [name, , meanwhile] of texts) {
    // Two writes, as when somebody types: "ok" has to replace "o". If each write were added to the
    // older text, the draft would end up with both.
    store.keepText("ada", name, "o");
    store.keepText("ada", name, meanwhile);
  }
  const afterwards = Object.fromEntries(texts.map(([name, , , text]) => [name, text]));
  // Starts twice, since the joining may happen only once. Done again, it would add "ok" to the
  // draft a second time.
  expect([start(true), start(true)]).toEqual([afterwards, afterwards]);
});

it("ends a draft with the write that keeps its message, and leaves what was written since", () => {
  open();
  store.setAuth("user_data", JSON.stringify({ id: "ada" }));
  // "Look " has a space at its end, and still counts as the message "Look", because endDraft trims
  // both sides. The vault's draft has the same words but another key, so it must stay.
  const drafts = { "channel-draft:lab": "Look ", "channel-draft:thread:lab:m1": "Yes", "channel-draft:vault": "Look" };
  const picture = { fileName: "a.png", fileType: "image/png", fileSize: 1, content: "", width: 1, height: 1 };
  for (const [name, text] of Object.entries({ ...drafts, "channel-draft-picture:lab:0": JSON.stringify(picture) }))
    store.keepText("ada", name, text);
  const keptPicture = () => store.getDraftPicture("channel-draft-picture:lab:0");
  // Four things were kept but three are listed: a draft's picture is asked for by its name and
  // does not appear among the texts.
  expect([store.getKeptTexts().length, keptPicture()]).toEqual([3, JSON.stringify(picture)]);
  store.queueMessage("m2", "lab", "Look", null, { pictures: [picture] });
  expect(keptPicture()).toBeNull();
  store.keepText("ada", "channel-draft-picture:lab:0", "another");
  // The message m2 is queued already. Sending it again must not end the picture that was put into
  // the draft in the meantime.
  store.queueMessage("m2", "lab", "Look", null, { pictures: [picture] });
  expect(keptPicture()).toBe("another");
  // The answer "No" differs from the thread's draft "Yes", so the draft stays until "Yes" itself
  // is queued.
  store.queueMessage("m3", "lab", "No", "m1");
  expect(store.getKeptTexts().map(({ name }) => name)).toEqual(["channel-draft:thread:lab:m1", "channel-draft:vault"]);
  store.queueMessage("m4", "lab", "Yes", "m1");
  expect(store.getKeptTexts().map(({ name }) => name)).toEqual(["channel-draft:vault"]);
});

it("gives a message its draft's pictures as they lie there, and forgets each when it has arrived", async () => {
  open();
  const legacy = "channel-draft-picture:lab:0";
  // Lies plain in kept_texts, where pictures were kept before they had tables of their own. After
  // the reopening it must be found like the two that keepText stores.
  store.getDb().prepare("INSERT INTO kept_texts VALUES ('ada', ?, ?)").run(legacy, '{"preview":"data:0"}');
  reopen();
  store.setAuth("user_data", JSON.stringify({ id: "ada" }));
  for (const place of [1, 2])
    store.keepText("ada", `channel-draft-picture:lab:${place}`, `{"preview":"data:${place}"}`);
  const picture = { fileName: "a.png", fileType: "image/png", fileSize: 1, width: 1, height: 1 };
  // Each content is the name of a draft's picture in place of its data. pictureOfDraft turns this
  // into a reference that still holds when the name is used for something else.
  const named = [0, 1, 2].map((place) => ({ ...picture, content: `channel-draft-picture:lab:${place}` }));
  const pictures = named.flatMap((one) => store.pictureOfDraft(one) ?? []);
  const contents = () => pictures.map((one) => store.wholePicture(one)?.content ?? null);
  const left = () => store.getDb().prepare("SELECT count(*) FROM picture_contents").pluck().get();

  store.queueMessage("m1", "lab", "Look", null, { pictures });
  // Queueing took the pictures over from the draft, so their names now lead nowhere.
  expect(named.map(store.pictureOfDraft)).toEqual([null, null, null]);
  // The name is free again and gets another picture. The queued message must go on showing data:0,
  // not data:next.
  store.keepText("ada", legacy, '{"preview":"data:next"}');
  store.setAuth("user_data", JSON.stringify({ id: "ben" }));
  // Ben queues a message with Ada's references. He must not see her pictures through them, and
  // removing his message must not take the pictures from hers.
  store.queueMessage("of-ben", "lab", "Mine", null, { pictures });
  expect(contents()).toEqual([null, null, null]);
  store.removeOfflineMessage("of-ben");
  store.setAuth("user_data", JSON.stringify({ id: "ada" }));
  expect(contents()).toEqual(["data:0", "data:1", "data:2"]);

  // Of the three pictures the middle one goes on to m2 and the others have arrived. That leaves
  // two contents, data:1 and the new draft's data:next. The wait is there because they are not
  // removed within the call itself.
  store.settlePictures("m1", "Look [attachment:att_1]", { id: "m2", pictures: pictures.slice(1, 2) });
  await vi.waitFor(() => expect(left()).toBe(2));
  expect(contents()).toEqual([null, "data:1", null]);
  store.removeOfflineMessage("m2");
  await vi.waitFor(() => expect(left()).toBe(1));
  expect(store.getDraftPicture(legacy)).toBe('{"preview":"data:next"}');

  // Whoever still waits for one that is gone gets no other.
  store.keepText("ada", legacy, null);
  await vi.waitFor(() => expect(left()).toBe(0));
  store.keepText("ada", legacy, '{"preview":"data:private"}');
  expect(contents()).toEqual([null, null, null]);
});

it("keeps in memory what a full disk does not take, and writes it when there is room", () => {
  // SQLite does not go below the size that the file already has, so a limit of 1 stops it from
  // growing by even one page.
  const room = (pages: number) => store.getDb().pragma(`max_page_count = ${pages}`);
  open();
  store.setAuth("user_data", JSON.stringify({ id: "ada" }));
  store.queueMessage("m1", "lab", "before");
  // 16 characters 5000 times are 80,000, about twenty pages of 4096 bytes: too much for whatever
  // space is free inside the small file.
  const long = "A long thought. ".repeat(5000);
  room(1);
  expect(store.keepText("ada", "channel-draft:lab", long)).toEqual({ ok: true, onlyInMemory: true });
  // Says the same as the lab's draft and so ends it, which is why only the vault's draft is
  // expected below.
  store.queueMessage("m2", "lab", long);
  store.keepChange("r1", "lab", { type: "react" });
  // The row of m1 is on the disk already. Its removal happens in memory and must hold when the
  // tables are written back, so writeKept replaces the whole table instead of adding rows to it.
  store.removeOfflineMessage("m1");
  store.keepText("ada", "channel-draft:vault", long);
  // There is still no room. The attempt is rolled back as a whole, and everything has to remain in
  // memory.
  store.writeKept();
  const kept = () => [
    store.getOfflineQueue().map(({ id }) => id),
    store.unheardChanges("lab"),
    store.getKeptTexts().map(({ name }) => name),
  ];
  const all = [["m2"], [{ type: "react" }], ["channel-draft:vault"]];
  expect(kept()).toEqual(all);
  room(100_000);
  store.writeKept();
  expect(store.keepText("ada", "channel-draft:vault", long)).toEqual({ ok: true });
  // What is read from here on can have come only from the disk.
  reopen();
  expect(kept()).toEqual(all);
});

it.each([
  ["nothing", 0],
  ["little more than a picture", 60],
])("opens a file of the version before, with its pictures, on a disk that takes %s", (_room, pages) => {
  open();
  // Takes away what the newer version added, so that the next opening has to add it again while
  // the disk is full.
  store.getDb().exec("DROP TABLE picture_contents; DROP TABLE picture_places");
  store.getDb().exec("ALTER TABLE offline_queue DROP COLUMN refusal");
  const pictures = [0, 1, 2, 3].map((place) => [`channel-draft-picture:lab:${place}`, `${place}`.repeat(200_000)]);
  const put = store.getDb().prepare("INSERT INTO kept_texts VALUES ('ada', ?, ?)");
  for (const picture of pictures) put.run(picture);
  // Taken before the spy is in place, since the replacement needs the real method. It must be
  // called with the database as "this", hence a function and not an arrow.
  const { pragma } = Database.prototype;
  const opening = vi.spyOn(Database.prototype, "pragma").mockImplementation(function (this: Database.Database, source) {
    if (source === "foreign_keys = ON")
      pragma.call(this, `max_page_count = ${Number(pragma.call(this, "page_count", { simple: true })) + pages}`);
    return pragma.call(this, source, { simple: true });
  });
  reopen();
  opening.mockRestore();
  const kept = () => pictures.map(([name = ""]) => [name, store.getDraftPicture(name)]);
  store.setAuth("user_data", JSON.stringify({ id: "ada" }));
  store.queueMessage("m1", "lab", "Hello");
  // With no room at all everything is held in memory; with 60 pages the store stays on the disk,
  // although not all pictures can be moved at once. They must be readable in both cases.
  expect([store.isOnlyInMemory(), kept()]).toEqual([pages === 0, pictures]);
  store.getDb().pragma("max_page_count = 100000");
  store.writeKept();
  expect(store.isOnlyInMemory()).toBe(false);
  reopen();
  expect([store.getOfflineQueue().length, kept()]).toEqual([1, pictures]);
});

it("begins in memory on a disk without room for a new file, which it then writes", () => {
  const { pragma } = Database.prototype;
  const opening = vi.spyOn(Database.prototype, "pragma").mockImplementation(function (this: Database.Database, source) {
    if (source !== "journal_mode = WAL") return pragma.call(this, source, { simple: true });
    // The limit stays when the error has passed, so whatever is tried next during the opening
    // fails as well, until the test lifts it.
    pragma.call(this, "max_page_count = 1");
    throw new Database.SqliteError("database or disk is full", "SQLITE_FULL");
  });
  open();
  opening.mockRestore();
  store.setAuth("user_data", JSON.stringify({ id: "ada" }));
  store.queueMessage("m1", "lab", "Hello");
  expect(store.isOnlyInMemory()).toBe(true);
  store.getDb().pragma("max_page_count = 100000");
  store.writeKept();
  reopen();
  expect(store.getOfflineQueue().map(({ id }) => id)).toEqual(["m1"]);
});

it("keeps no more texts than a disk can bear, and still changes those that it has", () => {
  open();
  store.setAuth("user_data", JSON.stringify({ id: "ada" }));
  const long = "x".repeat(10_000_000);
  // Counts how many of twelve are accepted. Six plain texts would make 60,000,000 bytes, below the
  // limit of 67,108,864, but the stored form is what counts, and it is longer: five fit. Ten
  // pictures alone are beyond that limit, so they are counted apart.
  const keep = (name: string) =>
    Array.from({ length: 12 }, (_, index) => store.keepText("ada", `${name}${index}`, long).ok).filter(Boolean).length;
  // Pictures leave room for what is written.
  expect([keep("channel-draft-picture:lab:"), keep("draft-")]).toEqual([10, 5]);
  // keptBesides leaves out the row that is about to be replaced, so a text can still be changed or
  // shortened when the rest has used up the space.
  expect(store.keepText("ada", "draft-0", "short").ok).toBe(true);
});

describe("notification preferences", () => {
  it("change one flag of a channel and keep the other and the name", () => {
    open();
    store.setChannelMentionOnly("general", true, "General");
    // Comes without a name, which must not wipe out "General", nor the flag set before.
    store.setChannelMuted("general", true);
    store.setChannelMuted("alpha", false);
    expect(store.getNotifPrefs()).toMatchObject([
      { channel_slug: "alpha", channel_name: null, muted: 0, mention_only: 0 },
      { channel_slug: "general", channel_name: "General", muted: 1, mention_only: 1 },
    ]);
    expect(store.isChannelMuted("general") && store.isChannelMentionOnly("general")).toBe(true);
    expect(store.isChannelMuted("nowhere")).toBe(false);
  });

  it("are each user's own on a computer that several use, and there again when they come back", () => {
    open();
    const signIn = (id: string) => store.setAuth("user_data", JSON.stringify({ id }));
    const chosen = () => [
      ...[store.getNotifPrefs().map(({ channel_slug }) => channel_slug), store.getDemotedAgents()],
      ...[store.getDndSchedule().start_time, store.isNotificationsEnabled()],
    ];
    // Chosen while nobody is signed in. The first user to sign in takes it over, here leila; ines,
    // who comes later, does not get it.
    store.setChannelMuted("before-anybody", true);
    signIn("leila");
    store.setChannelMuted("suppliers", true, "Suppliers");
    store.setAgentDemoted("scout", true);
    store.setDndSchedule({ ...store.getDndSchedule(), start_time: "20:00" });
    store.setNotificationsEnabled(false);
    store.clearUserAuth();
    signIn("ines");
    expect([chosen(), store.isChannelMuted("suppliers")]).toEqual([[[], [], "22:00", true], false]);
    store.setChannelMuted("office", true);
    signIn("leila");
    expect(chosen()).toEqual([["before-anybody", "suppliers"], ["scout"], "20:00", false]);
    expect(store.getNotifPrefs()[1]).toMatchObject({ channel_name: "Suppliers", muted: 1, mention_only: 0 });
    signIn("ines");
    expect(chosen()).toEqual([["office"], [], "22:00", true]);
  });

  it("remember demoted agents until they are promoted again", () => {
    open();
    store.setAgentDemoted("scout", true);
    store.setAgentDemoted("clerk", true);
    expect(store.getDemotedAgents()).toEqual(["clerk", "scout"]);
    store.setAgentDemoted("scout", false);
    expect([store.isAgentDemoted("scout"), store.isAgentDemoted("clerk")]).toEqual([false, true]);
  });

  const everyDay = "mon,tue,wed,thu,fri,sat,sun";
  // The first minute is quiet and the last is not: 22:00 to 08:00 covers 07:59 but not 08:00. A
  // start later than the end runs over midnight, and two equal times give no quiet at all. The day
  // is that of the present moment, so thu,sat leaves Friday evening loud.
  it.each([
    ["22:00", "08:00", everyDay, "23:30", true],
    ["22:00", "08:00", everyDay, "07:59", true],
    ["22:00", "08:00", everyDay, "08:00", false],
    ["22:00", "08:00", everyDay, "21:59", false],
    ["09:00", "17:00", everyDay, "09:00", true],
    ["09:00", "17:00", everyDay, "17:00", false],
    ["09:00", "09:00", everyDay, "09:00", false],
    ["22:00", "08:00", "", "23:30", false],
    ["22:00", "08:00", "thu,sat", "23:30", false],
    ["", "08:00", everyDay, "07:59", true],
    ["", "08:00", everyDay, "23:30", false],
    ["22:00", "", everyDay, "23:30", true],
    ["", "", everyDay, "12:00", false],
  ])("quiet from %j to %j on %j: at %s on a Friday %s", (start_time, end_time, days, time, quiet) => {
    open();
    store.setDndSchedule({ enabled: true, start_time, end_time, days });
    // A time without a zone is read as local, so the result is the same wherever the test runs.
    // Only Date is replaced; timers go on as usual.
    vi.useFakeTimers({ now: new Date(`2026-01-02T${time}:00`), toFake: ["Date"] });
    expect(store.isDndActive()).toBe(quiet);
    store.setDndSchedule({ enabled: false, start_time, end_time, days });
    expect(store.isDndActive()).toBe(false);
  });

  it("start with everything on, and an existing file keeps its schedule", () => {
    open();
    expect([store.isNotificationsEnabled(), store.isDndActive()]).toEqual([true, false]);
    expect(store.getDndSchedule()).toEqual({
      id: 1,
      enabled: 0,
      start_time: "22:00",
      end_time: "08:00",
      days: everyDay,
    });
    store.setDndSchedule({ enabled: true, start_time: "20:00", end_time: "21:00", days: "mon" });
    store.setNotificationsEnabled(false);
    reopen();
    expect(store.getDndSchedule()).toMatchObject({ enabled: 1, start_time: "20:00" });
    expect(store.isNotificationsEnabled()).toBe(false);
  });
});

describe("a damaged file", () => {
  // SQLite's usual page size. The damage is placed by it, so with another size it would hit other
  // parts of the file.
  const PAGE = 4096;
  const file = () => join(folder, "qor-desktop.db");

  /** Writes over the pages of the closed file from the given one on. */
  function damage(page: number, pages: number) {
    // First everything goes into the database file, then the connection is closed. Otherwise
    // intact pages from the -wal file could cover up the damage.
    store.getDb().pragma("wal_checkpoint(TRUNCATE)");
    store.getDb().close();
    const bytes = readFileSync(file());
    // Pages are counted from 0 here, so page 0 is the one with the file's header.
    bytes.fill("rust", page * PAGE, (page + pages) * PAGE);
    writeFileSync(file(), bytes);
  }

  function fill() {
    open();
    store.setAuth("jwt_token", "a.b.c");
    store.setDndSchedule({ enabled: 1, start_time: "21:00", end_time: "07:00", days: "mon" });
    // 500 messages of 200 characters fill far more than the five pages that are damaged later, so
    // a good part of the table stays readable.
    for (let number = 0; number < 500; number++) store.queueMessage(`m${number}`, "general", "x".repeat(200));
    return store.getDb().pragma("page_count", { simple: true });
  }

  it("is put aside, and what can be read of it is kept", () => {
    const pages = Number(fill());
    const picture = "channel-draft-picture:lab:0";
    // Where the version before had it.
    store.getDb().prepare("INSERT INTO kept_texts VALUES ('ada', ?, 'data:,a')").run(picture);
    damage(pages - 5, 5);
    // A start that fails leaves it to the next one.
    vi.spyOn(Database.prototype, "exec").mockImplementationOnce(() => expect.fail("no room"));
    // The error is not one that isDamage recognizes, so openLocalStore passes it on. Wherever it
    // stopped, the damaged content must still be there for the next call.
    expect(() => store.openLocalStore({ folder, keychain })).toThrow("no room");
    const aside = store.openLocalStore({ folder, keychain });
    expect(store.getAuth("jwt_token")).toBe("a.b.c");
    expect(store.getDndSchedule().start_time).toBe("21:00");
    // Not an exact number: rows are read up to the first that fails, and where this lies depends
    // on how SQLite laid out the pages.
    expect(store.getOfflineQueue().length).toBeGreaterThan(100);
    store.setAuth("user_data", '{"id":"ada"}');
    // The picture was rescued into kept_texts and then moved out by separatePictures, so it is
    // found by its name and not listed among the texts.
    expect([store.getDraftPicture(picture), store.getKeptTexts()]).toEqual(["data:,a", []]);
    expect(readFileSync(aside ?? "").length).toBe(pages * PAGE);
    expect(reopen().pragma("quick_check", { simple: true })).toBe("ok");
    // Null shows that the file waiting under the .unsaved name has been renamed, so the rescue is
    // not repeated at each start.
    expect(store.openLocalStore({ folder, keychain })).toBeNull();
  });

  it.each([1, 30])("is read again at the next start when the disk took only %i pages", (most) => {
    const pages = Number(fill());
    damage(pages - 5, 5);
    const { pragma } = Database.prototype;
    vi.spyOn(Database.prototype, "pragma").mockImplementation(function (this: Database.Database, source, options) {
      // Limits each database as it is opened. One page takes nothing; 30 are enough to begin with
      // but not for all that is rescued.
      if (source === "foreign_keys = ON") pragma.call(this, `max_page_count = ${most}`);
      return pragma.call(this, source, options);
    });
    // In the first round the rescued rows are only in memory and the .unsaved file stays. The
    // second round opens the new database without an error, finds that file and reads it again,
    // now with room to write.
    for (const isFull of [true, false]) {
      if (!isFull) vi.restoreAllMocks();
      const aside = store.openLocalStore({ folder, keychain });
      expect([store.isOnlyInMemory(), store.getAuth("jwt_token")]).toEqual([isFull, "a.b.c"]);
      expect(readFileSync(aside ?? "").length).toBe(pages * PAGE);
      // Closes without writing, so what was in memory is lost, and the second round depends on the
      // .unsaved file alone.
      store.getDb().close();
    }
    expect(store.openLocalStore({ folder, keychain })).toBeNull();
    expect(store.getOfflineQueue().length).toBeGreaterThan(100);
  });

  it("gives way to a new one when nothing can be read", () => {
    fill();
    // Without its header SQLite does not take the file for a database. No table gives a row, and
    // the new database keeps its defaults.
    damage(0, 1);
    expect(store.openLocalStore({ folder, keychain })).toMatch(/damaged/);
    expect(store.getAuth("jwt_token")).toBeNull();
    expect(store.getDndSchedule().start_time).toBe("22:00");
  });
});

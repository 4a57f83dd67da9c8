/*
 * Tries the activity lists from outside, through signed-in clients of an engine that each test
 * opens for itself. Two of the tests also reach into the database file, to put in more rows than
 * could be sent or to bring back an older form of storage. They close the engine first and open
 * another on the same folder afterwards, so that the lists are read from what the file holds.
 */
import { join } from "node:path";
import Database from "better-sqlite3";
import { expect, onTestFinished, test, vi } from "vitest";
import { migrations } from "../core/schema";
import { Store } from "../core/store";
import { openEngine, signIn, temporaryFolder } from "../test-client";

// The 12,000 rows lie a second apart and Row 7 alone mentions Cy. It is older than the newest
// 10,000, yet the tab finds it, because the limit applies to rows that already meet the condition.
test("of years of activity only the newest are counted and listed, but a mention is found however old it is", async () => {
  const dataDir = temporaryFolder();
  const before = await openEngine({ dataDir });
  const cy = (await (await signIn(before, "Cy")).get("/api/auth/me")).body.user.id;
  await before.close();
  const store = new Store(join(dataDir, "engine.db"));
  // The times are written in the form of toISOString, since the queries compare them as text. Bo
  // is the actor because a reader's own doings are not listed.
  store.run(
    `WITH RECURSIVE numbers (i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM numbers WHERE i < 12000)
     INSERT INTO activities (id, channel_id, activity_type, actor_id, actor_type, actor_name, actor_kind, summary,
       mentioned, created_at)
     SELECT i, (SELECT id FROM channels WHERE slug = 'lab'), 'message_sent', 'usr_bo', 'user', 'Bo', 'person',
       'Row ' || i, CASE i WHEN 7 THEN json_array(?) ELSE '[]' END, strftime('%FT%T.000Z', 1700000000 + i, 'unixepoch')
     FROM numbers`,
    cy,
  );
  store.close();
  const reader = await signIn(await openEngine({ dataDir }), "Cy");
  const page = async (query: string) => {
    const { activities, ...rest } = (await reader.get(`/api/channels/me/activity?${query}`)).body;
    return { ...rest, rows: activities.map(({ summary }: { summary: string }) => summary) };
  };
  expect(await page("limit=2")).toEqual({ rows: ["Row 12000", "Row 11999"], total: 10_000, hasMore: true });
  // Offset 9,998 leaves two places below the cap: Row 2002 and Row 2001, the last of the newest
  // 10,000.
  expect(await page("limit=9&offset=9998")).toEqual({ rows: ["Row 2002", "Row 2001"], total: 10_000, hasMore: false });
  expect(await page("tab=mentions&actor=person")).toEqual({ rows: ["Row 7"], total: 1, hasMore: false });
  // All 12,000 are new to Cy. Row 2000, the 10,001st newest, lends its time as the bound, which
  // leaves Rows 2001 to 12000.
  expect((await reader.get("/api/channels/me/activity/unread")).body.byActor.person.unread).toBe(10_000);
});

test("what was written while the clock was ahead can be read, and what comes afterwards anywhere is new", async () => {
  const engine = await openEngine();
  const [bo, cy] = await Promise.all([signIn(engine, "Bo"), signIn(engine, "Cy")]);
  const [lab, vault] = [await bo.socket("lab"), await bo.socket("vault")];
  const write = async (socket: typeof lab) => {
    socket.send({ type: "message", content: "hello" });
    await socket.next("message");
  };
  const unread = async () => (await cy.get("/api/channels/me/activity/unread")).body.unread;
  // Registered before the clock is changed, so that a failure in between does not leave it
  // changed.
  onTestFinished(() => void vi.useRealTimers());
  // Only Date is replaced; timers go on, and the sockets can still be waited for.
  vi.useFakeTimers({ toFake: ["Date"], now: Date.now() + 60 * 60 * 1000 });
  await write(lab);
  vi.useRealTimers();
  // The mark is set an hour before the time of the message in lab, which therefore counts as read
  // by its row number alone.
  await cy.post("/api/channels/me/activity/mark-read", "");
  expect(await unread()).toBe(0);
  // New means strictly later than the mark, so the next message must not fall into the same
  // millisecond.
  await new Promise((resolve) => setTimeout(resolve, 20));
  await write(vault);
  await write(lab);
  expect(await unread()).toBe(2);
});

test("a mention of everybody reaches each member of that time, and takes no more room than that of one", async () => {
  const dataDir = temporaryFolder();
  const account = (name: string) => ({ name, email: `${name}@test.example`, password: "correct horse" });
  const people = ["Bo", "Cy", "Dee", ...Array.from({ length: 300 }, (_, index) => `Member ${index}`)].map(account);
  const members = people.flatMap(({ name, email }) => (name === "Dee" ? [] : email));
  const extra = { people, channels: [{ name: "hall", members }] };
  const engine = await openEngine({ dataDir, extra });
  const [bo, cy, dee] = await Promise.all(["Bo", "Cy", "Dee"].map((name) => signIn(engine, name)));
  if (!bo || !cy || !dee) throw new Error("nobody is there");
  const cyId = (await cy.get("/api/auth/me")).body.user.id;
  // Gathers the four places where a mention shows, so that the same expectation serves after
  // sending, after editing and after the migration.
  const seenBy = async (reader: typeof cy) => {
    const [unread, tab, list, ofChannel] = await Promise.all(
      ["me/activity/unread", "me/activity?tab=mentions", "hall/messages", "hall/activity?types=message_sent"].map(
        async (path) => (await reader.get(`/api/channels/${path}`)).body,
      ),
    );
    return [
      unread.byCategory.mentions,
      tab.activities.map((row: { mentioned_user_ids: string[] }) => row.mentioned_user_ids),
      list.messages.map(({ mentions }: { mentions: string }) => mentions),
      ofChannel.activities.map((row: { metadata: object | null }) => row.metadata),
    ];
  };
  const asMentioned = [1, [[cyId]], ['[{"slug":"cy"}]'], [{ mentions: [cyId] }]];
  const asOthers = [0, [], ["[]"], [null]];

  const [writer, socket] = [await bo.socket("hall"), await cy.socket("hall")];
  writer.send({ type: "message", content: "@channel the frost comes" });
  const { id, mentions } = await socket.next("message");
  expect(mentions).toEqual([cyId]);
  // Dee joins after the message was sent, so she can read it but was not among everybody.
  await dee.post("/api/channels/hall/join");
  expect(await Promise.all([cy, dee].map(seenBy))).toEqual([asMentioned, asOthers]);

  const edit = async (content: string) => {
    writer.send({ type: "message_edit", messageId: id, content });
    await socket.next("message_edited");
  };
  await edit("The frost comes");
  expect(await seenBy(cy)).toEqual(asOthers);
  await edit("@Everyone, the frost comes");
  expect(await seenBy(cy)).toEqual(asMentioned);
  expect((await (await cy.socket("hall", 0)).next("message")).mentions).toEqual([cyId]);
  await engine.close();

  // As it was stored before: with each member's own id.
  const database = new Database(join(dataDir, "engine.db"));
  // Adds up the bytes of the stored mentions and of the largest frame. With an id for each of the
  // 302 members it would be well over 1000.
  const size = () =>
    database
      .prepare(
        `SELECT (SELECT sum(octet_length(mentions)) FROM messages) + (SELECT sum(octet_length(mentioned)) FROM activities)
           + (SELECT max(octet_length(frame)) FROM frames)`,
      )
      .pluck()
      .get();
  expect(size()).toBeLessThan(1000);
  // Puts the long form back into messages and activities and runs the migration on it, which must
  // bring the size down again.
  database.exec(`
    UPDATE messages SET mentions = (SELECT json_group_array(json_object('id', id, 'slug', slug)) FROM users WHERE name <> 'Dee');
    UPDATE activities SET mentioned = (SELECT json_group_array(id) FROM users WHERE name <> 'Dee') WHERE mentioned <> '[]';
    ${migrations[19]}`);
  expect(size()).toBeLessThan(1000);
  database.close();
  const later = await openEngine({ dataDir, extra });
  expect(await seenBy(await signIn(later, "Cy"))).toEqual(asMentioned);

  const again = await (await signIn(later, "Bo")).socket("hall");
  // Names all 303 people one by one, of whom 200 are kept as mentioned.
  again.send({ type: "message", content: people.map(({ name }) => `@${name.replace(" ", "-")}`).join(" ") });
  expect((await again.next("message")).mentions).toHaveLength(200);
});

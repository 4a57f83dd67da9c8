// How long the engine works in a workspace of a million messages: for searches, the list of channels, the unread counts
// and the activity, beside one pass through the text index that only counts.
//   node bench/search.mjs [ROUNDS]
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import Database from "better-sqlite3";
import { quantile, source, whole } from "./stage.mjs";

const rounds = Number(process.argv[2] ?? 5);
const messages = 1_000_000;
const dataDir = mkdtempSync(join(tmpdir(), "tamberlyn-bench-"));
/**
 * Each key is also the name of the person who asks and the label in the report, so keys must stay
 * unique. The rare word is the number of a single message.
 */
const questions = {
  "a common word": "/api/me/search/messages?q=row",
  "two common words": "/api/me/search/messages?q=reading+row",
  "its first letter": "/api/me/search/messages?q=r",
  "a rare word": "/api/me/search/messages?q=123456",
  "a common word in one channel": "/api/me/search/messages?q=row&channel=room-5",
  "the list of channels": "/api/channels",
  "unread counts": "/api/channels/me/channel-unreads",
  "the activity": "/api/channels/me/activity",
  "its unread count": "/api/channels/me/activity/unread",
};

/** One person for each question: the engine works only so long for one of them at a time. */
const people = Object.keys(questions).map((name, index) => ({
  email: `asks-${index}@bench.example`,
  password: "many messages here",
  name,
}));
const members = people.map(({ email }) => email);
/**
 * Everybody is a member of every room, so the questions meet the same amount of data whoever asks
 * them.
 */
const channels = Array.from({ length: 100 }, (_, index) => ({ name: `room ${index}`, members }));
const options = { dataDir, quiet: true, isEmpty: true, extra: { people, channels } };

/** Writes them past the engine, and the text index in one go at the end: one by one they would take minutes. */
function fill(file) {
  const db = new Database(file);
  // SQLite then doesn't wait for the disk. A crash could spoil the file, but the folder is deleted
  // at the end anyway.
  db.pragma("synchronous = OFF");
  // The triggers' own SQL is kept, since they are dropped for the bulk insert and must be created
  // again from it.
  const triggers = db.prepare("SELECT name, sql FROM sqlite_master WHERE type = 'trigger' AND tbl_name = 'messages'");
  const found = triggers.all();
  // Dropping, filling and creating again are one transaction: if a step throws, the triggers are
  // back as they were.
  db.transaction(() => {
    for (const { name } of found) db.exec(`DROP TRIGGER ${name}`);
    // With the triggers gone, the activities, the text index and the message counts have to be
    // filled here too. Messages go round the rooms by i % 100, which gives 10,000 to each, ten
    // seconds apart. Message 123456 lands in the room at place 56 and reads 4.2 °C, since 123456 *
    // 7 % 150 = 42, with gate 354 and day 5.
    db.exec(`
      WITH RECURSIVE numbers (i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM numbers WHERE i < ${messages}),
        rooms AS MATERIALIZED (SELECT id, row_number() OVER (ORDER BY id) - 1 AS place FROM channels)
      INSERT INTO messages (id, channel_id, author_id, author_type, author_name, content, mentions, created_at, broadcast)
      SELECT printf('cmsg_%032x', i), rooms.id, 'usr_other', 'user', 'Somebody',
        printf('Reading %d: %.1f °C in the row. The sensor at gate %d was cleaned, and the next look is due on day %d.',
          i, i * 7 % 150 / 10.0, i % 977, i % 28 + 1),
        '[]', strftime('%Y-%m-%dT%H:%M:%fZ', 1700000000 + i * 10, 'unixepoch'), 0
      FROM numbers JOIN rooms ON rooms.place = i % ${channels.length};
      INSERT INTO activities (id, channel_id, activity_type, actor_id, actor_type, actor_name, actor_kind, subject_id,
        subject_type, summary, mentioned, created_at)
      SELECT 'act_' || n, channel_id, 'message_sent', author_id, 'user', author_name, 'person', id, 'message', content, '[]',
        created_at FROM messages;
      INSERT INTO message_texts (message_texts) VALUES ('rebuild');
      UPDATE channels SET message_count = (SELECT count(*) FROM messages m WHERE m.channel_id = channels.id);
      UPDATE members SET last_read_at = '';`);
    for (const { sql } of found) db.exec(sql);
  })();
  // Every message has "row" in it, so this walks through a million hits without ranking or reading
  // any text.
  const count = db.prepare("SELECT count(*) FROM message_texts WHERE message_texts MATCH 'row'");
  const bare = Array.from({ length: rounds }, () => timed(() => count.get()));
  db.close();
  return quantile(bare, 0.5);
}

/**
 * For synchronous work only, as better-sqlite3 does it: a promise would be timed just until it is
 * handed back.
 */
function timed(work) {
  const start = performance.now();
  work();
  return performance.now() - start;
}

const { startEngine } = await source("engine/index.ts");
try {
  // The first start creates the tables, people and rooms that fill needs; the engine is closed
  // again before fill opens its file.
  await (await startEngine(options)).close();
  const bare = fill(join(dataDir, "engine.db"));
  const start = performance.now();
  const engine = await startEngine(options);
  console.log(`The engine starts with ${whole(messages)} messages in ${whole(performance.now() - start)} ms.`);
  console.log(`Counting through the index: ${whole(bare)} ms`);
  for (const person of people) {
    const path = questions[person.name];
    const login = { method: "POST", body: JSON.stringify(person) };
    const { token } = await (await fetch(`${engine.url}/api/auth/login`, login)).json();
    const times = [];
    for (let round = 0; round < rounds; round++) {
      const asked = performance.now();
      const answer = await fetch(engine.url + path, { headers: { Authorization: `Bearer ${token}` } });
      // The body is read to its end, so that the time covers the whole answer and not just its
      // headers.
      await answer.arrayBuffer();
      // A quick refusal would otherwise count as a quick answer.
      if (!answer.ok) throw new Error(`${path} was answered with ${answer.status}`);
      times.push(performance.now() - asked);
    }
    const median = quantile(times, 0.5);
    console.log(`  ${person.name}: ${whole(median)} ms, ${(median / bare).toFixed(1)} times the counting`);
  }
  await engine.close();
} finally {
  rmSync(dataDir, { recursive: true, force: true });
}
process.exit();

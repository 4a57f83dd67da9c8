// Looks up what `searches.ts` asks for, and only reads. Plain JavaScript, so that it also runs from the sources.
import Database from "better-sqlite3";

const db = new Database(process.argv[2], { readonly: true });
let begun = 0;
db.function("in_time", { deterministic: false }, (ms) => (performance.now() - begun < ms ? 1 : 0));
// SQLite's own knows English letters only.
db.function("lower", { deterministic: true }, (text) => text?.toLowerCase() ?? null);
db.exec("CREATE VIRTUAL TABLE temp.message_words USING fts5vocab(main, message_texts, row)");

function find({ sql, values }) {
  try {
    return { rows: db.prepare(sql).all(values) };
  } catch (error) {
    return { rows: [], fault: String(error) };
  }
}

process.on("message", (question) => {
  begun = performance.now();
  const before = process.cpuUsage();
  const found = find(question);
  const { user, system } = process.cpuUsage(before);
  process.send({ ...found, workedMs: (user + system) / 1000 });
});
// Node.js would open its debugger for this signal, and that to everybody on the computer.
process.on("SIGUSR1", () => {});

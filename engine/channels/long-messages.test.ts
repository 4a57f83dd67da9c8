/*
 * Fills a channel with 1000 very long messages and checks that a digest stays quick and that pins
 * and bookmarks come in short lists. The workspace is made by an engine that is closed again, then
 * changed directly in its database, and a second engine opens the same folder.
 */
import { join } from "node:path";
import { expect, test } from "vitest";
import { workedMs } from "../../src/shared/worked-ms";
import { Store } from "../core/store";
import { openEngine, signIn, temporaryFolder } from "../test-client";

test("a channel that somebody has filled with long messages can be summed up and looked at like any other", async () => {
  const dataDir = temporaryFolder();
  const people = [{ name: "Bo", email: "bo@test.example", password: "correct horse" }];
  const options = { dataDir, extra: { people, channels: [{ name: "lab", messages: 1000 }] } };
  await (await openEngine(options)).close();
  const store = new Store(join(dataDir, "engine.db"));
  store.run("DROP TRIGGER message_changed");
  // 53 characters repeated 1900 times make about 100,000 for each message, far more than a digest
  // reads of one.
  store.run("UPDATE messages SET content = ?", "We decided on **frost** [here](https://a.example/1). ".repeat(1900));
  store.run("INSERT INTO pins SELECT id, channel_id, 'Bo', created_at FROM messages");
  store.run("INSERT INTO bookmarks SELECT author_id, id, created_at FROM messages");
  store.close();

  const bo = await signIn(await openEngine(options), "Bo");
  const socket = await bo.socket("lab");
  const started = workedMs();
  socket.send({ type: "generate_digest", hours: 24 });
  expect((await socket.next("digest_generated")).digest).toMatchObject({ message_count: 1000, active_users: 1 });
  expect(workedMs() - started).toBeLessThan(1500);
  for (const list of ["pins", "bookmarks"]) {
    const { body } = await bo.get(`/api/channels/lab/${list}`);
    // All 1000 messages are pinned and bookmarked, so fewer than 30 shows that the list was cut,
    // and more than 10 that it was not cut too far.
    expect(body[list].length).toBeGreaterThan(10);
    expect(body[list].length).toBeLessThan(30);
  }
});

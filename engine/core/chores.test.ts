/*
 * Follows two long chores, the deletion of a channel and the renaming of a person, through a
 * shutdown in the middle and several restarts. The rows are written and counted through a `Store`
 * of the test's own, which is open only while no engine runs.
 */
import { join } from "node:path";
import { expect, test } from "vitest";
import { openEngine, signIn, temporaryFolder } from "../test-client";
import { Store } from "./store";

const many = 20_000;

test("a long history is deleted and renamed bit by bit, so that others are answered meanwhile, and after a crash to the end", async () => {
  const dataDir = temporaryFolder();
  const file = join(dataDir, "engine.db");
  // The first start creates the database with the channels and people that the statements below
  // look up.
  await (await openEngine({ dataDir })).close();
  const before = new Store(file);
  const channelId = (slug: string) => before.get<{ id: string }>("SELECT id FROM channels WHERE slug = ?", slug)?.id;
  const bo = before.get<{ id: string }>("SELECT id FROM users WHERE name = 'Bo'")?.id ?? "";
  // Bo wrote the rows of both channels, so the renaming has 40,000 to change and the deletion
  // 20,000.
  for (const slug of ["vault", "lab"])
    before.run(
      `WITH RECURSIVE numbers (i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM numbers WHERE i < ${many})
       INSERT INTO messages (id, channel_id, author_id, author_type, author_name, content, mentions, created_at, broadcast)
       SELECT ? || i, ?, ?, 'user', 'Bo', 'Row ' || i, '[]', '2026-01-01T00:00:00.000Z', 0 FROM numbers`,
      slug,
      channelId(slug) ?? "",
      bo,
    );
  const vault = channelId("vault") ?? "";
  before.run(
    "INSERT INTO attachments VALUES ('plan', ?, ?, 'Bo', 'plan.png', 'image/png', 1, NULL, NULL, x'00', '2026-01-01')",
    vault,
    bo,
  );
  before.close();

  const engine = await openEngine({ dataDir });
  const ada = await signIn(engine, "Ada");
  expect((await ada.get("/api/channels/attachment/plan")).status).toBe(200);
  expect((await ada.send("DELETE", `/api/admin/channels/${vault}`)).status).toBe(200);
  expect((await ada.put(`/api/admin/users/${bo}`, { name: "Bobby" })).status).toBe(200);
  const newest = async () => (await ada.get("/api/channels/lab/messages?limit=1")).body.messages[0].author_name;
  // Asking every 5 ms notices the renaming soon after it begins, while most rows still wait.
  await expect.poll(newest, { interval: 5 }).toBe("Bobby");
  // The channel is gone for readers at once, though its rows are still there, as `left` shows
  // after the close.
  for (const path of ["/api/channels/vault", `/api/admin/channels/${vault}`, "/api/channels/attachment/plan"])
    expect((await ada.get(path)).status, path).toBe(404);
  expect(JSON.stringify((await ada.get("/api/admin/channels")).body)).not.toContain("vault");
  expect((await ada.post("/api/channels", { name: "vault" })).body.channel.slug).toBe("vault");
  await engine.close();

  const left = () => {
    const store = new Store(file);
    const count = (where: string) => store.all(`SELECT 1 FROM messages WHERE ${where}`).length;
    const counts = [count("author_name = 'Bo'"), count(`channel_id = '${vault}'`)];
    store.close();
    return counts;
  };
  // The smaller count is above zero, so both chores were cut short.
  expect(Math.min(...left())).toBeGreaterThan(0);
  const restart = async () => {
    const again = await openEngine({ dataDir });
    await new Promise((resolve) => setTimeout(resolve, 1000));
    await again.close();
    return left();
  };
  // Each poll is a whole restart with a second to work in, until neither chore has rows left.
  await expect.poll(restart, { timeout: 20_000 }).toEqual([0, 0]);
}, 30_000);

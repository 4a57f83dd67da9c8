import { join } from "node:path";
import { expect, onTestFinished, test, vi } from "vitest";
import { Store } from "../core/store";
import { openEngine, signIn, temporaryFolder } from "../test-client";

test("of years of activity only the newest are counted and listed, but a mention is found however old it is", async () => {
  const dataDir = temporaryFolder();
  const before = await openEngine({ dataDir });
  const cy = (await (await signIn(before, "Cy")).get("/api/auth/me")).body.user.id;
  await before.close();
  const store = new Store(join(dataDir, "engine.db"));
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
  expect(await page("limit=9&offset=9998")).toEqual({ rows: ["Row 2002", "Row 2001"], total: 10_000, hasMore: false });
  expect(await page("tab=mentions&actor=person")).toEqual({ rows: ["Row 7"], total: 1, hasMore: false });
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
  onTestFinished(() => void vi.useRealTimers());
  vi.useFakeTimers({ toFake: ["Date"], now: Date.now() + 60 * 60 * 1000 });
  await write(lab);
  vi.useRealTimers();
  await cy.post("/api/channels/me/activity/mark-read", "");
  expect(await unread()).toBe(0);
  await new Promise((resolve) => setTimeout(resolve, 20));
  await write(vault);
  await write(lab);
  expect(await unread()).toBe(2);
});

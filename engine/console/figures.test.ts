/*
 * Writes known counts straight into a database, opens an engine on the same folder and checks that
 * the dashboard's routes return their sums. A chat at the end shows that live use is added to the
 * same figures.
 */
import { join } from "node:path";
import { expect, test } from "vitest";
import { Store } from "../core/store";
import { openSample, signIn, temporaryFolder } from "../test-client";
import { Figures } from "./figures";

const DAY = 86_400_000;
/**
 * The day in UTC, in the form under which Figures stores it.
 */
const dayBefore = (days: number) => new Date(Date.now() - days * DAY).toISOString().slice(0, 10);

test("the dashboard's figures are the sums of what the agents did", async () => {
  const dataDir = temporaryFolder();
  const store = new Store(join(dataDir, "engine.db"));
  const past = new Figures(store);
  const work = { replies: 2, messages: 4, tokens_input: 900, tokens_output: 100, latency_ms: 3000 };
  // Old enough to be missing from the three days asked for below, but still part of the overview.
  past.add("agt_almanac", { ...work, conversations: 1, feedback: 1 }, dayBefore(40));
  past.add("agt_almanac", work, dayBefore(2));
  past.add("agt_almanac", work, dayBefore(2));
  past.add("agt_dispatch", { replies: 1, messages: 2, tokens_input: 50, latency_ms: 500 }, dayBefore(2));
  // Closed before the engine opens the same file.
  store.close();

  const jonas = await signIn(await openSample({ dataDir }), "Jonas");
  const ask = async (what: string) => (await jonas.get(`/api/admin/analytics/${what}`)).body;
  const { agents, ...overview } = await ask("overview");
  // Three times the work plus Dispatch: 3 × 4 + 2 = 14 messages, 3 × 900 + 50 = 2750 tokens in,
  // and 9500 ms over 3 × 2 + 1 = 7 replies.
  expect(overview).toEqual({
    conversations: 1,
    messages: 14,
    feedback: 1,
    totalTokens: 3050,
    inputTokens: 2750,
    outputTokens: 300,
    avgLatencyMs: Math.round(9500 / 7),
  });
  const { data } = await ask("daily?days=3");
  // Both additions for Almanac fall on one day and add up with Dispatch: 4 + 4 + 2 = 10.
  expect(data).toEqual([
    { date: dayBefore(2), messages: 10, totalTokens: 2050 },
    { date: dayBefore(1), messages: 0, totalTokens: 0 },
    { date: dayBefore(0), messages: 0, totalTokens: 0 },
  ]);
  const rows = (await ask("agents")).agents;
  expect(rows).toHaveLength(agents);
  expect(rows.slice(0, 3)).toMatchObject([
    { name: "Almanac", conversations: 1, messages: 12, totalTokens: 3000, avgLatencyMs: 1500 },
    { name: "Dispatch", conversations: 0, messages: 2, totalTokens: 50, avgLatencyMs: 500 },
    { messages: 0, totalTokens: 0, avgLatencyMs: 0 },
  ]);

  await jonas.chat("dispatch", "hello");
  expect((await ask("daily?days=1")).data).toMatchObject([{ date: dayBefore(0), messages: 2 }]);
  expect((await ask("agents")).agents[1]).toMatchObject({ name: "Dispatch", conversations: 1, messages: 4 });
});

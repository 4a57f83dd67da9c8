/*
 * Checks through SQLite's query plans that listing conversations looks up thread roots by index.
 */
import { expect, onTestFinished, test, vi } from "vitest";
import { Store } from "../core/store";
import { openEngine, signIn } from "../test-client";

test("a channel's conversations are found without a look at what was said in all others", async () => {
  const bo = await signIn(await openEngine(), "Bo");
  const all = vi.spyOn(Store.prototype, "all");
  onTestFinished(() => all.mockRestore());
  expect((await bo.get("/api/channels/lab/conversations")).status).toBe(200);
  const { contexts, calls } = all.mock;
  // EXPLAIN QUERY PLAN tells how rows would be reached without running the query, so no large
  // channel is needed. The values are passed along to fill its parameters.
  const plans = [...calls].flatMap(([sql, ...values]) =>
    Object(contexts[0]).all(`EXPLAIN QUERY PLAN ${sql}`, ...values),
  );
  const steps = plans.map(({ detail }) => detail);
  expect(steps).toContainEqual(expect.stringMatching(/^SEARCH root USING/));
  expect(steps.filter((step) => /^SCAN \w+ USING/.test(step))).toEqual([]);
});

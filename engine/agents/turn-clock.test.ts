/*
 * Opens a temporary database whose newest channel message lies a minute ahead of the clock, builds
 * three turn clocks on it in a row, as three restarts would, and expects the first frame of each
 * to be later than the last of the one before.
 */
import { join } from "node:path";
import { expect, test } from "vitest";
import { Store } from "../core/store";
import { openSample, temporaryFolder } from "../test-client";
import { TurnClock } from "./turn-clock";

test("frames rise over every restart while the time of day is behind the newest message", async () => {
  const dataDir = temporaryFolder();
  await (await openSample({ dataDir })).close();
  const store = new Store(join(dataDir, "engine.db"));
  store.run("UPDATE channels SET last_message_at = ?", new Date(Date.now() + 60_000).toISOString());
  const starts = [1, 2, 3].map(() => {
    const clock = new TurnClock(store);
    const [{ ts: first }, { ts: last }] = [clock.next(0), clock.next(0)];
    return [first, last];
  });
  store.close();
  for (const [index, [first = 0]] of starts.entries()) expect(first).toBeGreaterThan(starts[index - 1]?.[1] ?? 0);
});

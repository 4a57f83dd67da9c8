/*
 * Checks that old events are dropped while new ones are stored.
 */
import { join } from "node:path";
import { expect, test } from "vitest";
import { Store } from "../core/store";
import { temporaryFolder } from "../test-client";
import { homeEvents, tellAtHome } from "./home-conversation";

test("what an agent does by itself for years leaves no more than anybody can look at", () => {
  const store = new Store(join(temporaryFolder(), "engine.db"));
  for (let run = 0; run < 250; run++)
    tellAtHome(store, "home", { id: `run_${run}`, kind: "scheduler_run", created_at: new Date(run).toISOString() });
  // Asks for more than the 250 told, so the cut to 200 cannot come from this reading. Runs 0 to 49
  // are gone, and the newest stands first.
  const kept = homeEvents(store).newest("home", 1000);
  expect([kept.length, kept[0]?.id, kept.at(-1)?.id]).toEqual([200, "run_249", "run_50"]);
  store.close();
});

/*
 * Puts a changed name on the stored messages and activities as a chore, a hundred numbers at a
 * time.
 */
import type { Chores } from "../core/chores";
import type { Store } from "../core/store";

export type Rename = (id: string, name: string) => void;

const atOnce = 100;

/** Puts somebody's new name on all that they said and did, on the newest first. */
export const renaming = (store: Store, chores: Chores): Rename =>
  chores.define("name", function* (id, name) {
    const newest = store.get<{ n: number | null }>(
      "SELECT max(n) AS n FROM (SELECT max(n) AS n FROM messages UNION ALL SELECT max(n) FROM activities)",
    );
    // With 250 as the newest number the slices are 151 to 250, 51 to 150 and 1 to 50; with both
    // tables empty there is none.
    for (let n = newest?.n ?? 0; n > 0; n -= atOnce) {
      store.run(
        "UPDATE messages SET author_name = ? WHERE n > ? AND n <= ? AND author_id = ?",
        name,
        n - atOnce,
        n,
        id,
      );
      store.run(
        "UPDATE activities SET actor_name = ? WHERE n > ? AND n <= ? AND actor_id = ?",
        name,
        n - atOnce,
        n,
        id,
      );
      yield;
    }
  });

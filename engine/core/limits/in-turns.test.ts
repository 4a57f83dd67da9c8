/*
 * Runs many long tasks at once on one event loop, and counts steps or searches to see that the
 * loop stays free and work is shared. Effort and OneByOne are the real ones, so their waiting is
 * part of what is tested.
 */
import { setImmediate as nextTurn } from "node:timers/promises";
import { expect, test } from "vitest";
import { elapsed } from "../clock";
import { Effort } from "./effort";
import { inTurns } from "./in-turns";
import { OnceForAll } from "./once-for-all";
import { OneByOne } from "./one-by-one";

test("many who look at long lists in one moment leave a turn to others after each step", async () => {
  const limits = { effort: new Effort(), line: new OneByOne() };
  let steps = 0;
  const list = function* () {
    for (let step = 0; step < 4; step++) {
      steps++;
      // Keeps the loop busy for longer than the 10 that inTurns allows at once, so that it stops
      // after each step.
      for (const begun = elapsed(); elapsed() - begun < 12; );
      yield;
    }
  };
  const lists = Array.from({ length: 10 }, (_, person) => inTurns(limits, String(person), list()));
  let most = 0;
  // Each list does its first step while it is made, so this begins at 10 and goes on to 10 × 4 =
  // 40.
  for (let before = steps; steps < 40; before = steps) {
    await nextTurn();
    most = Math.max(most, steps - before);
  }
  await Promise.all(lists);
  expect(most).toBe(1);
});

test("what many ask for in one moment is found once for all of them, with what each had changed before", async () => {
  const forAll = new OnceForAll({ effort: new Effort(), line: new OneByOne() });
  let tasks = 0;
  let found = 0;
  const ask = async (person: number) => {
    const own = ++tasks;
    const answer = forAll.answer("/tasks", String(person), async () => {
      found++;
      const seen = tasks;
      await nextTurn();
      return { seen };
    });
    return JSON.parse(String(await answer)).seen >= own;
  };
  const first = ask(0);
  await nextTurn();
  const others = Array.from({ length: 50 }, (_, person) => ask(person));
  expect(new Set(await Promise.all([first, ...others]))).toEqual(new Set([true]));
  // The first search has begun before the other fifty ask, so they can't use it. They share a
  // second one, which begins after all their changes and sees 51 tasks.
  expect(found).toBe(2);
});

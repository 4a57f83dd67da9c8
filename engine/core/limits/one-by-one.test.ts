/*
 * Measures how OneByOne spaces out work under one key, by counting turns of the event loop, or
 * calls of a turn function that is passed in instead.
 */
import { setImmediate as nextTurn } from "node:timers/promises";
import { expect, test } from "vitest";
import { elapsed } from "../clock";
import { OneByOne } from "./one-by-one";

// After 300 ms, more than the burst of 250, the second work waits for a pause of min(300, 100) =
// 100 ms, in which many turns pass. After 50 ms a single turn is enough.
test.each([
  ["there is time to take in many who connect anew, once they took much", 300, [20, Number.POSITIVE_INFINITY]],
  ["there is no pause while it is little", 50, [0, 5]],
])("between two long things for one person %s", async (_, workMs, [least = 0, most = 0]) => {
  const oneByOne = new OneByOne();
  const work = async () => {
    await oneByOne.next("bo");
    for (const begun = elapsed(); elapsed() - begun < workMs; );
  };
  const first = work();
  let isSecondDone = false;
  const second = work().then(() => {
    isSecondDone = true;
  });
  await first;
  let turns = 0;
  for (; !isSecondDone; turns++) await nextTurn();
  await second;
  expect(turns).toBeGreaterThan(least - 1);
  expect(turns).toBeLessThan(most);
});

test("short things that hundreds of strangers ask for need no turn for each, and long ones do", async () => {
  let turns = 0;
  const oneByOne = new OneByOne(async () => void turns++, 100);
  const ask = async (workMs: number) => {
    await oneByOne.next("strangers");
    for (const begun = elapsed(); elapsed() - begun < workMs; );
  };
  await Promise.all(Array.from({ length: 300 }, () => ask(0)));
  expect(turns).toBeLessThan(5);
  // Each work alone exceeds the 100 ms that one turn covers, so each is followed by a turn. The
  // fifth may not be counted yet when the last work ends.
  await Promise.all(Array.from({ length: 5 }, () => ask(101)));
  expect(turns).toBeGreaterThan(3);
});

import { setImmediate as nextTurn } from "node:timers/promises";
import { expect, test } from "vitest";
import { elapsed } from "../clock";
import { OneByOne } from "./one-by-one";

test("between two long things for one person there is time to take in many who connect anew", async () => {
  const oneByOne = new OneByOne();
  const work = async () => {
    await oneByOne.next("bo");
    for (const begun = elapsed(); elapsed() - begun < 100; );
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
  expect(turns).toBeGreaterThan(20);
});

/*
 * Tests the limits on password guesses with checks that end only when told to, so that the order
 * in which waiting ones get their turn can be seen. Nothing is hashed: the password "right" is
 * right, and a name that begins with "made up" has no hash, like an address without an account.
 */
import { setImmediate as nextTurn } from "node:timers/promises";
import { expect, test } from "vitest";
import { Guesses } from "./guesses";

/** One whose checks last until `finish` is called. */
function openGuesses(mostWaiting?: number) {
  const guesses = new Guesses(mostWaiting);
  const ends: (() => void)[] = [];
  const finish = async () => {
    // The pause after each end lets the next in line start and add its own end before the loop
    // looks again.
    for (; ends.length; await nextTurn()) ends.shift()?.();
  };
  const ask = (name: string, password: string) =>
    guesses
      .check({ name, password, hash: /^made up/.test(name) ? null : `hash of ${name}` }, async () => {
        await new Promise<void>((resolve) => ends.push(resolve));
        return password === "right";
      })
      .catch(({ status }) => status);
  const answer = async (name: string, password: string) => {
    const asked = ask(name, password);
    await nextTurn();
    await finish();
    return asked;
  };
  return { ask, answer, finish };
}

test("only so many wait to sign in, people before made-up names, and who was let in before needs no place", async () => {
  const { ask, answer, finish } = openGuesses(3);
  expect(await answer("bo", "right")).toBe(true);
  const done: unknown[] = [];
  const told = async (name: string, password: string) => {
    const isRight = await ask(name, password);
    done.push(name);
    return isRight;
  };
  // Two run, three wait and the last two find the line full, hence two 429 below. The three people
  // then fill their own line, so bo's wrong password is refused, while the right one, known from
  // before, needs no place.
  const strangers = Array.from({ length: 7 }, (_, at) => told(`made up ${at}`, "x"));
  const people = ["cy", "di", "ed"].map((name) => told(name, "right"));
  expect([await ask("bo", "right"), await ask("bo", "wrong")]).toEqual([true, 429]);
  await finish();
  expect(await Promise.all(strangers)).toEqual([false, false, false, false, false, 429, 429]);
  expect(await Promise.all(people)).toEqual([true, true, true]);
  const last = ["cy", "di", "ed", "made up 2", "made up 3", "made up 4"];
  expect(done.slice(-last.length)).toEqual(last);
});

test("an old password that is sent without end locks nobody out, but whoever tries many is stopped", async () => {
  const { answer } = openGuesses();
  // Only the first of the hundred costs anything: after that the same wrong password is recognised
  // before the allowance is asked.
  for (let times = 0; times < 100; times++) expect(await answer("bo", "the old one")).toBe(false);
  expect(await answer("bo", "right")).toBe(true);
  const tries: unknown[] = [];
  // One of the 30 allowed is gone already, so some 29 new guesses pass and about 11 are refused.
  // More than 5 leaves room for what is regained meanwhile.
  for (let guess = 0; guess < 40; guess++) tries.push(await answer("bo", `guess ${guess}`));
  expect(tries.filter((status) => status === 429).length).toBeGreaterThan(5);
  // Or it would be found by trying on.
  expect(await answer("bo", "right")).toBe(429);
});

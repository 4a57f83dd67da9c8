/*
 * Plays 200 senders without sockets: resume simply calls hear again, which either notes the sender
 * or puts it off once more.
 */
import { setImmediate as nextTurn } from "node:timers/promises";
import { expect, test } from "vitest";
import { ReadingTurns } from "./read-in-turns";

test("of what comes from hundreds in one moment only some is read before others have their turn, short things first, and all in the end", async () => {
  const turns = new ReadingTurns(3);
  const question = 100;
  const heard: number[] = [];
  const hear = (sender: number): void => {
    if (turns.isOver) turns.putOff({ resume: () => hear(sender) }, sender === question ? 500 : 64 * 1024);
    else heard.push(sender);
    turns.take(1);
  };
  const senders = Array.from({ length: 200 }, (_, sender) => sender);
  for (const sender of senders) hear(sender);
  // The limit is passed only when more than 3 is taken, so a fourth sender is still heard.
  expect(heard).toEqual([0, 1, 2, 3]);
  await nextTurn();
  expect(heard.slice(4)).toEqual([question, 4, 5, 6]);
  // With four heard in a turn, the 196 others need 49 turns.
  for (let turn = 0; turn < senders.length; turn++) await nextTurn();
  expect(heard.toSorted((one, other) => one - other)).toEqual(senders);
});

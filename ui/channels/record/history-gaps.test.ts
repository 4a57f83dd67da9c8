/*
 * Lays runs of numbered messages over one another through gapsWithStretch, then lets
 * messagesAfterGaps turn the remaining gap times into message ids. The history in these cases runs
 * from m10 to m59, so a stretch reaches its start or end only when it holds one of those two.
 */
import { expect, it } from "vitest";
import { gapsWithStretch, messagesAfterGaps } from "./history-gaps";
import type { ChannelMessage } from "./message";
import { sampleMessage } from "./testing/sample-message";

/**
 * The number serves as the minute too, so it needs two digits: times are compared as text.
 */
const message = (n: number) => sampleMessage(`m${n}`, { createdAt: `2026-03-02T08:${n}:00.000Z` });
const from = (first: number, last: number) => Array.from({ length: last - first + 1 }, (_, at) => message(first + at));

/** Lays stretches over each other and tells which messages others are missing before. */
function missingBefore(...stretches: [first: number, last: number][]) {
  let gaps: readonly string[] = [];
  const all = new Map<string, ChannelMessage>();
  const sorted = () => [...all.values()].sort((one, other) => one.createdAt.localeCompare(other.createdAt));
  for (const [first, last] of stretches) {
    const messages = from(first, last);
    // The gaps have to be worked out before the new messages join the map. Otherwise m50 of the
    // very first stretch would count as known, and the gap before it would be lost.
    gaps = gapsWithStretch(gaps, sorted(), { messages, reachesStart: first === 10, reachesEnd: last === 59 });
    for (const one of messages) all.set(one.id, one);
  }
  return [...messagesAfterGaps(sorted(), gaps)].sort();
}

// In the case that joins two, the gaps before the last stretch are at 50 and 20. 25 to 52 covers
// the one at 50, and both of its ends are known, so only m20 is left.
it.each([
  { what: "the newest", stretches: [[50, 59]], left: ["m50"] },
  { what: "a short history", stretches: [[10, 59]], left: [] },
  {
    what: "one far above",
    stretches: [
      [50, 59],
      [20, 29],
    ],
    left: ["m20", "m50"],
  },
  {
    what: "one that joins two",
    stretches: [
      [50, 59],
      [20, 29],
      [25, 52],
    ],
    left: ["m20"],
  },
  {
    what: "the beginning",
    stretches: [
      [50, 59],
      [40, 50],
      [10, 40],
    ],
    left: [],
  },
  {
    what: "newer ones than were missed",
    stretches: [
      [10, 29],
      [50, 59],
    ],
    left: ["m50"],
  },
  {
    what: "the same again",
    stretches: [
      [10, 29],
      [25, 59],
      [50, 59],
    ],
    left: [],
  },
] as { what: string; stretches: [number, number][]; left: string[] }[])(
  "knows where messages are missing after $what",
  ({ stretches, left }) => {
    expect(missingBefore(...stretches)).toEqual(left);
  },
);

/*
 * Feeds lists of frames to fresh cursors and compares two results: what became of each frame, and
 * the number from which a next socket would resume. The table runs through fate, which turns
 * verdicts into short signs, so a row reads as a small protocol log. Two further tests cover
 * forgetting a channel's place and the form of request ids.
 */
import { expect, it } from "vitest";
import { createStreamCursors, isClientRequestId } from "./stream-cursor";

type Frame = [type: string, streamSeq?: unknown, replayed?: boolean];

/** What becomes of each frame: "+" accepted, "-" dropped, "gap" a hole, "lost" a hole that is given up. */
function fate(since: number | null, frames: Frame[], cursors = createStreamCursors()) {
  // The gap is looked at before accept, because a hole that is given up also has accept true and
  // would otherwise show as "+".
  const fates = frames.map(([type, streamSeq, replayed]) => {
    const { accept, gap } = cursors.observe("c", { type, streamSeq, replayed }, since);
    if (gap) return gap.giveUp ? "lost" : "gap";
    return accept ? "+" : "-";
  });
  return [fates.join(" "), cursors.sinceFor("c")];
}

// Each row holds a label, the resume point, the frames, their fates and the final cursor. In "a
// resumed socket", 10 sets the cursor, the head 13 leaves it there, 11 passes once, 12 follows,
// and replay_complete lifts it to 13. In "a hole that stays", the fourth 9 exceeds
// MAX_GAP_RESUMES, so the cursor jumps from 1 to 9.
it.each<[string, number | null, Frame[], string, number | null]>([
  ["an engine without numbers", null, [["connected"], ["message"], ["message"]], "+ + +", null],
  ["what is no number", null, [-1, 1.5, "7", null, 2 ** 53].map((seq) => ["message", seq]), "+ + + + +", null],
  [
    "a fresh socket",
    null,
    [
      ["connected", 41],
      ["message", 41],
      ["message", 42],
    ],
    "+ - +",
    42,
  ],
  [
    "an empty channel",
    null,
    [
      ["connected", 0],
      ["message", 1],
    ],
    "+ +",
    1,
  ],
  [
    "a resumed socket",
    10,
    [
      ["message", 10],
      ["connected", 13],
      ["message", 11],
      ["message", 11],
      ["message", 12],
      ["replay_complete", 13],
    ],
    "+ + + - + +",
    13,
  ],
  [
    "an engine that begins anew",
    99,
    [
      ["message", 99],
      ["cursor_expired", 5],
      ["message", 6],
    ],
    "+ + +",
    6,
  ],
  ["a hole", 5, [["message", 5], ["message", 8], ["typing"], ["message", 6]], "+ gap + +", 6],
  [
    "a hole that stays",
    1,
    [
      ["message", 1],
      ["message", 9],
      ["replay_complete", 1],
      ["message", 9],
      ["message", 9],
      ["message", 9],
    ],
    "+ gap + gap gap lost",
    9,
  ],
  [
    "holes with live progress between them",
    1,
    [
      ["message", 1],
      ["message", 9],
      ["message", 9],
      ["message", 2],
      ["message", 9],
      ["message", 9],
      ["message", 9],
    ],
    "+ gap gap + gap gap gap",
    2,
  ],
  [
    "holes with only replayed frames between them",
    1,
    [
      ["message", 1],
      ["message", 9],
      ["message", 9],
      ["message", 2, true],
      ["message", 9],
      ["message", 9],
    ],
    "+ gap gap + gap lost",
    9,
  ],
])("%s", (_, since, frames, fates, cursor) => {
  expect(fate(since, frames)).toEqual([fates, cursor]);
});

it("keeps each channel's place apart, and forgets one or all", () => {
  const cursors = createStreamCursors();
  // A channel without a cursor takes its first message at any number, so 3 is no hole here.
  for (const slug of ["a", "b", "c"]) cursors.accept(slug, { type: "message", streamSeq: 3 }, null);
  cursors.clear("a");
  expect(["a", "b"].map(cursors.sinceFor)).toEqual([null, 3]);
  cursors.clearAll();
  expect(["b", "c"].map(cursors.sinceFor)).toEqual([null, null]);
});

// The pairs sit on the edges of the pattern: 128 characters pass and 129 do not. A trailing line
// break fails since $ without the m flag matches only at the very end, and the number 7 fails on
// its type, though its text would match.
it.each([
  ["a".repeat(128), true],
  ["qor.7_x-Y", true],
  ["a".repeat(129), false],
  ["", false],
  ["two words", false],
  ["line\n", false],
  [7, false],
])("request id %j: %s", (id, isGood) => {
  expect(isClientRequestId(id)).toBe(isGood);
});

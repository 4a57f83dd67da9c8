/*
 * Checks where `receiveMessage` puts a stored message among stored rows and own rows that are
 * still being sent, by comparing the order of ids.
 */
import { expect, it } from "vitest";
import type { ChannelMessage } from "../record";
import { sampleMessage } from "../record/testing/sample-message";
import { receiveMessage } from "./receive-message";

const row = (id: string, authorId: string) => sampleMessage(id, { authorId, content: `Text of ${id}` });
const sending = (id: string): ChannelMessage => ({
  ...row(`_opt_${id}`, "me"),
  clientRequestId: id,
  sendStatus: "sending",
});

// In the second case the own row leaves index 1, "b" moves up to 1 as the last stored row, and the
// place is max(1, 2) = 2, above `_opt_2`.
it.each([
  ["nobody else wrote", ["a", "_opt_1", "_opt_2"], ["a", "stored", "_opt_2"]],
  ["somebody was quicker", ["a", "_opt_1", "b", "_opt_2"], ["a", "b", "stored", "_opt_2"]],
  ["it was sent again after a while", ["_opt_1", "a", "b"], ["a", "b", "stored"]],
  ["the next ones still wait", ["_opt_1", "_opt_2", "a", "b"], ["a", "b", "stored", "_opt_2"]],
])("an own message stands for its writer where it stands for all: %s", (_, before, after) => {
  const messages = before.map((id) => (id.startsWith("_opt_") ? sending(id.slice(5)) : row(id, "ines")));
  const frame = { ...row("stored", "me"), content: "Text of _opt_1", clientRequestId: "1" };
  const { next, tempId } = receiveMessage(messages, frame);
  expect([next.map(({ id }) => id), tempId]).toEqual([after, "_opt_1"]);
});

// Without an own row, `replayed` decides: the place is right after the last stored row, not the
// end of the list.
it("what was missed stands above what still waits here, which is stored later", () => {
  const { next } = receiveMessage([row("a", "ines"), sending("1")], { ...row("missed", "ines"), replayed: true });
  expect(next.map(({ id }) => id)).toEqual(["a", "missed", "_opt_1"]);
});

it("what was missed stands above newer messages that were loaded before it came", () => {
  const at = (id: string, minute: number) => ({ ...row(id, "ines"), createdAt: `2026-03-02T08:0${minute}:00.000Z` });
  const loaded = [at("a", 1), sending("1"), sending("2"), at("d", 4)];
  // Has no `clientRequestId`, unlike the frame in the first test: it shares only author and
  // content with `_opt_2`. Its time puts it below "c" (08:03) and above "d" (08:04).
  const own = { ...row("stored", "me"), content: "Text of _opt_2", createdAt: "2026-03-02T08:03:30.000Z" };
  const missed = [at("b", 2), at("c", 3), own, at("e", 5)];
  const { next } = missed.reduce((list, message) => receiveMessage(list.next, message), { next: loaded });
  expect(next.map(({ id }) => id)).toEqual(["a", "_opt_1", "b", "c", "stored", "d", "e"]);
});

/*
 * Checks that chunks survive changes to the list: each result is compared by identity with the
 * chunks handed in as the previous ones.
 */
import { expect, it } from "vitest";
import { sampleMessage } from "../record/testing/sample-message";
import { CHUNK_SIZE, chunkMessages } from "./message-chunks";

/**
 * 25 messages, which make chunks of 10, 10 and 5 with the keys 1, 2 and 3.
 */
const messages = Array.from({ length: 2.5 * CHUNK_SIZE }, (_, index) => sampleMessage(`m${index}`));
/**
 * 11 messages, one too many for a single new chunk.
 */
const earlier = Array.from({ length: CHUNK_SIZE + 1 }, (_, index) => sampleMessage(`e${index}`));

it("leaves the chunks alone in which nothing has changed", () => {
  const before = chunkMessages(messages, []);
  expect(before.map((chunk) => chunk.messages.length)).toEqual([CHUNK_SIZE, CHUNK_SIZE, CHUNK_SIZE / 2]);

  const appended = chunkMessages([...messages, sampleMessage("new")], before);
  expect(appended.map((chunk, index) => chunk === before[index])).toEqual([true, true, false]);

  // The new chunks take the keys 4 and 5. The old first chunk keeps its key but is a new record,
  // since a message now stands above it.
  const prepended = chunkMessages([...earlier, ...messages], before);
  const keys = prepended.map((chunk) => chunk.key);
  expect(keys.slice(2)).toEqual(before.map((chunk) => chunk.key));
  expect(new Set(keys).size).toBe(keys.length);
  expect(prepended[3]).toBe(before[1]);

  // The first chunk shrinks to 9 and takes nothing from the next.
  const deleted = chunkMessages(messages.toSpliced(1, 1), before);
  expect(deleted.map((chunk, index) => chunk === before[index])).toEqual([false, true, true]);
});

it("holds every message once and in order, even when the order has changed", () => {
  const turned = messages.toReversed();
  const chunks = chunkMessages(turned, chunkMessages(messages, []));
  expect(chunks.flatMap((chunk) => chunk.messages)).toEqual(turned);
  expect(new Set(chunks.map((chunk) => chunk.key)).size).toBe(chunks.length);
});

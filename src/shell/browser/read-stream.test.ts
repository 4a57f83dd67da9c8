/*
 * Runs `readStream` against a pretend session with one open handle and a limit of 5 bytes, and
 * checks that the handle gets closed whether the read succeeds or fails.
 */
import { expect, test } from "vitest";
import type { DevToolsSession } from "./devtools";
import { readStream } from "./read-stream";

test.each([
  ["is read to its end", ["ab", "cd"], "abcd"],
  ["is too long", ["abc", "def", "g"], "failed"],
  ["breaks off", ["a"], "failed"],
])("the browser keeps nothing of what %s", async (_case, pieces, outcome) => {
  const left = [...pieces];
  const open = new Set(["1"]);
  const answers: { [method: string]: (asked: { handle: string }) => unknown } = {
    "IO.read"() {
      const data = left.shift();
      if (data === undefined) throw new Error("Its page has ended.");
      // After "abc" and "def" the length is 6, over the limit of 5, so "g" is not asked for.
      return { data, eof: data === "cd" };
    },
    "IO.close": ({ handle }) => void open.delete(handle),
  };
  const session = { send: async (method: string, asked: { handle: string }) => answers[method]?.(asked) };
  const read = readStream(session as unknown as DevToolsSession, "1", 5);
  expect(await read.then(String, () => "failed")).toBe(outcome);
  expect([...open]).toEqual([]);
});

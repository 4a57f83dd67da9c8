/*
 * Cuts texts in the middle of code and compares what is left behind the place that `endOfOpenCode`
 * gives.
 */
import { expect, it } from "vitest";
import { endOfOpenCode } from "./end-of-open-code";

it.each([
  ["plainly", "```js\none\ntwo\n```\n"],
  ["in a quote", "> ```js\n> one\n> two\n> ```\n"],
  ["in a quote that ends first", "> ```js\n> one\n> two\n"],
  ["on the line of a list's number", "1. ```js\n   one\n\n   two\n   ```\n"],
  ["in a point of a list that ends first", "- ```js\n  one\n  two\n"],
  ["set in", "    ```js\n    one\n    two\n    ```\n"],
  ["with marks of code in it", '```python\n"""\n    ```\n    one\n    ```\n"""\n~~~\n```not closing\ntwo\n```\n'],
])("finds the end of code that stands %s", (_how, code) => {
  const text = `Look:\n${code}After`;
  // "After" follows the code directly: an end found too early would leave code before it, one too
  // late would take letters from it.
  expect(text.slice(endOfOpenCode(text, text.indexOf("one")))).toBe("After");
});

it("cuts a text where it was asked to, when no code is open there", () => {
  const text = "```js\none\n```\nAfter";
  // The first place lies behind code that has closed, the second inside a single pair of
  // backticks, which opens no block.
  expect([endOfOpenCode(text, text.indexOf("fter")), endOfOpenCode("a `b` c", 3)]).toEqual([text.indexOf("fter"), 3]);
});

import { expect, test } from "vitest";
import { excerpt } from "./messages";

test.each([
  ["**Frost** at `02:00`, see [the map](https://maps.example/a_(b)).", "Frost at 02:00, see the map."],
  ["Look: [attachment:att_1]\n- one\n- two", "Look: one two"],
  ["| a | b |\n|---|:-:|\n| 1 | 2 |", "a b 1 2"],
  ['Before [block:form]{"a": 1}[/block] after [block:open', "Before after [block:open"],
])("a message becomes one plain line: %s", (content, line) => {
  expect(excerpt(content)).toBe(line);
});

test.each(["[", "[block:x]", "[](", "[a](b", "\n", "\r", " ", "|", "- ", "`"])(
  "100,000 characters of %j hold nobody up",
  (piece) => {
    const begun = performance.now();
    excerpt(`${piece.repeat(100_000 / piece.length)}x`);
    expect(performance.now() - begun).toBeLessThan(1000);
  },
);

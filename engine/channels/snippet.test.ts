/*
 * Checks which stretch of a text snippetOf cuts out, where it puts the ellipses and which words it
 * marks.
 */
import { expect, test } from "vitest";
import { snippetOf } from "./snippet";

const filler = (word: string, count: number) => Array.from({ length: count }, (_, at) => `${word}${at}`).join(" ");

// In the third case the hit is word 61, counted from 0, so the 24 shown words start at 61 - 11 =
// 50, which is a50.
test.each([
  ["whole when it is short", "No frost tonight, Zoë.", ["frost", "zoe"], "No «frost» tonight, «Zoë»."],
  ["without what only looks alike", "A defrosted row.", ["frost"], "A defrosted row."],
  [
    "around a hit far inside",
    `${filler("a", 60)} the sensors at ${filler("b", 60)}`,
    ["sensor"],
    `…${filler("a", 60).split(" ").slice(-10).join(" ")} the «sensors» at ${filler("b", 11)}…`,
  ],
  [
    "where most of the words stand together",
    `frost ${filler("a", 60)} frost at the gate`,
    ["frost", "gate"],
    `…${filler("a", 60).split(" ").slice(-20).join(" ")} «frost» at the «gate»`,
  ],
])("shows a text %s", (_, text, wanted, snippet) => {
  expect(snippetOf(text, wanted)).toBe(snippet);
});

/*
 * Checks how two versions of a text that grew from the same base are put together. The table holds
 * the cases that merge without a clash, where `clashAt` is null; the tests after it cover a line
 * that both sides changed, and a very long text.
 */
import { expect, it } from "vitest";
import { mergeTexts } from "./merge-texts";

const plan = "one\ntwo\nthree\nfour";

it.each([
  ["changes of different lines", plan, "ONE\ntwo\nthree\nfour", "one\ntwo\nthree\nFOUR", "ONE\ntwo\nthree\nFOUR"],
  ["changes of lines side by side", plan, "one\nTWO\nthree\nfour", "one\ntwo\nTHREE\nfour", "one\nTWO\nTHREE\nfour"],
  ["the same change", plan, "one\nTWO\nthree\nfour", "one\nTWO\nthree\nfour", "one\nTWO\nthree\nfour"],
  ["what both added at the end", plan, `${plan}\nmine`, `${plan}\ntheirs`, `${plan}\ntheirs\nmine`],
  ["one addition, to which somebody added more", plan, `${plan}\n5\n6`, `${plan}\n5\n5½\n6`, `${plan}\n5\n5½\n6`],
  [
    "a blank line and a change elsewhere",
    plan,
    "ONE\ntwo\nthree\nfour",
    "one\ntwo\n\nthree\nfour",
    "ONE\ntwo\n\nthree\nfour",
  ],
  ["the first words of both", "", "mine", "theirs", "theirs\nmine"],
  ["a deletion and an addition elsewhere", plan, "one\nfour", `zero\n${plan}`, "zero\none\nfour"],
])("puts together %s", (_, base, mine, theirs, both) => {
  // All three texts share one title, so only the content is put to the test here.
  const text = (content: string) => ({ title: "Plan", content });
  expect(mergeTexts(text(base), text(mine), text(theirs))).toEqual({ text: text(both), clashAt: null });
});

it("keeps both versions of a line that both changed, and tells where", () => {
  const merged = mergeTexts(
    { title: "Plan", content: plan },
    { title: "Plan", content: "one\ntwo of mine\nthree\nfour" },
    { title: "New plan", content: "one\ntwo of theirs\nthree\nfour" },
  );
  const { title, content } = merged.text;
  // Their line comes before mine. My title equals the base, so their new one is taken.
  expect([title, content]).toEqual(["New plan", "one\ntwo of theirs\ntwo of mine\nthree\nfour"]);
  expect(merged.clashAt).toBe(content.indexOf("two of theirs"));
});

it("puts together texts of as many lines as a canvas can hold", () => {
  // A million line breaks, with one side writing at the very end and the other at the very start;
  // both words must survive.
  const lines = "\n".repeat(1_000_000);
  const text = (content: string) => ({ title: "Plan", content });
  expect(mergeTexts(text(lines), text(`${lines}mine`), text(`theirs${lines}`)).text.content).toBe(`theirs${lines}mine`);
});

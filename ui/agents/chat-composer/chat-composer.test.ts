/*
 * Checks the text rules of the message box without rendering it: which typed lines count as local
 * commands, where a picked mention and the caret end up, and which agents a text names.
 */
import { expect, it } from "vitest";
import { extractMentionSlugs, insertMention, openMention } from "./agent-mentions";
import { parseLocalCommand } from "./slash-commands";

it.each([
  ["/plan", { kind: "plan-toggle" }],
  ["  /PLAN Off ", { kind: "plan-off" }],
  ["/plan Off the grid\nby May", { kind: "plan-task", task: "Off the grid\nby May" }],
  ["/goal", { kind: "goal-status" }],
  ["/goal none", { kind: "goal-clear" }],
  ["/goal All tests pass", { kind: "goal", condition: "All tests pass" }],
  ["/new", null],
  ["/planet", null],
  ["see /plan", null],
])("reads %j as a command of the message box", (text, command) => expect(parseLocalCommand(text)).toEqual(command));

it.each([
  ["hi @al|", "hi @almanac |"],
  ["hi @al| and thanks", "hi @almanac |and thanks"],
  ["hello|", "hello @almanac |"],
  ["|", "@almanac |"],
  ["one |two", "one @almanac |two"],
])("puts a mention where the user writes: %j", (before, after) => {
  const caret = before.indexOf("|");
  const next = insertMention(before.replace("|", ""), caret, "almanac");
  expect(`${next.text.slice(0, next.caret)}|${next.text.slice(next.caret)}`).toBe(after);
});

it("knows who is named, and what is being named", () => {
  const agents = ["almanac", "porter"].map((slug) => ({ id: slug, slug, name: slug }));
  expect(extractMentionSlugs("@porter, @ann and @almanac: ask @porter", agents)).toEqual(["porter", "almanac"]);
  expect([openMention("ask @al", 7), openMention("ask @al now", 11), openMention("ask @", 5)]).toEqual([
    "al",
    null,
    "",
  ]);
});

/*
 * Pins down three text helpers with tables of inputs and outcomes: the words for a block action,
 * the check for content beyond Markdown, and the grouping of messages by task. The grouping cases
 * go through `groupsOf`, which packs run borders and counts into short strings.
 */
import { expect, it } from "vitest";
import { blockActionText } from "./block-action-text";
import { groupMessagesByTaskKey } from "./task-groups";
import { holdsObjects } from "./text-kind";

it.each([
  ["submit", { _blockId: "b", street: "Kellerweg", mast: "" }, "street: Kellerweg"],
  ["submit", { _blockId: "b", mast: undefined }, ""],
  ["compare", {}, "compare"],
  ["compare", { d: "a.example" }, "compare (d: a.example)"],
  ["save", { d: "a.example" }, ""],
])("says what %s means: %j", (action, values, text) => expect(blockActionText(action, values)).toBe(text));

it.each([
  ["TASK-3 is open", true, true],
  ["TASK-3 is open", false, false],
  ["See https://boards.example/?task=tsk_12345678", true, true],
  ["See [it](qor://run/run_1)", false, true],
  ["<antArtifact type='x'>", false, true],
  ["@media and #fff", true, false],
])("finds what is more than Markdown in %j", (text, hasTasks, holds) =>
  expect(holdsObjects(text, hasTasks)).toBe(holds),
);

/** Shows each message as its count, with "[" where a run begins and "]" where it ends. */
const groupsOf = (...texts: string[]) => {
  const messages = texts.map((text, index) => ({
    key: String(index),
    role: text.startsWith("u:") ? ("user" as const) : ("assistant" as const),
    text,
  }));
  const groups = groupMessagesByTaskKey(messages);
  return messages.map(({ key }) => {
    const group = groups.get(key);
    return group ? `${group.start ? "[" : ""}${group.count}${group.end ? "]" : ""}` : "";
  });
};

it("joins messages about one task, with the question before the first answer", () => {
  expect(groupsOf("u: open one", "TASK-3 done", "u: and TASK-3?")).toEqual(["[3", "3", "3]"]);
  // The middle reply names no task and splits the run: both others count 2, yet each starts and
  // ends a run of its own.
  expect(groupsOf("TASK-5 started", "ok", "TASK-5 done")).toEqual(["[2]", "", "[2]"]);
  // Only capitals match, so "task-9" stays out; the 2 comes from the answer and the question that
  // takes over its key.
  expect(groupsOf("u: hi", "TASK-9", "task-9")).toEqual(["[2", "2]", ""]);
  expect(groupsOf("hi", "TASK-9")).toEqual(["", ""]);
});

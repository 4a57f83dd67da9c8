/*
 * Checks the plain functions behind tool calls through the folder's index: the sentence for a
 * failed turn, the task id found in a result, the work objects of an envelope and the title of a
 * tool name.
 */
import { expect, it } from "vitest";
import { crewlineTaskIdFromToolResult } from "../../crewline";
import { parseEntityEnvelope, sendFailureText, toolTitleCase } from ".";

// "overloaded, quota" fits two rules and gets the earlier one. A text that starts with "<" after
// trimming is taken as a page before its 401 is looked at. In the last case "a b" and 237 letters
// make up the limit of 240.
it.each([
  ["HTTP 429", "The AI service is rate-limited right now. Please try again in a moment."],
  ["overloaded, quota", "The AI service is rate-limited right now. Please try again in a moment."],
  ["Token EXPIRED", "Your session may have expired — try signing in again."],
  ["\n<html>401 Bad gateway", "The request failed before a reply was produced. Please try again."],
  ["  \n", "The request failed before a reply was produced. Please try again."],
  [`a\n\n b${"x".repeat(300)}`, `a b${"x".repeat(237)}`],
])("says why a turn failed: %j", (error, sentence) => expect(sendFailureText(error)).toBe(sentence));

// An id in an address wins over the taskId field, and a result of web_fetch names no task even
// with such a field.
it.each([
  ["task_create", { taskId: "tsk_12345" }, "tsk_12345"],
  ["task_comment", { id: "short", data: { task: { id: "tsk_67890" } } }, "tsk_67890"],
  ["task_get", { url: "https://boards.example/b?task=tsk_11111", taskId: "tsk_22222" }, "tsk_11111"],
  ["task_get", 'see ?task=tsk_33333 "x"', "tsk_33333"],
  ["web_fetch", { taskId: "tsk_12345" }, null],
])("finds the task of a call of %s", (tool, result, id) => expect(crewlineTaskIdFromToolResult(tool, result)).toBe(id));

it("shows up to three pieces of work that a tool names, and only tasks of tools from outside", () => {
  const entity = (type: string, id: string, refId = id) => ({
    type,
    ref: { type, id: refId },
    url: `qor://${type}/${id}`,
  });
  const result = (...entities: object[]) => ({ entity_envelope: { schema: "ToolEntityEnvelope@1", entities } });
  const ids = (name: string, ...entities: object[]) =>
    parseEntityEnvelope(result(...entities), name).map(({ id }) => id);
  const many = Array.from({ length: 25 }, (_, index) => entity("task", `TASK-${index + 1}`));
  expect(ids("find", ...many)).toEqual(["TASK-1", "TASK-2", "TASK-3"]);
  // The run is dropped because its ref names another id, and the two spellings of TASK-1 count as
  // one.
  expect(ids("find", entity("run", "run_1", "run_2"), entity("task", "TASK-1"), entity("task", "task-1"))).toEqual([
    "TASK-1",
  ]);
  expect(ids("mcp_tracker_create", entity("run", "run_1"), entity("task", "TASK-4"))).toEqual(["TASK-4"]);
  expect(parseEntityEnvelope("text", "find")).toEqual([]);
});

// A hyphen is no word character, so both halves get a capital and the hyphen stays.
it("titles a tool", () =>
  expect([toolTitleCase("web_fetch"), toolTitleCase("list-files")]).toEqual(["Web Fetch", "List-Files"]));

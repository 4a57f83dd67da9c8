/*
 * Checks the steps around the dialog that need no rendering: from task to form and back to the
 * fields sent, the origin line of a task made from a message, and the list of assignees.
 */
import { expect, it } from "vitest";
import { assigneeOptions, type EditedTask, messageTaskDescription, taskFieldsOf, taskFormOf } from ".";

const TASK: EditedTask = {
  title: "Probe 14",
  description: "Replace it",
  status: "in the field",
  priority: "high",
  storyPoints: 3,
  dueDate: "2026-04-20T00:00:00Z",
  assignedAgentId: "a1",
  owner: { id: "u1" },
};

it("sends of an edited task only what was changed, and clears what was emptied", () => {
  const form = taskFormOf(TASK, {});
  expect(form).toMatchObject({ storyPoints: "3", dueDate: "2026-04-20", ownerId: "u1" });
  const emptied = { ...form, description: " ", storyPoints: "", dueDate: "", assignedAgentId: "", ownerId: "" };
  // Going through JSON drops keys that are undefined, so what is left is what a request body would
  // hold. Status is missing because it equals the task's, while null stays and clears the field.
  expect(JSON.parse(JSON.stringify(taskFieldsOf(emptied, TASK)))).toEqual({
    title: "Probe 14",
    priority: "high",
    dueDate: null,
    assignedAgentId: null,
    ownerId: null,
  });
});

it("leaves to the server what a new task does not say", () => {
  const form = taskFormOf(undefined, { defaultTitle: " Probe 14 " });
  // The form holds text, so "0" counts as filled in and is sent as the number 0.
  const sent = JSON.parse(JSON.stringify(taskFieldsOf({ ...form, storyPoints: "0" }, undefined, "b1")));
  expect(sent).toEqual({ title: "Probe 14", status: "todo", priority: "medium", storyPoints: 0, boardId: "b1" });
});

// A reply names its parent as the origin, and a message without a parent names itself. The last
// two texts already have an origin and stay as they are.
it.each([
  ["Text \n", { id: "cmsg_2", parentId: "cmsg_1" }, "Text\n\norigin: lab/cmsg_1"],
  [undefined, { id: "cmsg_2", parentId: null }, "origin: lab/cmsg_2"],
  ["origin: #office/cmsg_9", { id: "cmsg_2", parentId: null }, "origin: #office/cmsg_9"],
  [
    "origin: qor://agent/almanac/conversation/c1",
    { id: "cmsg_2", parentId: null },
    "origin: qor://agent/almanac/conversation/c1",
  ],
])("names the thread that a task comes from (%#)", (text, message, expected) => {
  expect(messageTaskDescription(text, "lab", message)).toBe(expected);
});

it("offers an agent that cannot take a task only to the task that it has", () => {
  const base = { name: "Solder", status: "offline", agentType: "agent" };
  const off = { ...base, id: "a1", assignable: false, nonAssignableReason: "no_runtime" };
  // An agent that says nothing of being assignable can be chosen, and a missing status adds
  // nothing to its label.
  const ready = { ...base, id: "a2", status: undefined, assignable: undefined, nonAssignableReason: null };
  expect(assigneeOptions([off, ready], "").slice(1)).toEqual([
    { value: "a1", label: "Solder · offline · no runtime", disabled: true },
    { value: "a2", label: "Solder", disabled: false },
  ]);
  // The same agent that was disabled above stays open to the task it is already assigned to.
  expect(assigneeOptions([off], "a1")[1]?.disabled).toBe(false);
  expect(assigneeOptions([ready], "gone").at(-1)).toEqual({
    value: "gone",
    label: "No longer a member",
    disabled: true,
  });
});

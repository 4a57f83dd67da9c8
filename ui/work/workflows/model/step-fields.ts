/*
 * Maps each type of step to the fields its node stores, every field being a pair of functions:
 * write puts the step's value into the node's data, and read fills the step from stored data. The
 * helpers build such pairs and differ in what they do with a missing, empty or unfit value.
 * stepsToGraph runs the writes in table order, so a later field may overwrite an earlier one. A
 * key that is written here also belongs in FLOW_NODE_DATA_KEYS, or it would count as unknown and
 * be carried along besides.
 */
import { isRecord } from "@shared/is-record";
import type { FlowNodeData } from "./flow";
import type { FlowStep, StepText } from "./flow-step";
import { parseJsonObjectText } from "./json-object-text";
import { ASSIGNEE_TYPES, CONTEXT_SHARING_MODES } from "./node-types";

/** One field of a type, both ways: from a step into a node's data, and from there into a step. */
interface StepField {
  write: (step: FlowStep, data: FlowNodeData) => void;
  read: (data: FlowNodeData, step: FlowStep) => void;
}

/**
 * Zero and false are not blank; a text of spaces is. Both validators use this too, so a change
 * here shifts what can be saved.
 */
export const isBlank = (value: unknown): boolean =>
  value === undefined || value === null || (typeof value === "string" && value.trim() === "");

/** Always there, though maybe empty. */
const text = (key: StepText, readFrom: (data: FlowNodeData) => unknown = (data) => data[key]): StepField => ({
  write: (step, data) => {
    data[key] = step[key] ?? "";
  },
  read: (data, step) => {
    // readFrom may look under another key, but write uses only `key`: an expression found as a
    // condition is stored as an expression from then on.
    const value = readFrom(data);
    step[key] = typeof value === "string" ? value : "";
  },
});

const readIfText = (key: StepText) => (data: FlowNodeData, step: FlowStep) => {
  const value = data[key];
  if (typeof value === "string") step[key] = value;
};

/** Left out of the node until the step has one; an empty text counts. */
const textIfSet = (key: StepText): StepField => ({
  write: (step, data) => {
    if (step[key] !== undefined) data[key] = step[key];
  },
  read: readIfText(key),
});

/**
 * Unlike textIfSet, this also leaves out an empty text or one of spaces, so clearing the field in
 * a step takes the key out of what is written.
 */
const textIfFilled = (key: StepText): StepField => ({
  write: (step, data) => {
    if (!isBlank(step[key])) data[key] = step[key];
  },
  read: readIfText(key),
});

const choice = (
  key: StepText,
  otherwise: string,
  read: (stored: string) => string = (stored) => stored,
): StepField => ({
  write: (step, data) => {
    // `||` rather than `??`, so an emptied choice gets the default as well.
    data[key] = step[key] || otherwise;
  },
  read: (data, step) => {
    const stored = data[key];
    // The default replaces only what isn't text. Stored text goes through `read`, which turns
    // "post" into "POST" for a method; without a `read` of its own, a choice keeps unknown text as
    // it is.
    step[key] = typeof stored === "string" ? read(stored) : otherwise;
  },
});

/** An object in the node, and its JSON text in the step. */
const jsonObject = (key: string, textKey: StepText): StepField => ({
  write: (step, data) => {
    // A text that holds no object is stored as {} without an error, so validateLinearFlow has to
    // report it before the step is written.
    data[key] = parseJsonObjectText(step[textKey] ?? "");
  },
  read: (data, step) => {
    step[textKey] = JSON.stringify(data[key] ?? {}, null, 2);
  },
});

const isOneOf = (choices: readonly string[], value: unknown): value is string =>
  typeof value === "string" && choices.includes(value);

const assigneeType: StepField = {
  write: (step, data) => {
    // The type is written only along with an assignee, so clearing assign_to drops both.
    if (!isBlank(step.assign_to) && step.assign_type) data["assign_type"] = step.assign_type;
  },
  read: (data, step) => {
    const stored = data["assign_type"];
    // An unknown type leaves the step without one, and needsAssigneeType then asks for a choice if
    // an assignee is set.
    if (isOneOf(ASSIGNEE_TYPES, stored)) step.assign_type = stored;
  },
};

const maxDepth: StepField = {
  write: (step, data) => {
    // Only a missing depth becomes 3. A 0 or 2.5 is written as it stands and is left to
    // needsWholeDepth.
    data["max_depth"] = step.max_depth ?? 3;
  },
  read: (data, step) => {
    const stored = data["max_depth"];
    if (typeof stored === "number") step.max_depth = stored;
  },
};

const trigger: StepField = {
  write: (step, data) => {
    if (step.trigger) data["trigger"] = step.trigger;
  },
  read: (data, step) => {
    const stored = data["trigger"];
    // The step holds the stored object itself, not a copy, so changing it in place would change
    // the node's data too.
    if (isRecord(stored) && typeof stored["type"] === "string") step.trigger = stored;
  },
};

/**
 * Left out of the node when blank, yet read as "" when missing, so an opened step has a text here
 * either way.
 */
const evidence: StepField = { ...textIfFilled("evidence"), read: text("evidence").read };

/** The fields of each type, in the order in which a node holds them. */
export const STEP_FIELDS: ReadonlyMap<string, readonly StepField[]> = new Map([
  ["start", [trigger]],
  ["message", [text("prompt")]],
  ["condition", [text("condition")]],
  // Flows from before the expression had a name of its own hold it as their condition.
  ["expression_branch", [text("expression", (data) => data["expression"] ?? data["condition"])]],
  ["evaluate_goal", [text("goal"), evidence]],
  ["tool_call", [text("tool_name"), jsonObject("tool_args", "tool_args_text")]],
  [
    "http_request",
    [
      text("url"),
      choice("method", "GET", (stored) => stored.toUpperCase()),
      jsonObject("headers", "headers_text"),
      textIfSet("body_template"),
    ],
  ],
  [
    "create_task",
    [
      text("channel_id"),
      text("title"),
      textIfSet("description"),
      choice("task_priority", "medium"),
      textIfFilled("assign_to"),
      assigneeType,
    ],
  ],
  ["post_message", [text("channel_id"), text("post_content"), textIfFilled("parent_id")]],
  ["ask_user", [text("prompt"), textIfFilled("channel_id")]],
  ["claude_code", [text("prompt"), text("channel_id")]],
  [
    "delegate",
    [
      text("child_agent_id"),
      textIfSet("delegate_message"),
      choice("context_sharing", "none", (stored) => (isOneOf(CONTEXT_SHARING_MODES, stored) ? stored : "none")),
      maxDepth,
    ],
  ],
  ["handoff", [text("reason"), choice("priority", "medium")]],
  ["run_loop", [text("loop_id"), textIfFilled("loop_version")]],
]);

/** The keys that the linear form knows; all others are carried along as they are. */
export const FLOW_NODE_DATA_KEYS: ReadonlySet<string> = new Set([
  "label",
  "prompt",
  "condition",
  "expression",
  "goal",
  "evidence",
  "tool_name",
  "tool_args",
  "url",
  "method",
  "headers",
  "body_template",
  "channel_id",
  "title",
  "description",
  "task_priority",
  "assign_to",
  "assign_type",
  "post_content",
  "parent_id",
  "child_agent_id",
  "delegate_message",
  "context_sharing",
  "max_depth",
  "reason",
  "priority",
  "loop_id",
  "loop_version",
  "trigger",
]);

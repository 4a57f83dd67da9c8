/*
 * Checks a list of steps before it is saved and returns the problems as texts, numbered from 1 for
 * the reader. Each step first goes through the label rule and then through those of its type, so
 * one step can give several texts. The rules read the step's own fields, such as headers_text,
 * before writing turns them into node data.
 */
import type { FlowStep, StepText } from "./flow-step";
import { jsonObjectProblem } from "./json-object-text";
import { isBlank } from "./step-fields";

/** The texts of what is wrong with a step. */
type Rule = (step: FlowStep) => string[];

const needs =
  (key: StepText, text: string): Rule =>
  (step) =>
    isBlank(step[key]) ? [text] : [];

/**
 * The set is made anew for each step, so two steps may use the same labels. With "Yes", " " and
 * "yes ", the second is reported as empty and the third as a repeat of the first.
 */
const branchesNeedLabels: Rule = ({ branches = [] }) => {
  const known = new Set<string>();
  return branches.flatMap(({ label }) => {
    const name = label.trim();
    if (!name) return ["every branch needs a non-empty label."];
    const key = name.toLowerCase();
    if (known.has(key)) return [`branch label "${name}" is duplicated — labels must be unique.`];
    known.add(key);
    return [];
  });
};

const needsJsonObject =
  (key: StepText, name: string): Rule =>
  (step) => {
    // A missing or blank text passes, since it stands for an object without fields. "[]" can be
    // read but is no object, so it gets the second text.
    const problem = jsonObjectProblem(step[key] ?? "");
    if (!problem) return [];
    return [problem === "unreadable" ? `${name} is not valid JSON.` : `${name} must be a JSON object.`];
  };

const needsAssigneeType: Rule = ({ assign_to, assign_type }) =>
  !isBlank(assign_to) && !assign_type ? ["choose an assignee type (user/agent) when an assignee id is set."] : [];

/**
 * A missing depth is fine because 3 is stored for it. 0, 2.5 and NaN are refused.
 */
const needsWholeDepth: Rule = ({ max_depth }) =>
  max_depth !== undefined && !(Number.isInteger(max_depth) && max_depth >= 1)
    ? ["max depth must be a positive integer."]
    : [];

const RULES: ReadonlyMap<string, readonly Rule[]> = new Map([
  ["message", [needs("prompt", "message prompt is required.")]],
  ["condition", [needs("condition", "condition expression is required."), branchesNeedLabels]],
  ["expression_branch", [needs("expression", "branch expression is required."), branchesNeedLabels]],
  ["evaluate_goal", [needs("goal", "goal (the success criterion) is required."), branchesNeedLabels]],
  ["http_request", [needs("url", "request URL is required."), needsJsonObject("headers_text", "headers")]],
  [
    "create_task",
    [
      needs("channel_id", "target channel id is required."),
      needs("title", "task title is required."),
      needsAssigneeType,
    ],
  ],
  [
    "post_message",
    [needs("channel_id", "target channel id is required."), needs("post_content", "message content is required.")],
  ],
  ["ask_user", [needs("prompt", "a question/prompt is required.")]],
  [
    "claude_code",
    [
      needs("prompt", "a task/prompt for Claude Code is required."),
      needs("channel_id", "a channel id is required (the hub replies through it)."),
    ],
  ],
  ["delegate", [needs("child_agent_id", "child agent id is required."), needsWholeDepth]],
  ["tool_call", [needs("tool_name", "tool name is required."), needsJsonObject("tool_args_text", "tool args")]],
  ["handoff", [needs("reason", "handoff reason is required.")]],
  ["run_loop", [needs("loop_id", "a loop id is required (the Wendrel card to run).")]],
]);

/**
 * Runs for every step, also for types without an entry in RULES, such as start and end.
 */
const needsLabel: Rule = ({ label }) => (isBlank(label) ? ["label is required."] : []);

/** What keeps a list of steps from being saved. */
export function validateLinearFlow(steps: readonly FlowStep[]): string[] {
  if (steps.length === 0) return ["Flow has no steps."];
  // An empty label gives way to the type in the prefix, as in "Step 1 (start)", so the step can
  // still be found.
  return steps.flatMap((step, position) =>
    [needsLabel, ...(RULES.get(step.type) ?? [])].flatMap((rule) =>
      rule(step).map((text) => `Step ${position + 1} (${step.label || step.type}): ${text}`),
    ),
  );
}

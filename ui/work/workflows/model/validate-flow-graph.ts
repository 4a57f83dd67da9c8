/*
 * Checks a graph before it is saved and returns the problems as texts, with an empty list meaning
 * that none were found. Edges are grouped by source, and each node's data and outgoing labels are
 * then handed to the rules of its type. Rules are small functions without state, built by the
 * helpers, and their order in the table is the order of the texts.
 */
import { edgesBySource, type FlowEdge, type FlowNode, type FlowNodeData, nodeDataOf, nodeNameOf } from "./flow";
import { jsonObjectProblem } from "./json-object-text";
import { DAG_NODE_TYPES } from "./node-types";
import { isBlank } from "./step-fields";

/** The texts of what is wrong with a node, whose outgoing edges have these labels, trimmed and in lower case. */
type Rule = (data: FlowNodeData, labels: readonly string[]) => string[];

const needs =
  (key: string, text: string): Rule =>
  (data) =>
    isBlank(data[key]) ? [text] : [];

const needsEdges =
  (text: string): Rule =>
  (_data, labels) =>
    labels.length === 0 ? [text] : [];

/**
 * One label out of the list is enough, and "Yes" counts since labels arrive in lower case.
 */
const needsVerdict =
  (verdicts: readonly string[], text: string): Rule =>
  (_data, labels) =>
    labels.some((label) => verdicts.includes(label)) ? [] : [text];

const needsUniqueLabels =
  (demand: string): Rule =>
  (_data, labels) => {
    // Keeps a label that has already stood further up; for a, a, a that is the second and the
    // third, and the set names it once. Empty labels are passed over here, and for a condition
    // needsLabels reports them.
    const repeated = new Set(labels.filter((label, at) => label && labels.indexOf(label) < at));
    return repeated.size > 0 ? [`duplicate edge labels (${[...repeated].join(", ")}) — ${demand}`] : [];
  };

/**
 * `??` falls back to the condition only when the expression is missing; an expression emptied to
 * "" is reported even if a condition is there.
 */
const needsExpression: Rule = ({ expression, condition }) =>
  isBlank(expression ?? condition) ? ["branch needs a condition expression."] : [];

const needsLabels: Rule = (_data, labels) =>
  labels.includes("") ? ["every condition edge needs a non-empty label (the model picks by label)."] : [];

const needsAssigneeType: Rule = ({ assign_to, assign_type }) =>
  !isBlank(assign_to) && isBlank(assign_type)
    ? ["choose an assignee type (user/agent) when an assignee id is set."]
    : [];

/**
 * Looks at the JSON text under tool_args_text, not at tool_args. A node without that text passes.
 */
const needsToolArgs: Rule = ({ tool_args_text: text }) => {
  const problem = typeof text === "string" ? jsonObjectProblem(text) : null;
  if (!problem) return [];
  return [problem === "unreadable" ? "tool args is not valid JSON." : "tool args must be a JSON object."];
};

const RULES: ReadonlyMap<string, readonly Rule[]> = new Map([
  [
    "expression_branch",
    [
      needsExpression,
      needsEdges("branch has no outgoing edges — add a true edge and a false edge."),
      needsUniqueLabels("branch labels must be unique."),
    ],
  ],
  [
    "evaluate_goal",
    [
      needs("goal", "evaluate_goal needs a goal (the success criterion)."),
      needsVerdict(["met", "true", "yes"], `evaluate_goal needs a "met" out-edge.`),
      needsVerdict(
        ["not-met", "not_met", "false", "no"],
        `evaluate_goal needs a "not-met" out-edge (wire it back to retry).`,
      ),
      needsUniqueLabels("must be unique."),
    ],
  ],
  [
    "condition",
    [
      needs("condition", "condition needs a prompt describing the branches."),
      needsEdges("condition has no outgoing edges — add one labeled edge per branch."),
      needsLabels,
      needsUniqueLabels("must be unique."),
    ],
  ],
  [
    "create_task",
    [
      needs("channel_id", "create_task needs a target channel id."),
      needs("title", "create_task needs a task title."),
      needsAssigneeType,
    ],
  ],
  [
    "post_message",
    [
      needs("channel_id", "post_message needs a target channel id."),
      needs("post_content", "post_message needs message content."),
    ],
  ],
  ["ask_user", [needs("prompt", "ask_user needs a question/prompt.")]],
  [
    "claude_code",
    [
      needs("prompt", "claude_code needs a task/prompt."),
      needs("channel_id", "claude_code needs a channel id (the hub replies through it)."),
    ],
  ],
  ["delegate", [needs("child_agent_id", "delegate needs a child agent id.")]],
  ["tool_call", [needs("tool_name", "tool_call needs a tool name."), needsToolArgs]],
  ["handoff", [needs("reason", "handoff needs a reason.")]],
  ["run_loop", [needs("loop_id", "run_loop needs a loop id (the Wendrel card to run).")]],
]);

/** What keeps a graph from being saved. */
export function validateFlowGraph(nodes: readonly FlowNode[], edges: readonly FlowEdge[]): string[] {
  const outgoing = edgesBySource(edges);
  return nodes.flatMap((node) => {
    const prefix = `Node "${nodeNameOf(node)}"`;
    // Such a node gets this one text and its other rules aren't run. `parallel` ends up here
    // because it has no palette name and so isn't in DAG_NODE_TYPES.
    if (!DAG_NODE_TYPES.includes(node.type)) {
      return [`${prefix}: type "${node.type}" can't run in DAG mode — use linear mode for the parallel node.`];
    }
    // An edge without a label counts as "", which lets needsLabels find it.
    const labels = (outgoing.get(node.id) ?? []).map(({ label = "" }) => label.trim().toLowerCase());
    // Types without an entry, such as start, message or http_request, pass with no texts.
    return (RULES.get(node.type) ?? []).flatMap((rule) =>
      rule(nodeDataOf(node), labels).map((text) => `${prefix}: ${text}`),
    );
  });
}

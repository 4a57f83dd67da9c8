/** What each type of node is called: as a step, and in the list of nodes to add. `parallel` comes only from stored flows. */
const NAMES: readonly [type: string, step: string, palette?: string][] = [
  ["start", "Start", "Start"],
  ["message", "Message", "Message (LLM)"],
  ["http_request", "HTTP Request", "HTTP request"],
  ["expression_branch", "Branch (expression)", "Branch (if/else)"],
  ["evaluate_goal", "Evaluate Goal", "Evaluate goal (verify)"],
  ["condition", "Condition", "Condition (LLM)"],
  ["create_task", "Create Task", "Create task"],
  ["post_message", "Post Message", "Post message"],
  ["ask_user", "Ask User", "Ask user (pause)"],
  ["claude_code", "Claude Code", "Claude Code (pause)"],
  ["delegate", "Delegate", "Delegate to agent"],
  ["tool_call", "Tool Call", "Tool call"],
  ["handoff", "Handoff", "Handoff (to human)"],
  ["run_loop", "Run Loop", "Run loop (Wendrel)"],
  ["parallel", "Parallel"],
  ["end", "End", "End"],
];

export const FLOW_NODE_TYPES: ReadonlyMap<string, string> = new Map(NAMES.map(([type, step]) => [type, step]));

export const DAG_NODE_LABELS: ReadonlyMap<string, string> = new Map(
  NAMES.flatMap(([type, , palette]) => (palette ? [[type, palette]] : [])),
);

export const DAG_NODE_TYPES: readonly string[] = [...DAG_NODE_LABELS.keys()];

export const LINEAR_STEP_TYPES: readonly string[] = [
  "start",
  "message",
  "condition",
  "expression_branch",
  "evaluate_goal",
  "tool_call",
  "http_request",
  "create_task",
  "post_message",
  "ask_user",
  "claude_code",
  "delegate",
  "handoff",
  "run_loop",
  "end",
];

/** The labels that a branching step begins with. The model reads those of a condition, so any will do there. */
export const BRANCH_LABELS: ReadonlyMap<string, readonly string[]> = new Map([
  ["condition", ["yes", "no"]],
  ["expression_branch", ["true", "false"]],
  ["evaluate_goal", ["met", "not-met"]],
]);

export const isBranching = (type: string): boolean => BRANCH_LABELS.has(type);

/** A run that stands still until somebody answers; the engine runs it only on its durable lane. */
export const isPausing = ({ type }: { type: string }): boolean => type === "ask_user" || type === "claude_code";

export const HTTP_METHODS = ["GET", "POST", "PUT", "PATCH", "DELETE", "HEAD"] as const;
export const TASK_PRIORITIES = ["low", "medium", "high", "urgent"] as const;
export const ASSIGNEE_TYPES = ["user", "agent"] as const;
export const CONTEXT_SHARING_MODES = ["none", "summary", "full"] as const;

/** What a field of a step or node is called, for those who can't see its place. */
const LABELS: Readonly<Record<string, string>> = {
  prompt: "Prompt",
  condition: "Condition",
  expression: "Expression",
  goal: "Goal",
  evidence: "Evidence",
  tool_name: "Tool name",
  tool_args_text: "Tool arguments",
  url: "URL",
  method: "Method",
  headers_text: "Headers",
  body_template: "Body",
  channel_id: "Channel",
  title: "Title",
  description: "Description",
  task_priority: "Priority",
  assign_to: "Assignee",
  assign_type: "Assignee type",
  post_content: "Message",
  parent_id: "Parent message",
  child_agent_id: "Agent",
  delegate_message: "Message",
  context_sharing: "Shared context",
  max_depth: "Delegation depth",
  reason: "Reason",
  priority: "Priority",
  loop_id: "Loop",
  loop_version: "Loop version",
};

export const fieldLabel = (key: string): string => LABELS[key] ?? key;

interface Spec {
  /** The name of the value, as a node's data has it. */
  key: string;
  title?: string;
  /** Left out while it has no use. */
  isShown?: (values: FieldValues) => boolean;
}

/** One line, or as many as `rows` says. */
export interface TextSpec extends Spec {
  kind: "text";
  placeholder: string;
  rows?: number;
  mono?: boolean;
  /** Said while the text is no JSON object. */
  jsonError?: string;
  /** What there is to choose from, by its id. */
  suggests?: "channels" | "agents";
}

export interface ChoiceSpec extends Spec {
  kind: "choice";
  choices: readonly string[];
  /** Shown while nothing is stored. */
  otherwise?: string;
  /** The entry that stands for no choice. */
  none?: string;
  textOf?: (choice: string) => string;
}

export interface NumberSpec extends Spec {
  kind: "number";
  placeholder: string;
  otherwise: number;
}

export type FieldSpec = TextSpec | ChoiceSpec | NumberSpec;

/** Fields in a list stand beside each other. */
export type FieldRow = FieldSpec | readonly FieldSpec[];

export type FieldValues = Readonly<Record<string, unknown>>;

type TextOptions = Omit<TextSpec, "kind" | "key" | "placeholder">;

export const text = (key: string, placeholder: string, options: TextOptions = {}): TextSpec => ({
  kind: "text",
  key,
  placeholder,
  ...options,
});

export const choice = (
  key: string,
  choices: readonly string[],
  options: Omit<ChoiceSpec, "kind" | "key" | "choices"> = {},
): ChoiceSpec => ({ kind: "choice", key, choices, ...options });

/** A request without a method is a GET, and those have no body. */
export const hasBody = ({ method }: FieldValues): boolean => Boolean(method) && method !== "GET" && method !== "HEAD";

export const maxDepth: NumberSpec = {
  kind: "number",
  key: "max_depth",
  placeholder: "max depth",
  title: "Delegation depth limit",
  otherwise: 3,
};

export const LOOP_WARNING =
  "Recommendation-only: the loop is Mode-A gated — its output is a suggested prompt, never an auto-action.";

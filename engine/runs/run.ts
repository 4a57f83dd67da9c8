export type RunStatus =
  "running" | "waiting" | "awaiting_input" | "completed" | "failed" | "timeout" | "canceled" | "handoff";

export type Phase =
  "planning" | "researching" | "editing" | "testing" | "browser" | "verification" | "waiting" | "other";

export interface PlanStep {
  step_number: number;
  title: string;
  status: "pending" | "running" | "done" | "failed" | "skipped";
  started_at?: string;
  ended_at?: string;
  duration_ms?: number;
}

export interface Criterion {
  idx: number;
  criterion: string;
  status: "met" | "unmet" | "skipped" | "pending";
  note?: string;
}

export interface PendingEffect {
  tool: string;
  tool_call_id: string;
}

/** One execution of an agent, from what set it off to its end. */
export interface Run {
  id: string;
  agent_id: string;
  agent_name: string;
  execution_type: "chat" | "channel" | "task" | "flow";
  status: RunStatus;
  /** Null when nobody set it off in person. */
  started_by: string | null;
  channel_id: string | null;
  conversation_id: string | null;
  /** The task on the boards that it works on. */
  task_id?: string;
  /** The workflow whose steps it takes. */
  flow_id?: string;
  goal?: string;
  /** The message that called the agent, or that it went on with. In a channel its words, as they are now, are the input. */
  message_id?: string;
  input_text: string;
  created_at: string;
  completed_at?: string;
  last_activity_at: string;
  total_steps: number;
  tokens_input: number;
  tokens_output: number;
  error?: string;
  end_reason?: "client_aborted" | "user_cancelled" | "interrupted" | "timeout";
  plan: PlanStep[];
  criteria: Criterion[];
  /** Whether a run with unmet criteria may not count as done. */
  enforces_criteria?: boolean;
  /** What a stopped run left under way. */
  effects?: { pending: PendingEffect[]; settlements: (PendingEffect & { outcome: "success" | "failure" })[] };
}

export interface RunStep {
  id: string;
  kind: "step" | "approval" | "done_check";
  step_number: number;
  step_type: string;
  tool_name?: string;
  tool_args?: Record<string, unknown>;
  status: "running" | "awaiting_input" | "success" | "failed" | "skipped";
  phase: Phase;
  at: string;
  decided_at?: string;
  duration_ms?: number;
  tokens?: { input: number; output: number };
  output_text?: string;
}

const endedStatuses: RunStatus[] = ["completed", "failed", "timeout", "canceled", "handoff"];
export const hasEnded = ({ status }: Pick<Run, "status">): boolean => endedStatuses.includes(status);

/** Whether somebody still works on it, or has to answer. */
export const isOpenStep = ({ status }: RunStep): boolean => status === "running" || status === "awaiting_input";

import type { Answer, Question, ToolOutcome } from "../agents/agent-mind";

/** How far the mission itself is; what its tasks are at shows in its status. */
export type Phase = "queued" | "planning" | "working" | "paused" | "completed" | "failed" | "cancelled";

export interface Criterion {
  id: string;
  text: string;
  requires_artifact: boolean;
}

/** What a mission waits for. */
export interface Wait {
  /** A UUID: pages answer nothing else. */
  id: string;
  task_id: string;
  run_id: string;
  asked_at: string;
  question: string;
  /** The approval behind it. */
  approval_id?: string;
  /** What an agent asked. */
  asked?: Question;
}

/** What came of a step that must not happen again when the task is taken up anew. */
export interface Settled {
  step: string;
  outcome: ToolOutcome | Answer | string;
}

export interface MissionTask {
  /** On the boards. */
  id: string;
  capability: string;
  acceptance_criteria: string[];
  /** The id of the criterion that it serves. */
  criterion: string | null;
  state: "todo" | "working" | "done" | "blocked";
  /** A person does it: it is done once they have closed it on the boards. */
  by_person?: boolean;
  /** Its runs, the first one first. */
  runs: string[];
  settled: Settled[];
  blocker?: {
    code: string;
    category: string;
    reason: string;
    since: string;
    owner?: { role: string; agent_id?: string };
  };
}

export interface Mission {
  id: string;
  owner_id: string;
  conversation_id: string;
  title: string;
  goal: string;
  phase: Phase;
  /** Rises with each change of the phase, the plan or the constraints. */
  revision: number;
  plan: { revision: number; reason: string | null };
  criteria: Criterion[];
  constraints: { seq: number; kind: string; text: string; created_at: string }[];
  tasks: MissionTask[];
  waits: Wait[];
  /** Those that were answered, for who comes too late. */
  answered: { id: string; at: string }[];
  /** What all of its tasks need, where a repeat says so. */
  runner: string | null;
  /** The run that it came from. */
  trace_id: string | null;
  operator_summary: string;
  evidence: string[];
  event_seq: number;
  created_at: string;
  updated_at: string;
}

export const hasEnded = ({ phase }: Pick<Mission, "phase">): boolean =>
  phase === "completed" || phase === "failed" || phase === "cancelled";

export const isDone = ({ tasks }: Pick<Mission, "tasks">): boolean =>
  tasks.length > 0 && tasks.every(({ state }) => state === "done");

/** In the words of the pages: what it waits for comes first, then what goes on. */
export function statusOf(mission: Mission): { status: string; reason?: string } {
  const { phase, waits, tasks } = mission;
  if (phase !== "working") return { status: phase };
  if (waits.some(({ approval_id }) => approval_id)) return { status: "awaiting_approval", reason: "approval_required" };
  if (waits.length) return { status: "awaiting_input", reason: "answer_required" };
  if (tasks.some(({ state }) => state === "working")) return { status: "running" };
  if (isDone(mission)) return { status: "ready", reason: "ready_to_complete" };
  if (tasks.some(({ state }) => state === "blocked")) return { status: "blocked" };
  return { status: "running" };
}

/*
 * Turns the engine's untyped answer about one run into a typed RunRecord, or null when it holds no
 * run with a string id. parseRunRecord hands each nested list or object to its own parser, which
 * checks its input for itself, so a malformed part falls back to null, an empty list or a default
 * without losing the rest of the run. Rows that lack their essential text or id are dropped, not
 * repaired. The two predicates at the end work on parsed values, not on the raw answer.
 */
import { isRecord } from "@shared/is-record";
import { missionIdOf } from "../mission-id-of";
import { asRecords, filledText, finite } from "./read-run-fields";
import { parseRunActivity, type RunActivity } from "./run-activity";
import { parseRunEffects, type RunEffects } from "./run-effects";

/**
 * The type and the check at run time both come from this list, so a new status has to be added
 * here only.
 */
const PLAN_STATUSES = ["pending", "running", "done", "failed", "skipped"] as const;
export type RunPlanStatus = (typeof PLAN_STATUSES)[number];

export interface RunPlanStep {
  stepNumber: number;
  title: string;
  /**
   * Null when the answer gave no status or one outside PLAN_STATUSES; a single null makes
   * planHasStatuses refuse the whole plan.
   */
  status: RunPlanStatus | null;
  startedAt: string | null;
  endedAt: string | null;
  durationMs: number | null;
}

export interface RunCriterion {
  /**
   * Falls back to 0 when missing, so it need not be unique within a run.
   */
  idx: number;
  criterion: string;
  /** The screens know "met", "unmet", "skipped" and "pending". */
  status: string;
  note: string | null;
}

/** Whether what was asked for is there, as the engine has checked it. */
export interface RunDoneCheck {
  verdict: "pass" | "would_block" | "not_applicable";
  /**
   * True only for a literal true in the answer.
   */
  enforced: boolean;
  /**
   * Null when the answer has no counts at all; a single missing count inside it reads as 0.
   */
  summary: { total: number; met: number; unmet: number; skipped: number; pending: number } | null;
}

export interface RunArtifact {
  id: string;
  title: string;
  kind: string;
  size: number;
  contentHash: string;
  /**
   * Tells only whether superseded_by held text; the value itself isn't kept.
   */
  superseded: boolean;
}

/** One execution of an agent. */
export interface RunRecord {
  id: string;
  agentId: string;
  agentName: string | null;
  status: string;
  terminalState: string | null;
  goal: string | null;
  createdAt: string;
  completedAt: string | null;
  lastActivityAt: string | null;
  totalSteps: number;
  error: string | null;
  endReason: string | null;
  /**
   * Keeps the snake_case keys of the answer, unlike the rest of the record.
   */
  currentStep: { step_number: number; step_type: string; tool_name: string | null } | null;
  plan: RunPlanStep[];
  criteria: RunCriterion[];
  doneCheck: RunDoneCheck | null;
  artifacts: RunArtifact[];
  activity: RunActivity | null;
  effects: RunEffects | null;
  missionId: string | null;
}

/**
 * After this a missing number and a real 0 look the same.
 */
const numberOr0 = (value: unknown): number => finite(value) ?? 0;

function parsePlan(value: unknown): RunPlanStep[] {
  // flatMap flattens arrays only, so [] drops a step and a plain object keeps it. A step without a
  // title vanishes, and the length of the plan counts titled steps.
  return asRecords(value).flatMap((step) => {
    const title = filledText(step.title);
    // A negative duration becomes null below, but 0 is kept as a real duration.
    const duration = finite(step.duration_ms);
    if (!title) return [];
    return {
      stepNumber: numberOr0(step.step_number),
      title,
      status: PLAN_STATUSES.find((status) => status === step.status) ?? null,
      startedAt: filledText(step.started_at),
      endedAt: filledText(step.ended_at),
      durationMs: duration !== null && duration >= 0 ? duration : null,
    };
  });
}

function parseCriteria(value: unknown): RunCriterion[] {
  return asRecords(value).flatMap(({ idx, criterion, status, note }) => {
    const text = filledText(criterion);
    if (!text) return [];
    return { idx: numberOr0(idx), criterion: text, status: filledText(status) ?? "pending", note: filledText(note) };
  });
}

const VERDICTS = ["pass", "would_block", "not_applicable"] as const;

function parseDoneCheck(value: unknown): RunDoneCheck | null {
  if (!isRecord(value)) return null;
  // An unknown verdict voids the whole check: "fail" gives null, even when its counts are sound.
  const verdict = VERDICTS.find((known) => known === value.verdict);
  if (!verdict) return null;
  const { summary } = value;
  return {
    verdict,
    enforced: value.enforced === true,
    summary: isRecord(summary)
      ? {
          total: numberOr0(summary.total),
          met: numberOr0(summary.met),
          unmet: numberOr0(summary.unmet),
          skipped: numberOr0(summary.skipped),
          pending: numberOr0(summary.pending),
        }
      : null,
  };
}

/**
 * Only the id is essential here; an artifact without a title still appears, as "Artifact".
 */
const parseArtifacts = (value: unknown): RunArtifact[] =>
  asRecords(value).flatMap(({ id, title, kind, size, content_hash, superseded_by }) =>
    typeof id === "string"
      ? {
          id,
          title: filledText(title) ?? "Artifact",
          kind: filledText(kind) ?? "file",
          size: numberOr0(size),
          contentHash: filledText(content_hash) ?? "",
          superseded: filledText(superseded_by) !== null,
        }
      : [],
  );

/** Null when the answer holds no run. */
export function parseRunRecord(answer: unknown): RunRecord | null {
  const run = isRecord(answer) ? answer.run : null;
  // A numeric id such as 7 gives null rather than being turned into text.
  if (!isRecord(run) || typeof run.id !== "string") return null;
  const { current_step: step } = run;
  return {
    id: run.id,
    agentId: filledText(run.agent_id) ?? "",
    agentName: filledText(run.agent_name),
    status: filledText(run.status) ?? "unknown",
    terminalState: filledText(run.terminal_state),
    goal: filledText(run.goal),
    createdAt: filledText(run.created_at) ?? "",
    completedAt: filledText(run.completed_at),
    lastActivityAt: filledText(run.last_activity_at),
    totalSteps: numberOr0(run.total_steps),
    error: filledText(run.error),
    endReason: filledText(run.end_reason),
    currentStep: isRecord(step)
      ? {
          step_number: numberOr0(step.step_number),
          step_type: filledText(step.step_type) ?? "step",
          tool_name: filledText(step.tool_name),
        }
      : null,
    plan: parsePlan(run.plan),
    criteria: parseCriteria(run.criteria),
    doneCheck: parseDoneCheck(run.done_check),
    artifacts: parseArtifacts(run.artifacts),
    activity: parseRunActivity(run),
    effects: parseRunEffects(run.effects),
    missionId: missionIdOf(run),
  };
}

/**
 * Both spellings of cancelled are listed because the status is compared exactly as it came.
 */
export const RUN_TERMINAL_STATUSES = ["completed", "failed", "cancelled", "canceled", "timeout", "handoff"];

/**
 * A completion time ends a run whatever its status says, so "running" with completedAt set is not
 * active. Without one, a status that the list lacks, "unknown" included, counts as active.
 */
export const isRunActive = ({ completedAt, status }: Pick<RunRecord, "completedAt" | "status">): boolean =>
  !completedAt && !RUN_TERMINAL_STATUSES.includes(status);

/** Only a plan whose every step says how it stands can be shown as progress. */
export const planHasStatuses = (plan: RunPlanStep[]): boolean =>
  plan.length > 0 && plan.every((step) => step.status !== null);

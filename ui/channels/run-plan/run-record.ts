/*
 * Reads a run out of an untrusted answer into a record whose fields have known types. A missing
 * run or id rejects the whole answer, while a bad field falls back to null or a default and a plan
 * step without a title is dropped. The two predicates at the end work on the finished record: one
 * decides whether polling goes on, the other whether the plan is drawn.
 */
import { isRecord } from "@shared/is-record";
import { asRecords, filledText } from "./read-run-fields";
import { parseRunActivity, type RunActivity } from "./run-activity";

const PLAN_STATUSES = ["pending", "running", "done", "failed", "skipped"] as const;
export type RunPlanStatus = (typeof PLAN_STATUSES)[number];

export interface RunPlanStep {
  stepNumber: number;
  title: string;
  status: RunPlanStatus | null;
  durationMs: number | null;
}

/** One execution of an agent, as far as messages show it. */
export interface RunRecord {
  id: string;
  status: string;
  completedAt: string | null;
  plan: RunPlanStep[];
  activity: RunActivity | null;
}

const finite = (value: unknown): number | null => (typeof value === "number" && Number.isFinite(value) ? value : null);

/**
 * A step with `duration_ms` -5 and status "paused" keeps its title but gets null for both; a
 * duration of 0 is kept.
 */
function parsePlan(value: unknown): RunPlanStep[] {
  return asRecords(value).flatMap((step) => {
    const title = filledText(step.title);
    const duration = finite(step.duration_ms);
    if (!title) return [];
    return {
      stepNumber: finite(step.step_number) ?? 0,
      title,
      status: PLAN_STATUSES.find((status) => status === step.status) ?? null,
      durationMs: duration !== null && duration >= 0 ? duration : null,
    };
  });
}

/** Null when the answer holds no run. */
export function parseRunRecord(answer: unknown): RunRecord | null {
  const run = isRecord(answer) ? answer.run : null;
  if (!isRecord(run) || typeof run.id !== "string") return null;
  return {
    id: run.id,
    status: filledText(run.status) ?? "unknown",
    completedAt: filledText(run.completed_at),
    plan: parsePlan(run.plan),
    activity: parseRunActivity(run),
  };
}

const RUN_TERMINAL_STATUSES = ["completed", "failed", "cancelled", "canceled", "timeout", "handoff"];

/**
 * A status that is not in the list, "unknown" included, counts as active until a completion time
 * is there.
 */
export const isRunActive = (run: RunRecord): boolean => !run.completedAt && !RUN_TERMINAL_STATUSES.includes(run.status);

/** Only a plan whose every step says how it stands can be shown as progress. */
export const planHasStatuses = (plan: RunPlanStep[]): boolean =>
  plan.length > 0 && plan.every((step) => step.status !== null);

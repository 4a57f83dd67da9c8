/*
 * Parses a run's phases and steps from an untyped record into segments that refer to steps by id.
 * The steps are read first, into a map, because each segment keeps only the ids found there;
 * segmentSteps and segmentLinks later follow those ids back. Text is cleaned and cut, unknown
 * phases become "other", and times that do not parse become null, so the views can draw the result
 * without checking it again.
 */
import { stripControlChars } from "@core";
import { isRecord } from "@shared/is-record";
import { asRecords, type Fields, integerIn } from "./read-run-fields";

/**
 * Serves both as the source of the RunPhase type and as the list that phaseOf checks against, so
 * the two cannot drift apart.
 */
const RUN_PHASES = [
  "planning",
  "researching",
  "editing",
  "testing",
  "browser",
  "verification",
  "waiting",
  "other",
] as const;
export type RunPhase = (typeof RUN_PHASES)[number];

export interface RunActivityStep {
  id: string;
  kind: "approval" | "done_check" | "step";
  stepNumber: number | null;
  stepType: string;
  toolName: string | null;
  status: string | null;
  phase: RunPhase;
  at: string | null;
  decidedAt: string | null;
}

/** Steps of one phase that follow each other. */
export interface RunActivitySegment {
  /**
   * Tells segments apart in the list and in the view's set of open ones.
   */
  key: string;
  phase: RunPhase;
  /**
   * Without repeats, and each one a key of the activity's steps.
   */
  stepIds: string[];
  /**
   * The engine's own count where it sent a usable one, so it may exceed the length of stepIds.
   */
  stepCount: number;
  startedAt: string | null;
  endedAt: string | null;
}

export interface RunActivity {
  segments: RunActivitySegment[];
  steps: ReadonlyMap<string, RunActivityStep>;
  /** The engine sent the latest part only. */
  truncated: boolean;
}

/** Enough of a long run to read, and little enough to draw. */
const MOST = 300;
/**
 * The colon must stay allowed: segmentLinks looks for ids of the form "done_check:" and a trace
 * id.
 */
const STEP_ID = /^[A-Za-z0-9_.:-]{1,128}$/;

/**
 * The cut comes after trimming, so outer blanks do not use up the limit. Text with nothing left
 * gives null rather than "", which lets `??` supply a fallback.
 */
function cleaned(value: unknown, limit: number): string | null {
  if (typeof value !== "string") return null;
  return (
    stripControlChars(value)
      .replace(/[\t\r\n]/g, "")
      .trim()
      .slice(0, limit) || null
  );
}

/**
 * Returns the text itself, not a parsed date; the views format it later.
 */
const timeOf = (value: unknown): string | null =>
  typeof value === "string" && value.length <= 64 && !Number.isNaN(Date.parse(value)) ? value : null;

const phaseOf = (value: unknown): RunPhase => RUN_PHASES.find((phase) => phase === value) ?? "other";

const isStepId = (value: unknown): value is string => typeof value === "string" && STEP_ID.test(value);

function parseStep(step: Fields): RunActivityStep | null {
  const { id, kind } = step;
  if (!isStepId(id)) return null;
  return {
    id,
    kind: kind === "approval" || kind === "done_check" ? kind : "step",
    stepNumber: integerIn(step.step_number),
    stepType: cleaned(step.step_type, 32) ?? "step",
    toolName: cleaned(step.tool_name, 128),
    status: cleaned(step.status, 32),
    phase: phaseOf(step.phase),
    at: timeOf(step.at),
    decidedAt: timeOf(step.decided_at),
  };
}

/**
 * The index keeps keys apart when two segments share phase and start: the third one, editing with
 * no start, gets "2:editing:". A segment whose place, phase or start changes gets a new key, and
 * so no longer counts as open.
 */
function parseSegment(segment: Fields, index: number, steps: RunActivity["steps"]): RunActivitySegment {
  const phase = phaseOf(segment.phase);
  const startedAt = timeOf(segment.started_at);
  const ids: unknown[] = Array.isArray(segment.step_ids) ? segment.step_ids.slice(0, MOST) : [];
  // With only "a" among the steps, the ids "a", "a", "b" leave just "a", and the count is 1 unless
  // the engine sent one.
  const stepIds = [...new Set(ids.filter(isStepId).filter((id) => steps.has(id)))];
  return {
    key: `${index}:${phase}:${startedAt ?? ""}`,
    phase,
    stepIds,
    stepCount: integerIn(segment.step_count) ?? stepIds.length,
    startedAt,
    endedAt: timeOf(segment.ended_at),
  };
}

/** What a run did, in phases. Null when the engine tells nothing of it. */
export function parseRunActivity(run: Fields): RunActivity | null {
  const { phases } = run;
  if (!Array.isArray(phases)) return null;
  const steps = new Map<string, RunActivityStep>();
  for (const entry of asRecords(run.steps, MOST)) {
    const step = parseStep(entry);
    // The first step with an id wins; later ones with the same id are dropped.
    if (step && !steps.has(step.id)) steps.set(step.id, step);
  }
  const segments = phases
    .slice(0, MOST)
    .filter(isRecord)
    .map((entry, index) => parseSegment(entry, index, steps));
  // An empty list of phases, or one without a single record in it, counts as nothing told.
  return segments.length ? { segments, steps, truncated: run.steps_truncated === true } : null;
}

export const segmentSteps = (activity: RunActivity, segment: RunActivitySegment): RunActivityStep[] =>
  segment.stepIds.flatMap((id) => activity.steps.get(id) ?? []);

/** What a segment leads to: an approval that it waited for, and the run's own check that it is done. */
export function segmentLinks(activity: RunActivity, segment: RunActivitySegment, traceId: string) {
  // An approval is linked only from a waiting segment, and the first one is taken. The receipt
  // needs the exact id: for trace "t1" only a done-check with id "done_check:t1" counts.
  const steps = segmentSteps(activity, segment);
  const approval = segment.phase === "waiting" ? steps.find((step) => step.kind === "approval") : undefined;
  return {
    approvalId: approval?.id ?? null,
    receipt: steps.some((step) => step.kind === "done_check" && step.id === `done_check:${traceId}`),
  };
}

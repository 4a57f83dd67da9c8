/*
 * Turns the engine's answer about routines into records ready to show, sums them up in one line,
 * and sorts scheduler runs under their routines. Nothing here fetches or keeps state. Runs are
 * matched to routines by comparing an event's taskId with the ids the caller passes in.
 */
import { listOf } from "@core";
import type { HomeConversationEvents, SchedulerRunEvent } from "../home-feed/home-events";
import { asFields, filledText } from "../wire-values";
import { routineScheduleLabel } from "./schedule-label";

/** What a teammate does in a channel at fixed times. */
export interface Routine {
  id: string;
  channelSlug: string | null;
  channelName: string | null;
  what: string;
  schedule: string;
  nextRunAt: string | null;
  lastRunAt: string | null;
  enabled: boolean;
  /** Why it does not work, or is off. */
  problem: string | null;
}

/**
 * An empty array from flatMap drops an entry, which is how those without a text id disappear.
 */
export const parseRoutines = (answer: unknown, offset: number): Routine[] =>
  listOf(asFields(answer)?.["routines"]).flatMap((entry) => {
    const fields = asFields(entry) ?? {};
    const { id, schedule_kind: kind, schedule_value: value, timezone, weekdays } = fields;
    if (typeof id !== "string") return [];
    // Only the number 1 and true mean on; the text "1" does not.
    const enabled = fields["enabled"] === 1 || fields["enabled"] === true;
    const [skill, error, reason] = ["skill_id", "last_error", "disabled_reason"].map((name) =>
      filledText(fields[name]),
    );
    // An error outranks the reason for being off, so a disabled routine with both reads "Last run
    // failed: …". A reason on an enabled routine is not shown.
    return {
      ...{ id, enabled, schedule: routineScheduleLabel(kind, value, offset, { timezone, weekdays }) },
      channelSlug: filledText(fields["channel_slug"]),
      channelName: filledText(fields["channel_name"]),
      what: filledText(fields["prompt"]) ?? (skill ? `Runs skill ${skill}` : "(no prompt)"),
      nextRunAt: filledText(fields["next_run_at"]),
      lastRunAt: filledText(fields["last_run_at"]),
      problem: error ? `Last run failed: ${error}` : !enabled && reason ? `Disabled: ${reason}` : null,
    };
  });

export function routinesSummary(routines: readonly Routine[]): string {
  if (routines.length === 0) return "No routines yet.";
  const active = routines.filter(({ enabled }) => enabled);
  // Counted among the active ones, so a routine that is off does not add to the failures.
  const failing = active.filter(({ problem }) => problem).length;
  return `${active.length} active of ${routines.length}${failing ? ` · ${failing} failing` : ""}`;
}

export const ROUTINE_RUNS_PER_ROUTINE = 3;

export interface RoutineRunGroups {
  /** Newest first. */
  byRoutine: ReadonlyMap<string, SchedulerRunEvent[]>;
  /** Whether anybody could tell. */
  available: boolean;
}

/**
 * Its available flag separates "could not be told" from an answer in which no routine has run.
 */
export const NO_ROUTINE_RUNS: RoutineRunGroups = { byRoutine: new Map(), available: false };

export function groupRoutineRuns(
  answer: HomeConversationEvents | null,
  routineIds: readonly string[],
): RoutineRunGroups {
  if (!answer) return NO_ROUTINE_RUNS;
  // The first event with an id wins. Without this a repeated run could take two of the three
  // places.
  const runs = new Map<string, SchedulerRunEvent>();
  for (const event of answer.events)
    if (event.kind === "scheduler_run" && !runs.has(event.id)) runs.set(event.id, event);
  // Sorts a fresh array, so the order of the events in the answer is left alone.
  const newest = [...runs.values()].sort((one, other) => other.ts - one.ts);
  // Each id asked for gets an entry, with an empty list when it has no runs. Cutting after the
  // filter keeps a frequent routine from crowding out a rare one.
  const byRoutine = new Map(
    routineIds.map((id) => [id, newest.filter(({ taskId }) => taskId === id).slice(0, ROUTINE_RUNS_PER_ROUTINE)]),
  );
  return { byRoutine, available: true };
}

/*
 * Holds the rules by which channel tasks are grouped, filtered, coloured and timed, apart from any
 * drawing. The functions read their arguments and fixed tables and change neither, and statuses or
 * priorities that a table lacks get a fallback.
 */
import { ageText, type CueKind, parseEngineTime } from "@core";
import type { Skin } from "../../record";
import type { ChannelTask } from "./channel-task";

export interface TaskGroup {
  key: string;
  label: string;
  cue: CueKind;
}

/**
 * A key is also the status that a task gets when the menu moves it to that group.
 */
export const CHANNEL_TASK_GROUPS: readonly TaskGroup[] = [
  { key: "pending", label: "Pending", cue: "todo" },
  { key: "in_progress", label: "In Progress", cue: "progress" },
  { key: "review", label: "Review", cue: "review" },
  { key: "completed", label: "Completed", cue: "on" },
];

export interface TaskFilter {
  showsCompleted: boolean;
  /** "all", or a member's id. */
  assignee: string;
}

export function visibleTasks(tasks: readonly ChannelTask[], { showsCompleted, assignee }: TaskFilter): ChannelTask[] {
  // Failed tasks go away together with completed ones, but blocked ones stay in view. Cancelled
  // tasks are left out either way.
  const hidden = showsCompleted ? ["cancelled"] : ["cancelled", "completed", "failed"];
  return tasks.filter(
    ({ status, assigned_to }) => !hidden.includes(status) && (assignee === "all" || assigned_to === assignee),
  );
}

/** What stands still: first what is blocked, then what has failed. */
export const stuckTasks = (tasks: readonly ChannelTask[]): ChannelTask[] =>
  ["blocked", "failed"].flatMap((wanted) => tasks.filter(({ status }) => status === wanted));

export interface TaskStep {
  label: string;
  /** Null cancels the task. */
  to: string | null;
}

const CANCEL: TaskStep = { label: "Cancel", to: null };
/**
 * A status without an entry, such as completed or blocked, has no step buttons. Review has none in
 * the classic look either.
 */
const STEPS: Readonly<Record<string, readonly TaskStep[]>> = {
  pending: [{ label: "Start", to: "in_progress" }, CANCEL],
  in_progress: [{ label: "Complete", to: "completed" }, CANCEL],
  review: [
    { label: "Accept", to: "completed" },
    { label: "Send back", to: "in_progress" },
  ],
};

/** What a task's buttons do. */
export const taskSteps = (status: string, skin: Skin): readonly TaskStep[] =>
  (status === "review" && skin === "classic" ? undefined : STEPS[status]) ?? [];

const CLASSIC_TONES: Readonly<Record<string, string>> = {
  urgent: "tone-danger",
  high: "tone-attention",
  medium: "tone-attention",
  low: "faint",
};
const NEW_TONES: Readonly<Record<string, string>> = {
  urgent: "tone-danger",
  high: "tone-danger",
  medium: "tone-attention",
};

/**
 * The fallbacks differ: an unknown priority is faint in the new look and in attention in the
 * classic one. High is danger only in the new look.
 */
export const taskPriorityTone = (priority: string, skin: Skin): string =>
  skin === "new" ? (NEW_TONES[priority] ?? "faint") : (CLASSIC_TONES[priority] ?? "tone-attention");

/** When a task is due, or how old it is. */
export function taskTimeText({ due_at, created_at }: ChannelTask, now = Date.now()): string {
  // Without a due date this counts from 1970 and comes out far below zero, which leads to the age.
  // Rounding up makes half a minute left "due in 1m".
  const minutes = Math.ceil(((parseEngineTime(due_at) ?? 0) - now) / 60_000);
  // An overdue task tells how long ago it was due, not how old it is.
  if (minutes <= 0) return ageText(due_at || created_at, now);
  if (minutes < 60) return `due in ${minutes}m`;
  // Hours are rounded before the day is tested, so 23 hours 45 minutes become 24 and read "due in
  // 1d".
  const hours = Math.round(minutes / 60);
  return hours < 24 ? `due in ${hours}h` : `due in ${Math.round(hours / 24)}d`;
}

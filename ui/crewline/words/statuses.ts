/*
 * Fixed tables and small lookups that give statuses, priorities and triage states their labels,
 * colours and cues. Boards may use statuses of their own, so the status and tone lookups fall back
 * to a default instead of failing.
 */
import type { CueKind } from "@core";
import type { CrewlineTask } from "../records";

export interface BoardStatus {
  key: string;
  label: string;
  color: string;
}

/** The statuses that all boards have, in their order. */
export const CREWLINE_BOARD_STATUSES: readonly BoardStatus[] = [
  { key: "todo", label: "To Do", color: "gray" },
  { key: "in_progress", label: "In Progress", color: "blue" },
  { key: "blocked", label: "Blocked", color: "red" },
  { key: "review", label: "Review", color: "yellow" },
  { key: "done", label: "Done", color: "green" },
  { key: "cancelled", label: "Cancelled", color: "slate" },
];

/** Nobody works on these any more. */
export const isClosedStatus = (status: string | undefined): boolean => status === "done" || status === "cancelled";

/**
 * "on_hold" becomes "On Hold".
 */
const wordsOf = (status: string) => status.replaceAll("_", " ").replace(/(^|\s)\S/g, (start) => start.toUpperCase());

export const crewlineStatusLabel = (status: string): string =>
  CREWLINE_BOARD_STATUSES.find(({ key }) => key === status)?.label ?? wordsOf(status);

/** The fixed statuses, then each other one that the tasks have. */
export function boardColumnsForTasks(tasks: readonly Pick<CrewlineTask, "status">[]): BoardStatus[] {
  // A task with an empty status adds no column.
  const own = new Set(tasks.map(({ status }) => status).filter(Boolean));
  for (const { key } of CREWLINE_BOARD_STATUSES) own.delete(key);
  // Sorting keeps the extra columns in place when the tasks change order. Tasks in "qa", "done"
  // and "on_hold" give the six fixed columns, then "on_hold", then "qa".
  return [...CREWLINE_BOARD_STATUSES, ...[...own].sort().map((key) => ({ key, label: wordsOf(key), color: "slate" }))];
}

const TASK_CUES: ReadonlyMap<string, CueKind> = new Map([
  ["in_progress", "progress"],
  ["blocked", "blocked"],
  ["review", "review"],
  ["done", "on"],
  ["cancelled", "cancelled"],
]);

export const taskStatusCue = (status: string): CueKind => TASK_CUES.get(status) ?? "todo";

const TONE_CUES: ReadonlyMap<string, CueKind> = new Map([
  ["blue", "progress"],
  ["red", "blocked"],
  ["amber", "review"],
  ["green", "on"],
]);

/** Takes a column's tone, in which yellow is amber. */
export const colorCue = (tone: string): CueKind => TONE_CUES.get(tone) ?? "todo";

/** Classes of the look that colour a priority's dot. */
export const PRIORITY_DOT_CLASSES: Readonly<Record<string, string>> = {
  low: "faint",
  medium: "tone-working",
  high: "tone-attention",
  urgent: "tone-danger",
};

/**
 * Only the first letter changes, and an empty priority stays empty.
 */
export const taskPriorityLabel = (priority: string): string => priority.charAt(0).toUpperCase() + priority.slice(1);

export const TRIAGE_SOURCES = ["manual", "github", "slack", "email", "api", "integration"] as const;

export const TRIAGE_STATUS_INFO: Readonly<Record<string, { label: string; tone: string }>> = {
  pending: { label: "Pending", tone: "blue" },
  accepted: { label: "Accepted", tone: "green" },
  declined: { label: "Declined", tone: "red" },
  duplicate: { label: "Duplicate", tone: "amber" },
  snoozed: { label: "Snoozed", tone: "muted" },
};

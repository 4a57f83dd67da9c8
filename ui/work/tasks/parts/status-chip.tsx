/*
 * Shows a task's status as a coloured label and its priority as a dot with its name. Values
 * without an entry in the tables are still shown, only without a colour of their own.
 */
import { StateLabel, type Tone } from "@core";
import { PRIORITY_DOT_CLASSES, taskPriorityLabel } from "../../../crewline";

/** What a status says by its colour; all others stay muted. */
export const TASK_STATUS_TONES: Readonly<Record<string, Tone | undefined>> = {
  done: "ok",
  completed: "ok",
  approved: "ok",
  in_progress: "working",
  running: "working",
  pending: "attention",
  review: "attention",
  blocked: "danger",
  failed: "danger",
  rejected: "danger",
};

/** "waiting_for_human" as people write it. */
export const asWords = (status: string): string =>
  status.replaceAll("_", " ").replace(/(^|\s)\S/g, (start) => start.toUpperCase());

/**
 * Null, undefined and empty draw nothing. "in_progress" gets the working tone and reads "In
 * Progress".
 */
export const TaskStatusChip = ({ value }: { value?: string | null }) =>
  value ? <StateLabel tone={TASK_STATUS_TONES[value]}>{asWords(value)}</StateLabel> : null;

export const TaskPriority = ({ value }: { value: string }) => (
  <span>
    <span className={`dot ${PRIORITY_DOT_CLASSES[value] ?? "faint"}`} />
    {taskPriorityLabel(value)}
  </span>
);

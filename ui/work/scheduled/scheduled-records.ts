/*
 * Checks what the engine sends about runs and previews and gives it a fixed shape. Each parser
 * returns null if a field without which the record is useless is missing, and fills the others
 * with null or a plain default. The client drops such runs from a list but treats an unreadable
 * preview as an error.
 */
import { textOf } from "@core";
import { isRecord } from "@shared/is-record";

export { parseScheduledTask, type ScheduledTask } from "../../channels";

/** One time at which a task came due. */
export interface ScheduledRun {
  id: string;
  task_id: string;
  scheduled_for: string;
  status: string;
  outcome: string | null;
  reason: string | null;
  attempt_count: number;
  finished_at: string | null;
  completed_at: string | null;
  delivery_status: string | null;
  trace_id: string | null;
  hold_cause: string | null;
  acted_outward: boolean;
}

/** How the engine has read what somebody wants to schedule. */
export interface ScheduledTaskPreview {
  previewId: string;
  instructions: string;
  name: string;
  scheduleHuman: string;
  cron: string | null;
  runAt: string | null;
  intervalMinutes: number | null;
  timezone: string;
  nextRunAt: string | null;
  permissions: string[];
  destination: string;
}

/**
 * Turns a missing text into null, so the optional fields of a record are present but null, never
 * undefined.
 */
const text = (value: unknown): string | null => textOf(value) ?? null;
/**
 * Takes the number 1 as well as true; anything else, the text "true" included, counts as off.
 */
const isOn = (value: unknown): boolean => value === true || value === 1;

export function parseScheduledRun(value: unknown): ScheduledRun | null {
  if (!isRecord(value)) return null;
  const [id, task_id, scheduled_for] = [value.id, value.task_id, value.scheduled_for].map(text);
  // Without an id, a task or a due time a run could not be listed, matched to its task or dated,
  // so it is refused as a whole.
  if (!id || !task_id || !scheduled_for) return null;
  // Gaps elsewhere are tolerated: a run without a status is "unknown", and one whose attempt count
  // is not a number has 0.
  return {
    outcome: text(value.outcome),
    reason: text(value.reason),
    finished_at: text(value.finished_at),
    completed_at: text(value.completed_at),
    delivery_status: text(value.delivery_status),
    trace_id: text(value.trace_id),
    hold_cause: text(value.hold_cause),
    ...{ id, task_id, scheduled_for },
    status: text(value.status) ?? "unknown",
    attempt_count: typeof value.attempt_count === "number" ? value.attempt_count : 0,
    acted_outward: isOn(value.acted_outward),
  };
}

export function parseScheduledTaskPreview(value: unknown): ScheduledTaskPreview | null {
  if (!isRecord(value)) return null;
  const [previewId, instructions] = [text(value.previewId), text(value.instructions)];
  // A preview is confirmed by its id and shows its instructions, so both are required.
  if (!previewId || !instructions) return null;
  const { intervalMinutes: minutes, permissions } = value;
  // The minutes must already be a number: 60 is kept, "60" becomes null. Permissions that are not
  // an array give an empty list, and within an array only the unreadable entries are dropped.
  return {
    cron: text(value.cron),
    runAt: text(value.runAt),
    nextRunAt: text(value.nextRunAt),
    ...{ previewId, instructions },
    name: text(value.name) ?? "Scheduled task",
    scheduleHuman: text(value.scheduleHuman) ?? "",
    intervalMinutes: typeof minutes === "number" && Number.isFinite(minutes) ? minutes : null,
    timezone: text(value.timezone) ?? "UTC",
    permissions: Array.isArray(permissions) ? permissions.flatMap((entry) => text(entry) ?? []) : [],
    destination: text(value.destination) ?? "",
  };
}

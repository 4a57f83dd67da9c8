/*
 * Builds the addresses of a scheduled task and words the refusals of requests to them. The error
 * text is picked by the first match, from the server's specific code over the HTTP status to a
 * general sentence, so the order of the checks matters.
 */
import { safePath } from "@core";

export const scheduledTaskUrl = (slug: string, taskId: string): string =>
  safePath`/api/channels/${slug}/scheduled-tasks/${taskId}`;

export const scheduledTaskRunUrl = (slug: string, taskId: string): string => `${scheduledTaskUrl(slug, taskId)}/run`;

export const SCHEDULED_TASK_OWNER_RULE = "Only the task owner or a channel admin can change this scheduled task.";
export const SCHEDULED_TASK_CONFLICT_TEXT = "This task changed. Refresh and try again.";

export type ScheduledTaskAction = "run" | "edit" | "delete" | "grants" | "revoke";

/** What a refused request about a scheduled task says to the user. */
export function scheduledTaskErrorText(
  action: ScheduledTaskAction,
  status: number,
  error?: string,
  code?: string,
): string {
  // Codes go first: a "run" refused with 409 and this code gets the conflict text, not the one
  // about creating a run.
  if (code === "task_changed") return SCHEDULED_TASK_CONFLICT_TEXT;
  if (code === "not_task_owner") return error || SCHEDULED_TASK_OWNER_RULE;
  if (status === 403) return "Not allowed: you must be the task owner or an admin.";
  if (status === 404) {
    return action === "revoke" ? "Grant not found or already revoked." : "Scheduled task not found.";
  }
  // For other actions a 502 falls through to the last line, such as "Bad gateway (502)".
  if (status === 502 && action === "run") {
    return error ? `The agent could not be started: ${error}` : "The agent could not be started.";
  }
  if (status === 409) {
    return action === "run" ? "Could not create a run for this task. Try again." : SCHEDULED_TASK_CONFLICT_TEXT;
  }
  return error ? `${error} (${status})` : `Request failed (${status})`;
}

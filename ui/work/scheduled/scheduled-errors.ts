/*
 * Defines the errors of scheduled tasks and chooses the words that the user reads for them. The
 * client throws them with a status and, if the engine gave them, a reason and a code; the screens
 * pass what they caught to scheduledErrorText along with the action that failed. The code is
 * consulted before the status, and what is left goes to the wording shared with channels.
 */
import { scheduledTaskErrorText } from "../../channels";

export class ScheduledApiError extends Error {
  override readonly name: string = "ScheduledApiError";

  constructor(
    readonly status: number,
    /** The engine's own words, if it had any. */
    readonly reason?: string,
    readonly code?: string,
  ) {
    // The message is never missing: without a reason a 500 reads "Request failed (500)".
    super(reason ?? `Request failed (${status})`);
  }
}

/** The service has no scheduled tasks, or not this part of them. */
export class UnavailableError extends ScheduledApiError {
  override readonly name = "UnavailableError";

  constructor(status = 404) {
    super(status, "unavailable", "unavailable");
  }
}

export type ScheduledAction = "run" | "preview" | "create" | "edit" | "pause" | "delete" | "load";

export const CREATING_DISABLED_TEXT = "Creating tasks from the desktop isn't enabled yet.";
export const UNAVAILABLE_TEXT = "Scheduled tasks are not available on this server yet.";
const PREVIEW_EXPIRED_TEXT = "This preview expired. Review it again to confirm.";

const CODE_TEXTS: Record<string, string> = {
  run_in_progress: "This task is already running. Wait for it to finish.",
  preview_superseded: "This preview is no longer valid. Review it again to confirm.",
  preview_expired: PREVIEW_EXPIRED_TEXT,
  agent_required: "Choose an agent first.",
};

/** What a failure says to the user. */
export function scheduledErrorText(action: ScheduledAction, error: unknown): string {
  // Has to come before the general test, because an UnavailableError is a ScheduledApiError too.
  if (error instanceof UnavailableError) {
    if (action === "run") return "Run now is not available for this task on this server yet.";
    return action === "preview" || action === "create" ? CREATING_DISABLED_TEXT : UNAVAILABLE_TEXT;
  }
  if (!(error instanceof ScheduledApiError)) return "Network error. Check your connection and try again.";
  const { code, status, message, reason } = error;
  // The code comes from the answer, so only the table's own keys count; a plain lookup of
  // "constructor" would find an inherited member.
  const known = code && Object.hasOwn(CODE_TEXTS, code) ? CODE_TEXTS[code] : undefined;
  if (known) return known;
  if (code === "active_cap" || status === 400) return message;
  // Creating sends only a preview's id, so a 404 is read as a preview that no longer exists.
  if (status === 404 && action === "create") return PREVIEW_EXPIRED_TEXT;
  if (status === 404 && action === "preview") return "That channel was not found, or you are not a member of it.";
  // "pause" and "load" have no wording of their own here and share that of "edit".
  return scheduledTaskErrorText(action === "run" || action === "delete" ? action : "edit", status, reason, code);
}

/** The preview has to be made anew. */
export const isPreviewStale = (error: unknown): boolean =>
  error instanceof ScheduledApiError && (error.code === "preview_superseded" || error.code === "preview_expired");

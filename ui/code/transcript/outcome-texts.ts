/*
 * Turns the codes for permission requests and session ends into the words a user reads. The
 * permission card takes its title, style key and closing line from here, and the transcript takes
 * its last note. A reason that is not listed still gets a general sentence, so no raw code reaches
 * the page through these lookups.
 */
import { codeErrorText } from "../session/code-error-text";
import type { CodePermissionKind, CodePermissionStatus, CodePermissionView } from "../session/session-state";

/** The status of an agent's approval that looks the same. */
export const PERMISSION_STATUS_STYLE_KEYS: Record<CodePermissionStatus, string> = {
  pending: "pending",
  allowed: "approved",
  denied: "rejected",
  timeout: "expired",
  "auto-denied": "rejected",
  cancelled: "cancelled",
};

/**
 * Partial because a pending request has no outcome yet; the lookup would give "Closed." for it.
 */
const PERMISSION_OUTCOME_TEXTS: Partial<Record<CodePermissionStatus, string>> = {
  allowed: "Allowed by you.",
  denied: "Denied.",
  timeout: "No answer within 5 minutes, so it was denied.",
  "auto-denied": "Denied by the host: the target changed after the request was shown.",
  cancelled: "Cancelled because the session ended.",
};

/**
 * Used for auto-denied requests only. The key "denied" is a reason here, not the status of the
 * same name. Being a Map, it has no inherited keys that a reason could hit by accident.
 */
const DENY_REASON_TEXTS = new Map([
  ["outside-root", "The target is outside the project folder."],
  ["denied", "The target is on the secrets deny list."],
  ["bad-path", "The target path was not valid."],
  ["not-found", "The target could not be resolved."],
  ["bad-command", "The command was empty or not valid."],
  ["command-too-long", "The command is too long to show in full, so it was not offered for approval."],
  ["policy-error", "The host could not check this request."],
]);

/** The closing line of a question that no longer waits. */
export const permissionOutcomeText = ({ status, reason }: CodePermissionView): string =>
  status === "auto-denied" && reason
    ? `Denied by the host. ${DENY_REASON_TEXTS.get(reason) ?? "The host policy refused this request."}`
    : (PERMISSION_OUTCOME_TEXTS[status] ?? "Closed.");

/**
 * The tool's name matters only among edits, to tell a notebook from a file. A null kind is settled
 * before the tool is looked at.
 */
export function permissionActionTitle(kind: CodePermissionKind | null, tool: string): string {
  if (kind === null) return "Blocked by the host";
  if (kind === "bash") return "Run a command";
  if (kind === "write") return "Write a file";
  if (kind === "edit") return tool === "NotebookEdit" ? "Edit a notebook" : "Edit a file";
  return "Use a tool";
}

const END_REASON_TEXTS = new Map([
  ["completed", "The session finished."],
  ["cancelled", "You ended the session."],
  ["idle", "The session ended after 30 minutes without activity."],
  ["app-quit", "The session ended because QOR closed."],
]);

/**
 * The code matters only for errors, with "session-error" where none was given; for other reasons
 * it is ignored.
 */
export const codeEndReasonText = (reason: string, code: string | null): string =>
  reason === "error" ? codeErrorText(code ?? "session-error") : (END_REASON_TEXTS.get(reason) ?? "The session ended.");

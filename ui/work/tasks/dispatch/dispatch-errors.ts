/*
 * Turns whatever was thrown while asking for a run into a code and a sentence for the user. The
 * codes with fixed texts sit in one table, and the classifier picks from it by status, server code
 * and message. The allowlist pattern is shared with the check of runs and replies, so a refusal
 * reads the same whichever way it arrives.
 */
import { recordOf, textOf } from "@core";
import type { DispatchError } from "./dispatch-state";

export const REPO_ALLOWLIST_PATTERN =
  /DISPATCH_REPO_ALLOWLIST|not allowlisted|repo_not_admitted|access to (?:this task['’]s|the target) repositor/i;
/** "Reconnect" is what a workspace warning asks for, and no network trouble. */
export const NETWORK_TROUBLE_PATTERN = /network error|timed out|could not reach|failed to fetch|\bECONN|ETIMEDOUT/i;

export const DISPATCH_ERROR_TEXTS = {
  no_agent:
    "No coding agent is available. A coding run needs a repo agent with a live runtime. Ask an operator to register one.",
  permission: "You don't have permission to start a run on this task. Ask a Crewline admin for access.",
  repo_not_allowlisted:
    "This task's repository is not on the dispatch allowlist (DISPATCH_REPO_ALLOWLIST). An operator must add it before an agent can run here.",
  network:
    "Could not reach Crewline. Check your connection, then check the Comments tab before you try again: the request may already have been sent.",
  timeout:
    "No run has appeared yet. The agent may still be starting. Check the Comments tab for its reply, or refresh this tab.",
} as const;

/**
 * Takes only codes from the table above, so a misspelt one fails to compile. Errors with a text of
 * their own are built by hand.
 */
export const dispatchError = (code: keyof typeof DISPATCH_ERROR_TEXTS): DispatchError => ({
  code,
  message: DISPATCH_ERROR_TEXTS[code],
});

/**
 * The first match wins: a 403 whose message speaks of the allowlist is still "permission".
 */
export function classifyRunStartError(failure: unknown): DispatchError {
  const { status, serverCode, message: said } = recordOf(failure);
  const message = failure instanceof Error ? failure.message : (textOf(said) ?? "");
  if (status === 401 || status === 403 || serverCode === "COMMENT_ACTOR_MISMATCH") return dispatchError("permission");
  if (serverCode === "repo_not_admitted" || REPO_ALLOWLIST_PATTERN.test(message))
    return dispatchError("repo_not_allowlisted");
  // A numeric status means that a server answered, so the wording no longer counts: "timed out"
  // with status 500 ends as "unknown", without a status as "network". `fetch` rejects with a
  // TypeError when it gets no response.
  const hasNoAnswer =
    typeof status !== "number" && (failure instanceof TypeError || NETWORK_TROUBLE_PATTERN.test(message));
  if (hasNoAnswer || status === 502 || status === 503 || status === 504) return dispatchError("network");
  return { code: "unknown", message: `Could not start the run: ${message || "unknown error"}` };
}

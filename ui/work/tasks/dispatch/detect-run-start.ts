/*
 * Decides from the runs and comments of a task what became of a request for a run. It does no
 * reading or writing itself: the caller passes both lists and the time, and stores the result. A
 * new run by the agent counts first, then a system reply that names it, and last the time that has
 * passed.
 */
import type { CrewlineComment, CrewlineRun } from "../../../crewline";
import { dispatchError, REPO_ALLOWLIST_PATTERN } from "./dispatch-errors";
import type { DispatchState, PendingDispatch } from "./dispatch-state";

export const DISPATCH_TIMEOUT_MS = 90_000;
const MOST_NOTE = 240;

export const replyFirstLine = (text: string): string =>
  (text.split("\n").find((line) => line.trim()) ?? "")
    .replace(/\*\*|`/g, "")
    .trim()
    .slice(0, MOST_NOTE);

function commentsAfter({ commentId, commentCreatedAt: from }: PendingDispatch, comments: readonly CrewlineComment[]) {
  // The position in the list is preferred. Only if the request's own comment is not in it do the
  // times decide, compared as text, which needs one common format; comments without a time are
  // then left out.
  const at = comments.findIndex(({ id }) => id === commentId);
  if (at >= 0) return comments.slice(at + 1);
  return comments.filter(({ createdAt }) => createdAt && from && createdAt > from);
}

/** What came of the request: a run, or the boards' own reply. Null while nobody knows. */
export function detectRunStart(
  pending: PendingDispatch,
  runs: readonly CrewlineRun[],
  comments: readonly CrewlineComment[],
  now: number,
): DispatchState | null {
  const { agent, baselineRunIds, since } = pending;
  // Runs known before the request are skipped, or an old run of the same agent would pass for the
  // new one. The name is compared only where the run has no agent id.
  const run = runs.find(
    ({ id, agentId, agentName }) =>
      !baselineRunIds.includes(id) && (agentId ? agentId === agent.id : Boolean(agentName) && agentName === agent.name),
  );
  if (run) {
    // A run can exist and still have been turned down over its repository; that is reported as an
    // error, not as a start.
    if (!REPO_ALLOWLIST_PATTERN.test(run.errorMessage ?? "")) return { kind: "started", agent, runId: run.id };
    return { kind: "error", error: dispatchError("repo_not_allowlisted"), agent };
  }
  // A "picked this up" reply is passed over, because the run itself is still to come.
  const reply = commentsAfter(pending, comments).find(
    ({ authorType, content }) =>
      authorType === "system" && content.includes(`**@${agent.name}**`) && !/picked this up/i.test(content),
  );
  if (reply) {
    const note = replyFirstLine(reply.content);
    if (/already working on this task/i.test(reply.content)) return { kind: "queued", agent, note };
    if (REPO_ALLOWLIST_PATTERN.test(reply.content))
      return { kind: "error", error: dispatchError("repo_not_allowlisted"), agent };
    return { kind: "error", error: { code: "refused", message: `Crewline did not start the run: ${note}` }, agent };
  }
  // Exactly 90,000 ms still counts as waiting; one more gives the timeout.
  return now - since > DISPATCH_TIMEOUT_MS ? { kind: "error", error: dispatchError("timeout"), agent } : null;
}

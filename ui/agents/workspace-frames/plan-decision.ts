import type { ThreadMessage } from "../chat-thread";
import type { Fields } from "../wire-values";
import { ossenDataOf } from "./collect-workspace-frames";

/** What was decided on a plan, in its own reply or in a later one; null while it waits, or when another took its place. */
export function planDecision(messages: readonly ThreadMessage[], messageId: string, plan: Fields): boolean | null {
  const from = messages.findIndex(({ id }) => id === messageId);
  const parts = messages.slice(Math.max(from, 0)).flatMap((message) => message.parts);
  const reports = parts.flatMap((part) => {
    const data = part.type === "data" ? ossenDataOf(part) : null;
    return data ? [data] : [];
  });
  const next = reports
    .slice(reports.indexOf(plan) + 1)
    .find((report) => report["kind"] === "approval_response" || report["kind"] === "plan_review_request");
  return next?.["kind"] === "approval_response" ? next["approved"] === true : null;
}

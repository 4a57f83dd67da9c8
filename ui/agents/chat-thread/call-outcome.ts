import { asFields } from "../wire-values";
import type { ThreadMessage, ToolCallPart } from "./thread-message";

/** Whether the call's result is only that somebody has to answer or to allow it. */
export const waitsForPerson = (result: unknown): boolean => {
  const { status, approval_required: needsApproval } = asFields(result) ?? {};
  return status === "waiting_for_user" || needsApproval === true;
};

export type CallOutcome = "running" | "complete" | "error";

/** How a call stands. One that its reply did not see through has failed. */
export function callOutcome({ result, errorText }: ToolCallPart, { type }: ThreadMessage["status"]): CallOutcome {
  if (errorText !== undefined) return "error";
  if (waitsForPerson(result)) return "running";
  if (result !== undefined || type === "complete") return "complete";
  return type === "running" ? "running" : "error";
}

/*
 * Sorts the engine's refusals of a decision into four kinds, so that a caller knows whether to
 * drop the request, wait, look up who decided, or report an error. The body is first reduced to
 * its text fields, then judged together with the HTTP status.
 */
import { asFields, isText } from "../wire-values";

export const APPROVAL_INVALIDATED_CODES: readonly string[] = [
  "approval_target_changed",
  "approval_target_unavailable",
  "approval_args_invalid",
];

export const APPROVAL_INVALIDATED_TEXT =
  "This request can no longer run as proposed (the tool or its inputs changed), so it was not run. Deny it and ask the agent again.";
export const APPROVAL_PAUSED_TEXT =
  "The run is paused while a person has control. This request stays pending; approve it after control is handed back.";
export const APPROVAL_RESOLVED_ELSEWHERE_TEXT = "Resolved on another surface before your decision.";

export interface ApprovalErrorBody {
  error?: string;
  code?: string;
}

export type DecisionRefusal = "invalidated" | "paused" | "raced" | "error";

/**
 * A body that is not JSON gives an empty object instead of an error, so the status alone can still
 * be judged.
 */
export async function readApprovalErrorBody(response: Response): Promise<ApprovalErrorBody> {
  const body = asFields(await response.json().catch(() => null));
  return {
    ...(isText(body?.error) && { error: body.error }),
    ...(isText(body?.code) && { code: body.code }),
  };
}

export const isRunPausedConflict = (status: number, code: string | undefined): boolean =>
  status === 409 && code === "run_paused";

/** Somebody else decided first. */
export const isRacedDecisionFailure = (status: number, { error = "" }: ApprovalErrorBody): boolean =>
  status === 409 ||
  (status === 400 && /\balready\b/i.test(error)) ||
  (status === 404 && /pending approval request not found/i.test(error));

/**
 * The order matters: a 409 of any sort passes the race test, so the two specific conflicts have to
 * be recognised before it.
 */
export function classifyApprovalDecisionError(status: number, body: ApprovalErrorBody): DecisionRefusal {
  if (status === 409 && APPROVAL_INVALIDATED_CODES.includes(body.code ?? "")) return "invalidated";
  if (isRunPausedConflict(status, body.code)) return "paused";
  return isRacedDecisionFailure(status, body) ? "raced" : "error";
}

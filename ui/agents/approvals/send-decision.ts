/*
 * Posts a person's decision to the engine and turns each possible course into one outcome. A clear
 * success, an invalidated request and a paused run are reported straight away. After other
 * failures the approval is read again, because a lost answer or a conflict does not tell whether,
 * or by whom, it was decided. Errors of the request become outcomes, so callers branch on `kind`
 * instead of catching.
 */
import { adminHeaders, failureText, fetchWithTimeout, STILL_RUNNING_TEXT, safePath, statusText } from "@core";
import { asFields, filledText } from "../wire-values";
import type { ApprovalAction } from "./approval-card";
import type { ApprovalDecision, ApprovalRecord, DecisionScope } from "./approval-record";
import { type ApprovalErrorBody, classifyApprovalDecisionError, readApprovalErrorBody } from "./decision-refusal";
import { parseApprovalRecord } from "./parse-approval-record";

/** What became of a decision. `fresh` is the approval as the engine has it now. */
export type DecisionOutcome =
  | { kind: "decided"; decision: ApprovalDecision }
  /** Decided as it was asked for, though the answer to the request never came. */
  | { kind: "went-through"; fresh: ApprovalRecord }
  | { kind: "elsewhere"; fresh: ApprovalRecord }
  | { kind: "invalidated" }
  | { kind: "paused" }
  | { kind: "failed"; message: string; fresh?: ApprovalRecord };

const STATUS_OF = { approve: "approved", reject: "rejected" } as const;
const IN_PROGRESS = "idempotency_in_progress";
const RACED_TEXT = "Already resolved elsewhere — reopen to see the outcome.";

const approvalPath = (id: string) => safePath`/api/admin/approvals/${id}`;

/** Null when the approval cannot be read at the moment. */
export async function readApproval(id: string): Promise<ApprovalRecord | null> {
  // A failed request, an error status and an unreadable answer all end as null. An approval that
  // is read gets "inline" whatever the engine says, since the field is set after the spread.
  try {
    const response = await fetchWithTimeout(approvalPath(id), { headers: adminHeaders() });
    const approval = response.ok ? asFields(asFields(await response.json())?.approval) : null;
    return approval && parseApprovalRecord({ ...approval, visibility: "inline" });
  } catch {
    return null;
  }
}

interface Failure {
  /** Nobody knows yet what became of the request. */
  isOpen: boolean;
  /**
   * Matters only if the approval cannot be read again: the message then speaks of another decision
   * instead of a plain failure.
   */
  isRaced: boolean;
  message: string;
}

/**
 * Suppose an approval times out and the engine now says "approved": the outcome is "went-through".
 * The same status after a definite refusal is "elsewhere", because this request cannot have caused
 * it. A record still pending means that nothing was decided.
 */
async function judgeFailure(id: string, action: ApprovalAction, failure: Failure): Promise<DecisionOutcome> {
  const fresh = await readApproval(id);
  if (!fresh) return { kind: "failed", message: failure.isRaced ? RACED_TEXT : failure.message };
  if (fresh.status === "pending") return { kind: "failed", message: failure.message, fresh };
  const isOwn = failure.isOpen && fresh.status === STATUS_OF[action];
  return { kind: isOwn ? "went-through" : "elsewhere", fresh };
}

function refusalOf(status: number, body: ApprovalErrorBody, failed: string): Failure {
  // Has to come before the classification, which would take this 409 for a race although the
  // request may be one's own, still at work.
  if (status === 409 && [body.error, body.code].includes(IN_PROGRESS)) {
    return { isOpen: true, isRaced: false, message: STILL_RUNNING_TEXT };
  }
  const isRaced = classifyApprovalDecisionError(status, body) === "raced";
  return { isOpen: false, isRaced, message: isRaced ? failed : statusText(status) };
}

/** Sends a decision and finds out what became of it, also when the answer does not come. */
export async function sendApprovalDecision(
  id: string,
  action: ApprovalAction,
  scope?: DecisionScope,
): Promise<DecisionOutcome> {
  const failed = `Failed to ${action}`;
  let response: Response;
  try {
    // An undefined scope vanishes from the JSON, so a decision without one sends no
    // `decision_scope` at all.
    response = await fetchWithTimeout(`${approvalPath(id)}/${action}`, {
      method: "POST",
      headers: { ...adminHeaders(), "Content-Type": "application/json" },
      body: JSON.stringify({ decided_by: "admin", decision_scope: scope }),
    });
  } catch (error) {
    // The request may have reached the engine before the connection failed, so its fate stays
    // open.
    return judgeFailure(id, action, { isOpen: true, isRaced: false, message: failureText(error, failed) });
  }
  if (!response.ok) {
    const body = await readApprovalErrorBody(response);
    const refusal = classifyApprovalDecisionError(response.status, body);
    if (refusal === "invalidated" || refusal === "paused") return { kind: refusal };
    return judgeFailure(id, action, refusalOf(response.status, body, failed));
  }
  // The status already says that the decision counts. An unreadable body costs only the time and
  // the tool's result, not the outcome.
  const answer = asFields(await response.json().catch(() => null));
  const decision = { status: STATUS_OF[action], decidedBy: "admin", decidedAt: filledText(answer?.decided_at) };
  // A rejection carries neither scope nor result, even if a scope was passed in.
  return {
    kind: "decided",
    decision: action === "approve" ? { ...decision, decidedScope: scope, result: answer?.tool_result } : decision,
  };
}

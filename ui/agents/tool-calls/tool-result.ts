/*
 * Reads from a tool result, whose shape is unknown, whether the call waits for the user. askOf and
 * approvalOf return the data for a question or an approval, or null if the required fields are
 * missing. needsOwnCard answers the wider question whether a call deserves more than a plain line,
 * and also asks the readers for connections, missions, proposals and suggestions.
 */
import { appSlot } from "../app-slot";
import type { ApprovalRequiredResult } from "../approvals/parse-approval-record";
import { type AskUserPayload, fallbackAskPayload, parseAskPayload, readAskPayload } from "../ask-user";
import { parseConnectionRequired } from "../connection-needed";
import { missionIdOf } from "../mission-id-of";
import { asFields, isText } from "../wire-values";
import { isProposal } from "./is-proposal";

export interface AskResult {
  requestId: string;
  payload: AskUserPayload;
}

/** The question that a call has put to the user. */
export function askOf(result: unknown): AskResult | null {
  const { status, request_id: requestId, payload } = asFields(result) ?? {};
  if (status !== "waiting_for_user" || !isText(requestId) || !payload) return null;
  // A payload that cannot be parsed still gives a question, built from whatever title can be read,
  // so the user is not left without a card.
  return { requestId, payload: parseAskPayload(payload) ?? fallbackAskPayload(readAskPayload(payload).title) };
}

const textIn = (value: unknown): string | undefined => (isText(value) ? value : undefined);

/** What a call says of the approval that it waits for. */
export function approvalOf(toolName: string, args: unknown, result: unknown): ApprovalRequiredResult | null {
  const fields = asFields(result);
  const approvalId = fields?.["approval_id"];
  // Only the boolean true counts; a string "true" gives null.
  if (fields?.["approval_required"] !== true || !isText(approvalId)) return null;
  // The result's own tool name and argument preview come before those of the call. Fields that do
  // not pass through textIn are handed on as they came, of unknown type.
  return {
    approvalId,
    toolCallId: fields["tool_call_id"],
    toolName: textIn(fields["tool_name"]) || toolName,
    message: textIn(fields["message"]),
    argsPreview: fields["args_preview"] ?? args ?? {},
    onBehalfOf: textIn(fields["on_behalf_of_label"]),
    onBehalfOfType: textIn(fields["actor_type"]),
    scopeLabel: textIn(fields["scope_label"]),
    resolvedCall: fields["resolved_call"],
    actionLocation: fields["action_location"],
    decisionScopes: fields["decision_scopes"],
    taskId: textIn(fields["task_id"]),
    sessionId: textIn(fields["session_id"]),
    policyDecision: fields["policy_decision"],
    stepContext: fields["step_context"],
  };
}

/** Whether a call needs more than a line that it was made: somebody has to answer, or can do something about it. */
export const needsOwnCard = (toolName: string, result: unknown): boolean => {
  const { status, approval_required: needsApproval } = asFields(result) ?? {};
  // A waiting status is enough here even without a request id or payload, for which askOf returns
  // null.
  return (
    status === "waiting_for_user" ||
    needsApproval === true ||
    parseConnectionRequired(result) !== null ||
    missionIdOf(result) !== null ||
    isProposal(toolName, result) ||
    Boolean(appSlot.parts?.suggestionCard(toolName, result, ""))
  );
};

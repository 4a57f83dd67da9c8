import type { ApprovalRequiredResult } from "../approvals/parse-approval-record";
import { type AskUserPayload, fallbackAskPayload, parseAskPayload, readAskPayload } from "../ask-user";
import { parseConnectionRequired } from "../connection-needed";
import { missionIdOf } from "../mission-id-of";
import { missionSlot } from "../mission-slot";
import { teamNoteProposalOf } from "../team-notes";
import { crewlineTaskIdFromUrl } from "../text";
import { asFields, isFilled, isText } from "../wire-values";

export interface AskResult {
  requestId: string;
  payload: AskUserPayload;
}

/** The question that a call has put to the user. */
export function askOf(result: unknown): AskResult | null {
  const { status, request_id: requestId, payload } = asFields(result) ?? {};
  if (status !== "waiting_for_user" || !isText(requestId) || !payload) return null;
  return { requestId, payload: parseAskPayload(payload) ?? fallbackAskPayload(readAskPayload(payload).title) };
}

const textIn = (value: unknown): string | undefined => (isText(value) ? value : undefined);

/** What a call says of the approval that it waits for. */
export function approvalOf(toolName: string, args: unknown, result: unknown): ApprovalRequiredResult | null {
  const fields = asFields(result);
  const approvalId = fields?.["approval_id"];
  if (fields?.["approval_required"] !== true || !isText(approvalId)) return null;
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

const TASK_TOOLS = /^task_(create|get|update|comment|assign|move|complete|claim)$/;
const TASK_ID = /^[A-Za-z0-9][\w-]{7,63}$/;
const LOOSE_TASK_ID = /(?:[?&]task=|"(?:task_id|taskId|id)"\s*:\s*")([A-Za-z0-9][\w-]{7,63})(?![\w-])/;

/** The task that a call of a task tool was about. */
export function crewlineTaskIdFromToolResult(toolName: string, result: unknown): string | null {
  if (!TASK_TOOLS.test(toolName)) return null;
  const answer = asFields(result) ?? {};
  const data = asFields(answer["data"]) ?? {};
  const task = asFields(answer["task"]) ?? {};
  const links = [answer["url"], answer["taskUrl"], answer["link"], data["url"], task["url"]];
  for (const link of links) {
    const id = isFilled(link) ? crewlineTaskIdFromUrl(link) : null;
    if (id) return id;
  }
  const ids = [answer["taskId"], answer["id"], task["id"], data["id"], asFields(data["task"])?.["id"], data["taskId"]];
  const id = ids.find((one) => isText(one) && TASK_ID.test(one));
  if (isText(id)) return id;
  return LOOSE_TASK_ID.exec(isText(result) ? result : (JSON.stringify(result) ?? ""))?.[1] ?? null;
}

/** Whether a call needs more than a line that it was made: somebody has to answer, or can do something about it. */
export const needsOwnCard = (toolName: string, result: unknown): boolean => {
  const { status, approval_required: needsApproval } = asFields(result) ?? {};
  return (
    status === "waiting_for_user" ||
    needsApproval === true ||
    parseConnectionRequired(result) !== null ||
    missionIdOf(result) !== null ||
    teamNoteProposalOf(toolName, result) !== null ||
    Boolean(missionSlot.parts?.proposalCard(toolName, result))
  );
};

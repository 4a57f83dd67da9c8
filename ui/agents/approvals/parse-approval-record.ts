/*
 * Builds approval records from three sources: the engine's list, a tool result that was held back,
 * and a channel's permission request. The first two run the call through the same judgement of
 * location, target, command and scopes, so a call looks alike wherever it is shown. Keys are made
 * from session and call id, which lets records of one call from different sources find each other.
 * Missing or malformed values fall back to cautious defaults, not to exceptions.
 */
import { asFields, type Fields, wordsOf } from "../wire-values";
import { parseApprovalPark } from "./approval-park";
import { type ApprovalRecord, type ApprovalStatus, isDecisionScope } from "./approval-record";
import {
  approvalActionLocation,
  approvalDecisionScopes,
  approvalExactTarget,
  approvalShellCommand,
} from "./tool-call-risk";

const STATUSES: readonly ApprovalStatus[] = ["pending", "approved", "rejected", "expired", "cancelled"];

/** Marks a call that needs a new decision because a person had control of the run in between. */
export const CONTROL_HANDBACK_REAPPROVAL_RULE = "control.handback.reapproval";

/**
 * The mark may be a flag, a rule id on the object itself, or a rule id inside its
 * `policy_decision`. The flag must be exactly true, so a text such as "true" does not count.
 */
export function needsControlReapproval(value: unknown): boolean {
  const fields = asFields(value);
  return (
    fields?.control_reapproval === true ||
    fields?.rule_id === CONTROL_HANDBACK_REAPPROVAL_RULE ||
    asFields(fields?.policy_decision)?.rule_id === CONTROL_HANDBACK_REAPPROVAL_RULE
  );
}

/** Compact JSON, or the plain text of what has no JSON form. */
export function stableJson(value: unknown): string {
  try {
    // `JSON.stringify` returns undefined for undefined and for functions, hence the fallback to
    // `String`.
    return JSON.stringify(value) ?? String(value);
  } catch {
    // Reached for values that make `JSON.stringify` throw, such as a bigint or an object that
    // contains itself.
    return String(value);
  }
}

/**
 * Encoding the call id on its own first keeps the number 7 and the text "7" apart: they give
 * ["s1","7"] and ["s1","\"7\""]. A missing session counts the same whether it is null or
 * undefined.
 */
export const approvalIdempotencyKey = (sessionId: string | null | undefined, callId: unknown): string =>
  JSON.stringify([sessionId ?? null, stableJson(callId)]);

type CallFacts = Pick<ApprovalRecord, "toolName" | "argsPreview" | "resolvedCall" | "taskId" | "scopeLabel">;

/** What follows from the call itself: where it goes, and how far it may be allowed. */
function judgeCall(call: CallFacts, explicitLocation: unknown, advertised: unknown) {
  const { toolName, argsPreview, resolvedCall, taskId, scopeLabel } = call;
  const actionLocation = approvalActionLocation(explicitLocation, toolName, resolvedCall, argsPreview);
  const exactTarget = approvalExactTarget(resolvedCall, argsPreview);
  const command = approvalShellCommand(toolName, argsPreview);
  // Location, target and command have to be known by now, because the lasting scope depends on all
  // three.
  const facts = { toolName, advertised, command, actionLocation, taskId, exactTarget, scopeLabel };
  return { actionLocation, exactTarget, command, decisionScopes: approvalDecisionScopes(facts) };
}

/** Reads an approval as the engine lists it. Malformed fields count as missing. */
export function parseApprovalRecord(value: unknown): ApprovalRecord {
  const approval: Fields = asFields(value) ?? {};
  const step: Fields = asFields(approval.step_context) ?? {};
  // The approval's own field wins, and the step context fills in where that is null or missing.
  const either = (name: string) => approval[name] ?? step[name];

  const id = wordsOf(approval.id) ?? "";
  // Without a call id the approval's id takes its place, so that the key still tells approvals
  // apart.
  const toolCallId = approval.tool_call_id ?? id;
  const sessionId = wordsOf(approval.session_id ?? approval.conversation_id);
  // Gathered once because these facts go into the record and also into `judgeCall`, which must see
  // the same values.
  const call = {
    toolName: wordsOf(approval.tool_name) ?? wordsOf(approval.toolName) ?? "tool",
    argsPreview: approval.tool_args ?? approval.argsPreview,
    resolvedCall: either("resolved_call"),
    taskId: wordsOf(either("task_id")),
    scopeLabel: wordsOf(either("scope_label")),
  };
  const { decision_scope: decidedScope } = approval;
  // A status outside the known list becomes "rejected", which leaves nothing to decide, since only
  // pending records accept a decision. `controlReapproval` is true or undefined, never false:
  // merging skips undefined, so a fresh record without the mark does not erase one that is already
  // there.
  return {
    id,
    toolCallId,
    idempotencyKey: wordsOf(approval.idempotency_key) ?? approvalIdempotencyKey(sessionId, toolCallId),
    visibility: approval.visibility === "inline" ? "inline" : "inbox",
    source: "tool_gate",
    status: STATUSES.find((status) => status === approval.status) ?? "rejected",
    description: wordsOf(approval.message ?? approval.description) ?? undefined,
    agentId: wordsOf(approval.agent_id) ?? undefined,
    agentName: wordsOf(approval.agent_name) ?? undefined,
    onBehalfOf: wordsOf(approval.on_behalf_of_label),
    onBehalfOfType: wordsOf(approval.actor_type),
    sessionId,
    runId: wordsOf(approval.run_id ?? approval.trace_id),
    createdAt: wordsOf(approval.created_at) ?? undefined,
    expiresAt: wordsOf(approval.expires_at),
    decidedAt: wordsOf(approval.decided_at),
    decidedBy: wordsOf(approval.decided_by),
    decidedScope: isDecisionScope(decidedScope) ? decidedScope : undefined,
    note: wordsOf(approval.note ?? approval.decision_note),
    controlReapproval: needsControlReapproval(step) || needsControlReapproval(approval) || undefined,
    park: parseApprovalPark(step) ?? undefined,
    ...call,
    ...judgeCall(call, either("action_location"), either("decision_scopes")),
  };
}

/** What a tool result says that was held back until somebody approves the call. */
export interface ApprovalRequiredResult {
  approvalId: string;
  toolCallId?: unknown;
  toolName: string;
  message?: string;
  argsPreview?: unknown;
  agentName?: string;
  onBehalfOf?: string | null;
  onBehalfOfType?: string | null;
  scopeLabel?: string | null;
  resolvedCall?: unknown;
  /**
   * Counts only as exactly "external" or "local"; otherwise the location is worked out from the
   * call.
   */
  actionLocation?: unknown;
  /**
   * May hold anything: entries that are no known scope are dropped, and so are scopes the call
   * does not permit.
   */
  decisionScopes?: unknown;
  taskId?: string | null;
  sessionId?: string | null;
  /**
   * Searched only for the mark that control was handed back.
   */
  policyDecision?: unknown;
  /**
   * Read only for the reasons why the call was parked. Unlike in `parseApprovalRecord`, it does
   * not fill in missing call facts.
   */
  stepContext?: unknown;
}

/**
 * The result of a held-back call has no status of its own, so the record starts as pending. With
 * the same session and call id its key equals the one `parseApprovalRecord` derives, provided the
 * engine sends no key itself.
 */
export function approvalRecordFromProps(result: ApprovalRequiredResult): ApprovalRecord {
  const { approvalId, toolCallId = approvalId, message, sessionId, agentName, onBehalfOf, onBehalfOfType } = result;
  const { toolName, argsPreview, resolvedCall, taskId, scopeLabel } = result;
  const call = { toolName, argsPreview, resolvedCall, taskId, scopeLabel };
  return {
    id: approvalId,
    toolCallId,
    idempotencyKey: approvalIdempotencyKey(sessionId, toolCallId),
    visibility: "inline",
    source: "tool_gate",
    status: "pending",
    description: message,
    agentName,
    onBehalfOf,
    onBehalfOfType,
    sessionId,
    controlReapproval: needsControlReapproval(result.policyDecision) || undefined,
    park: parseApprovalPark(result.stepContext) ?? undefined,
    ...call,
    ...judgeCall(call, result.actionLocation, result.decisionScopes),
  };
}

export interface ChannelPermissionRequest {
  /**
   * Kept in its original type beside the text id, because the text form of "5" has quotes that the
   * channel did not send.
   */
  rawRequestId: unknown;
  sessionId: string | null;
  toolName: string;
  description?: string;
  agentSlug?: string;
}

/** A coding agent's question in a channel whether it may use a tool. */
export function approvalRecordFromPermissionRequest(request: ChannelPermissionRequest): ApprovalRecord {
  const { rawRequestId, sessionId, description, agentSlug } = request;
  // `||` and not `??`, so that an empty name is replaced too.
  const toolName = request.toolName || "tool";
  // No arguments come with the request, so the location rests on the tool's name alone. Lasting
  // scopes are not worked out here: the answer holds for this one call.
  return {
    id: stableJson(rawRequestId),
    idempotencyKey: approvalIdempotencyKey(sessionId, rawRequestId),
    visibility: "inline",
    source: "channel_permission",
    status: "pending",
    toolName,
    description,
    agentSlug,
    sessionId,
    rawRequestId,
    actionLocation: approvalActionLocation(undefined, toolName),
    decisionScopes: ["once"],
  };
}

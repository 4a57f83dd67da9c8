/*
 * Reads a conversation's lease and sends the actions on it: stop, hand back, ask for control. Ids
 * are checked before a path is built from them, and answers are taken apart field by field, as
 * their shape is not taken for granted. Failed requests come back as values instead of exceptions,
 * so callers branch on kind or ok. The three actions share act, which posts and sorts the answer
 * into done or failed.
 */
import { fetchWithTimeout, safePath, userHeaders } from "@core";
import { asFields, type Fields, filledText, isText } from "../wire-values";
import { type ComputerLease, isLeaseId, parseLease } from "./lease";

/**
 * "none" means the engine answered that there is no lease; "unavailable" means nothing is known,
 * after a failed request or an unreadable answer. Callers need the difference to tell an ended
 * browser from a lost answer.
 */
export type LeaseReadResult = { kind: "lease"; lease: ComputerLease } | { kind: "none" } | { kind: "unavailable" };

export interface LeaseFailure {
  ok: false;
  /** 0 when there was no answer. */
  status: number;
  code: string | null;
  message: string;
}

export type LeaseActionResult<T = ComputerLease | null> = { ok: true; value: T } | LeaseFailure;

/** What a person has to confirm before they steer the browser. */
export interface TakeControlRequest {
  approvalId: string;
  toolName: string;
  message: string;
  argsPreview: unknown;
  expiresAt: string | null;
  onBehalfOf: string | null;
}

export interface LeaseClient {
  readLease: (conversationId: string) => Promise<LeaseReadResult>;
  stopLease: (leaseId: string) => Promise<LeaseActionResult>;
  handBack: (leaseId: string) => Promise<LeaseActionResult>;
  requestTakeControl: (leaseId: string) => Promise<LeaseActionResult<TakeControlRequest>>;
}

const CONVERSATION_ID = /^[A-Za-z0-9_-]{1,200}$/;
const MAX_ERROR = 200;

export async function readLease(conversationId: string, request = fetchWithTimeout): Promise<LeaseReadResult> {
  if (!CONVERSATION_ID.test(conversationId)) return { kind: "unavailable" };
  try {
    const path = safePath`/api/user/computer/lease?conversation_id=${conversationId}`;
    const response = await request(path, { headers: userHeaders() });
    // An error status becomes null and ends as "unavailable" below, as does a body that is not
    // JSON, by way of the catch.
    const answer = response.ok ? asFields(await response.json()) : null;
    // An explicit null alone counts as "none". A missing field is undefined, fails to parse and
    // gives "unavailable".
    if (answer?.["lease"] === null) return { kind: "none" };
    const lease = parseLease(answer?.["lease"]);
    return lease ? { kind: "lease", lease } : { kind: "unavailable" };
  } catch {
    return { kind: "unavailable" };
  }
}

/**
 * Prefers the engine's own words, cut to MAX_ERROR characters, and falls back to the given
 * sentence.
 */
const failureOf = (status: number, said: Fields | null, otherwise: string, code = said): LeaseFailure => ({
  ok: false,
  status,
  code: filledText(code?.["code"]),
  message: filledText(said?.["error"])?.slice(0, MAX_ERROR) ?? otherwise,
});

type Answer = { isDone: true; status: number; body: Fields | null } | { isDone: false; failure: LeaseFailure };

async function act(leaseId: string, action: string, failed: string, request: typeof fetchWithTimeout): Promise<Answer> {
  // An id of the wrong form is not sent at all; status 0 marks that no answer exists.
  if (!isLeaseId(leaseId)) return { isDone: false, failure: failureOf(0, null, "Invalid session.") };
  try {
    const response = await request(safePath`/api/user/computer/leases/${leaseId}/${action}`, {
      method: "POST",
      headers: { ...userHeaders(), "Content-Type": "application/json" },
      body: "{}",
    });
    // An unreadable body must not hide the status: a successful action stays successful with a
    // null body, and an error keeps its status with the fallback message.
    const body = asFields(await response.json().catch(() => null));
    if (response.ok) return { isDone: true, status: response.status, body };
    return { isDone: false, failure: failureOf(response.status, body, failed) };
  } catch {
    return { isDone: false, failure: failureOf(0, null, failed) };
  }
}

const leaseAction =
  (action: string, failed: string) =>
  async (leaseId: string, request = fetchWithTimeout): Promise<LeaseActionResult> => {
    const answer = await act(leaseId, action, failed, request);
    // The value is null when the answer holds no readable lease. The action still counts as done,
    // so callers must not take null for a failure.
    return answer.isDone ? { ok: true, value: parseLease(answer.body?.["lease"]) } : answer.failure;
  };

export const stopLease = leaseAction("stop", "The browser could not be stopped.");
export const handBack = leaseAction("hand-back", "Control could not be handed back.");

/**
 * Success here means that an approval is waiting, not that control has changed hands.
 */
export async function requestTakeControl(
  leaseId: string,
  request = fetchWithTimeout,
): Promise<LeaseActionResult<TakeControlRequest>> {
  const answer = await act(leaseId, "take-control", "The request could not be sent.", request);
  if (!answer.isDone) return answer.failure;
  const approval = asFields(answer.body?.["approval"]);
  const approvalId = filledText(approval?.["approval_id"]);
  // Without an id there is nothing to approve, so even a successful status is treated as a
  // failure. That failure can therefore carry a status such as 200.
  if (approval?.["approval_required"] !== true || !approvalId) {
    return failureOf(answer.status, approval, "The request was not accepted. Try again in a moment.");
  }
  // Missing words get defaults so that the approval can be shown; argsPreview is passed on
  // unchecked, hence its unknown type.
  const { tool_name: toolName, message, args_preview: argsPreview } = approval;
  return {
    ok: true,
    value: {
      approvalId,
      toolName: isText(toolName) ? toolName : "browser_take_control",
      message: isText(message) ? message : "Take control of the cloud browser.",
      argsPreview,
      expiresAt: filledText(approval["expires_at"]),
      onBehalfOf: filledText(approval["on_behalf_of_label"]),
    },
  };
}

export const leaseClient: LeaseClient = { readLease, stopLease, handBack, requestTakeControl };

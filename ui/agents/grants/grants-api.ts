/*
 * Talks to the engine about grants and turns each outcome into one of four results, so callers
 * switch on the kind instead of catching errors. Every call goes through grantsRequest, which
 * sends, checks the status and hands the body to a parser. A preview comes before a creation,
 * because creating needs the proposal that the preview returned.
 */
import { cutText, fetchShared, fetchWithTimeout, safePath, sharedQuery, userHeaders } from "@core";
import type { ApprovalRecord } from "../approvals/approval-record";
import type { Fetcher } from "../fetcher";
import { asFields, filledText } from "../wire-values";
import {
  type Grant,
  type GrantProposal,
  type GrantSettings,
  parseGrant,
  parseGrantProposal,
  parseGrantSettings,
} from "./grant";

export type GrantCallResult<T> =
  | { kind: "ok"; data: T }
  /** The feature is not there for this user. */
  | { kind: "hidden" }
  | { kind: "refused"; code: string; message: string }
  | { kind: "unavailable" };

export interface GrantPick {
  maxUses: number;
  expiresInMinutes: number;
}

/**
 * Known codes get these texts in place of the engine's own wording; a code that is not listed
 * falls back to the engine's error text.
 */
export const GRANT_REFUSAL_TEXTS: ReadonlyMap<string, string> = new Map([
  ["consent_digest_mismatch", "What this grant would allow changed since it was shown. Review it again."],
  ["destructive_ungrantable", "Destructive actions always need approval for each call."],
  ["workspace_requires_approval", "Your workspace requires approval for this kind of action, so it cannot be granted."],
  ["not_grantable", "This request cannot be granted for a kind of action. Approve or deny it on its own."],
  ["already_granted", "A grant was already created from this request."],
  ["not_principal", "Only the person this action runs for can grant it."],
  ["not_approver", "Only someone who can approve this action can grant it."],
  ["approval_not_pending", "This request was already decided."],
  ["approval_expired", "This request has expired."],
  ["connection_unbound", "This request is not bound to an account connection. Connect the account and ask again."],
  ["connection_inactive", "The account connection of this request is not active."],
  ["definition_unreadable", "The tool definition could not be read right now. Try again."],
  ["too_many_grants", "You have too many active grants. Revoke one in Preferences first."],
]);

interface GrantRequest<T> {
  path: string;
  body?: unknown;
  method?: "GET" | "POST";
  /** Statuses that say the feature is not there. */
  hiddenOn: readonly number[];
  /**
   * Null means the answer could not be understood, which is reported as unavailable even when the
   * status was a success.
   */
  parse: (answer: unknown) => T | null;
}

async function grantsRequest<T>(request: GrantRequest<T>, send: Fetcher): Promise<GrantCallResult<T>> {
  const { path, body, method = "POST", hiddenOn, parse } = request;
  try {
    const response = await send(path, {
      method,
      headers: { ...userHeaders(), ...(method === "POST" && { "Content-Type": "application/json" }) },
      body: body === undefined ? undefined : JSON.stringify(body),
    });
    // Comes before the body is read, so these statuses mean hidden even if a refusal code came
    // along.
    if (hiddenOn.includes(response.status)) return { kind: "hidden" };
    // A body that is not JSON becomes null, which the parsers turn down and which carries no
    // refusal code.
    const answer: unknown = await response.json().catch(() => null);
    if (response.ok) {
      const data = parse(answer);
      return data === null ? { kind: "unavailable" } : { kind: "ok", data };
    }
    const refusal = asFields(answer);
    const code = filledText(refusal?.code);
    // A refusal needs a code and a status below 500. A 409 with "already_granted" is refused with
    // the text from the table, while a 503 with the same code is unavailable.
    if (!code || response.status >= 500) return { kind: "unavailable" };
    const text = cutText(filledText(refusal?.error) ?? "This grant was refused.", 300);
    return { kind: "refused", code: cutText(code, 60), message: GRANT_REFUSAL_TEXTS.get(code) ?? text };
  } catch {
    return { kind: "unavailable" };
  }
}

const parseGrantAnswer = (answer: unknown) => parseGrant(asFields(answer)?.grant);

/**
 * Here 401 and 403 also mean that the feature is not there. The other calls hide on 404 alone, so
 * a 403 with a code reaches the user as a refusal.
 */
export const fetchGrants = (send: Fetcher = fetchWithTimeout): Promise<GrantCallResult<GrantSettings>> =>
  grantsRequest(
    { path: "/api/user/grants", method: "GET", hiddenOn: [401, 403, 404], parse: parseGrantSettings },
    send,
  );

export function previewGrant(
  approvalId: string,
  { maxUses, expiresInMinutes }: GrantPick,
  send: Fetcher = fetchWithTimeout,
): Promise<GrantCallResult<GrantProposal>> {
  // Sends a duration; the proposal that comes back carries the fixed time of expiry.
  const body = { approval_id: approvalId, max_uses: maxUses, expires_in_minutes: expiresInMinutes };
  return grantsRequest({ path: "/api/user/grants/preview", body, hiddenOn: [404], parse: parseGrantProposal }, send);
}

/** Creates exactly what the proposal says. */
export function createGrant(
  proposal: GrantProposal,
  send: Fetcher = fetchWithTimeout,
): Promise<GrantCallResult<Grant>> {
  // The expiry is the time shown to the user, not the duration picked, which would start anew at
  // this moment. The digest goes along so that the engine can refuse if the terms have changed
  // since.
  const body = {
    approval_id: proposal.approvalId,
    max_uses: proposal.maxUses,
    expires_at: proposal.expiresAt,
    connection_id: proposal.connectionId,
    consent_digest: proposal.digest,
  };
  return grantsRequest({ path: "/api/user/grants", body, hiddenOn: [404], parse: parseGrantAnswer }, send);
}

export const revokeGrant = (grantId: string, send: Fetcher = fetchWithTimeout): Promise<GrantCallResult<Grant>> =>
  grantsRequest({ path: safePath`/api/user/grants/${grantId}/revoke`, hiddenOn: [404], parse: parseGrantAnswer }, send);

/**
 * The key is a constant, so all callers share one entry. Any result other than ok counts as not
 * available, including a passing failure, and such an answer is kept just as long.
 */
const GRANTS_AVAILABLE = sharedQuery("grants available", async (_: "mine") => (await fetchGrants()).kind === "ok", {
  freshMs: 60_000,
});

/** Whether this user can make grants. All who ask within a minute share one request. */
export const grantsAvailable = (): Promise<boolean> => fetchShared(GRANTS_AVAILABLE, "mine").catch(() => false);

export const isClassGrantCandidate = ({ status, toolName }: ApprovalRecord): boolean =>
  status === "pending" && toolName === "invoke_mcp_tool";

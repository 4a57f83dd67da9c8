/*
 * Turns an attestation of unknown shape into a state and short texts for display.
 * `agentAttestationState` brings it together: it settles the state, looks up label and tone in one
 * table, then words the scope and the expiry. It hands the same `now` to both judgements of time,
 * so state and expiry text cannot disagree over a moment that passes between them.
 */
import type { Tone } from "@core";
import { parseEngineTime } from "@core";
import { isRecord } from "@shared/is-record";

export type AttestationState = "none" | "active" | "expired" | "revoked" | "invalid";

interface AttestationStateInfo {
  label: string;
  tone?: Tone;
  authorized?: true;
}

export const ATTESTATION_STATE_INFO: Record<AttestationState, AttestationStateInfo> = {
  active: { label: "Active", tone: "ok", authorized: true },
  expired: { label: "Expired", tone: "attention" },
  revoked: { label: "Revoked", tone: "danger" },
  invalid: { label: "Invalid", tone: "danger" },
  none: { label: "Not attested" },
};

/** What an owner has vouched for, as it is shown. */
export interface AgentAttestationView {
  state: AttestationState;
  label: string;
  tone: Tone | undefined;
  authorized: boolean;
  /** The id of who vouches. */
  attestedBy: string | null;
  scope: string;
  expiry: string;
}

const wordsOf = (value: unknown): string => (typeof value === "string" ? value.trim() : "");

const timeOf = (value: unknown) => parseEngineTime(typeof value === "string" ? value : null);

/**
 * The order of the checks is their precedence. With `revoked_at` filled and an expiry in the past
 * the answer is "revoked", not "expired".
 */
export function attestationStateOf(attestation: unknown, now = Date.now()): AttestationState {
  if (!isRecord(attestation)) return "none";
  const { state, active, attestation_type, attested_by_user_id, signature, expires_at, revoked_at } = attestation;
  if (wordsOf(revoked_at) || state === "revoked") return "revoked";
  const expiresAt = timeOf(expires_at);
  const isEndless = expires_at === null || expires_at === undefined;
  // An absent expiry means there is none. One that is present but unreadable makes the whole
  // invalid, even where `state` says "expired".
  if (expiresAt === null && !isEndless) return "invalid";
  if ((expiresAt !== null && expiresAt <= now) || state === "expired") return "expired";
  if (state === "invalid") return "invalid";
  // A missing state or an unknown word counts as not attested, not as invalid.
  if (state !== "active") return "none";
  const isSigned = attestation_type === "owner" && wordsOf(attested_by_user_id) !== "" && wordsOf(signature) !== "";
  // The word "active" is not enough: the flag must be true, the type "owner", and both the
  // voucher's id and the signature more than blanks. If one is missing, the state is "invalid".
  return active === true && isSigned ? "active" : "invalid";
}

function conditionsOf(value: unknown): Record<string, unknown> {
  if (isRecord(value)) return value;
  try {
    // Conditions may come as an object or as JSON text. Anything else becomes an empty string,
    // which `JSON.parse` refuses, so it ends in the empty object below.
    const parsed: unknown = JSON.parse(wordsOf(value));
    return isRecord(parsed) ? parsed : {};
  } catch {
    return {};
  }
}

/** What the agent may do by its attestation, in a few words. */
export function attestationScopeSummary(conditions: unknown): string {
  const { scope, capabilities, repos } = conditionsOf(conditions);
  const counted = (list: unknown, one: string, many: string) =>
    Array.isArray(list) && list.length > 0 ? `${list.length} ${list.length === 1 ? one : many}` : "";
  const parts = [
    wordsOf(scope) && `scope: ${wordsOf(scope)}`,
    counted(capabilities, "capability", "capabilities"),
    counted(repos, "repo", "repos"),
  ];
  // Empty parts drop out: the scope "read" with two repos and no capabilities gives "scope: read ·
  // 2 repos".
  return parts.filter(Boolean).join(" · ") || "unrestricted";
}

export function attestationExpiryText(expiresAt: unknown, now = Date.now()): string {
  if (typeof expiresAt !== "string" || !expiresAt) return "no expiry";
  const time = timeOf(expiresAt);
  if (time === null) return "invalid expiry";
  // The first ten characters of an ISO time are its date: "2030-01-05T10:00:00Z" is shown as
  // "expires 2030-01-05" until then.
  return `${time <= now ? "expired" : "expires"} ${expiresAt.slice(0, 10)}`;
}

export function agentAttestationState(attestation: unknown, now = Date.now()): AgentAttestationView {
  const state = attestationStateOf(attestation, now);
  // Only the entry for "active" sets `authorized`; the default makes it false for the others.
  const { label, tone, authorized = false } = ATTESTATION_STATE_INFO[state];
  const record = isRecord(attestation) && state !== "none" ? attestation : {};
  return {
    state,
    label,
    tone,
    authorized,
    attestedBy: isRecord(attestation) ? wordsOf(attestation["attested_by_user_id"]) || null : null,
    scope: attestationScopeSummary(record["conditions"]),
    expiry: attestationExpiryText(record["expires_at"], now),
  };
}

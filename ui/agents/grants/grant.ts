/*
 * Turns the engine's untyped answers into grants, settings and proposals, and words them for
 * display. The parsers share small readers that give null for unusable values; a missing essential
 * field makes the whole record null, while an optional one becomes null or a default. Text is cut
 * to a limit on the way in, so later code does not have to bound its length.
 */
import { countText, cutText, dateFormat, listOf, parseEngineTime } from "@core";
import { asFields, type Fields, isFilled } from "../wire-values";

export const GRANT_STATUS_LABELS = {
  active: "Active",
  exhausted: "Used up",
  expired: "Expired",
  revoked: "Revoked",
  voided: "Cancelled: tool changed",
} as const;

export type GrantStatus = keyof typeof GRANT_STATUS_LABELS;

/**
 * Object.hasOwn keeps inherited names such as "toString" from passing as a status, which the in
 * operator would let through.
 */
const isStatus = (value: unknown): value is GrantStatus =>
  typeof value === "string" && Object.hasOwn(GRANT_STATUS_LABELS, value);

/** Lets an agent do one kind of action without asking, so many times and until then. */
export interface Grant {
  id: string;
  agentId: string;
  agentName: string | null;
  server: string;
  tools: string[];
  connectionId: string | null;
  expiresAt: string;
  maxUses: number;
  uses: number;
  usesRemaining: number;
  /** Stands for exactly what the user agreed to. */
  digest: string;
  summary: string;
  createdAt: string;
  lastUsedAt: string | null;
  status: GrantStatus;
  voidReason: string | null;
}

export interface GrantBounds {
  maxUses: number;
  minTtlMinutes: number;
  maxTtlMinutes: number;
}

export interface GrantSettings {
  bounds: GrantBounds;
  grants: Grant[];
}

/** What the engine would allow, for the user to read before agreeing. */
export interface GrantProposal {
  approvalId: string;
  summary: string;
  digest: string;
  server: string;
  expiresAt: string;
  maxUses: number;
  tools: string[];
  connectionId: string | null;
  connectionLabel: string | null;
}

/**
 * The prefix and 64 lowercase hex digits, 68 characters in all; uppercase digits do not match.
 */
export const CONSENT_DIGEST_PATTERN = /^cg1:[0-9a-f]{64}$/;
/**
 * Stands in for each bound that the engine leaves out or sends in an unusable form.
 */
export const DEFAULT_GRANT_BOUNDS: GrantBounds = { maxUses: 25, minTtlMinutes: 5, maxTtlMinutes: 10_080 };

const MAX_TOOLS = 20;

const textOf = (value: unknown, limit: number): string | null => (isFilled(value) ? cutText(value, limit) : null);
/**
 * Zero is a valid count. Negative numbers, fractions, NaN and numbers sent as strings give null.
 */
const countOf = (value: unknown): number | null =>
  typeof value === "number" && Number.isInteger(value) && value >= 0 ? value : null;
/**
 * The limit of 80 lies above the 68 characters of a valid digest, so an overlong value still fails
 * the pattern after the cut.
 */
const digestOf = (value: unknown): string | null => {
  const digest = textOf(value, 80);
  return digest && CONSENT_DIGEST_PATTERN.test(digest) ? digest : null;
};
/**
 * Unusable names are dropped before the list is cut, so they do not take up any of the 20 places.
 */
const toolsOf = (names: unknown[]): string[] => names.flatMap((name) => textOf(name, 200) ?? []).slice(0, MAX_TOOLS);

/** Null when something is missing without which the grant could not be judged. */
export function parseGrant(value: unknown): Grant | null {
  // Anything that has no fields becomes an empty record, which then fails the check for required
  // fields.
  const grant: Fields = asFields(value) ?? {};
  const id = textOf(grant.id, 80);
  const agentId = textOf(grant.agent_id, 80);
  const server = textOf(grant.server, 120);
  const expiresAt = textOf(grant.expires_at, 40);
  const maxUses = countOf(grant.max_uses);
  const uses = countOf(grant.uses);
  const digest = digestOf(grant.consent_digest);
  const summary = textOf(grant.consent_summary, 2000);
  const { status } = grant;
  if (!id || !agentId || !server || !expiresAt || !digest || !summary || !isStatus(status)) return null;
  // Compared with null rather than tested for falsiness, because a grant that has not been used
  // yet has zero uses. Both counts are also needed when the engine sends no remaining number: 5
  // allowed and 2 used leave 3, and the result does not go below 0.
  if (maxUses === null || uses === null) return null;
  return {
    id,
    agentId,
    server,
    expiresAt,
    maxUses,
    uses,
    digest,
    summary,
    status,
    agentName: textOf(grant.agent_name, 80),
    tools: toolsOf(listOf(grant.tools)),
    connectionId: textOf(grant.connection_id, 80),
    usesRemaining: countOf(grant.uses_remaining) ?? Math.max(0, maxUses - uses),
    createdAt: textOf(grant.created_at, 40) ?? "",
    lastUsedAt: textOf(grant.last_used_at, 40),
    voidReason: textOf(grant.void_reason, 60),
  };
}

/**
 * Null unless the feature is explicitly enabled and a list of grants is there. A grant that cannot
 * be parsed is skipped without losing the others.
 */
export function parseGrantSettings(value: unknown): GrantSettings | null {
  const answer = asFields(value);
  if (answer?.enabled !== true || !Array.isArray(answer.grants)) return null;
  const bounds = asFields(answer.bounds);
  return {
    bounds: {
      maxUses: countOf(bounds?.max_uses) ?? DEFAULT_GRANT_BOUNDS.maxUses,
      minTtlMinutes: countOf(bounds?.min_ttl_minutes) ?? DEFAULT_GRANT_BOUNDS.minTtlMinutes,
      maxTtlMinutes: countOf(bounds?.max_ttl_minutes) ?? DEFAULT_GRANT_BOUNDS.maxTtlMinutes,
    },
    grants: answer.grants.flatMap((grant) => parseGrant(grant) ?? []),
  };
}

export function parseGrantProposal(value: unknown): GrantProposal | null {
  const proposal = asFields(asFields(value)?.proposal);
  const scope = asFields(proposal?.scope);
  const approvalId = textOf(proposal?.approval_id, 80);
  const summary = textOf(proposal?.summary, 2000);
  const digest = digestOf(proposal?.consent_digest);
  const server = textOf(scope?.server, 120);
  const expiresAt = textOf(scope?.expires_at, 40);
  const maxUses = countOf(scope?.max_uses);
  // Unlike in a stored grant, a maximum of zero is refused here, since such a proposal would allow
  // nothing.
  if (!approvalId || !summary || !digest || !server || !expiresAt || !maxUses) return null;
  return {
    approvalId,
    summary,
    digest,
    server,
    expiresAt,
    maxUses,
    tools: toolsOf(listOf(scope?.members).map((member) => asFields(member)?.tool)),
    connectionId: textOf(scope?.connection_id, 80),
    connectionLabel: textOf(asFields(proposal?.labels)?.connection, 80),
  };
}

const DATE = dateFormat("en-US", {
  month: "short",
  day: "numeric",
  year: "numeric",
  hour: "numeric",
  minute: "2-digit",
});

/**
 * Null when the time cannot be parsed, so the caller decides what to show instead.
 */
export function formatGrantDate(time: string | null | undefined): string | null {
  const at = parseEngineTime(time);
  // The platform puts a narrow blank before AM and PM.
  return at === null ? null : DATE.format(at).replace(/\u202f/g, " ");
}

export const grantUsesText = ({ uses, maxUses }: Pick<Grant, "uses" | "maxUses">): string =>
  `${uses} of ${countText(maxUses, "use")}`;

/**
 * Keeps the "cg1:" prefix and the first 12 hex digits. This is for display; the full digest is
 * what gets sent back.
 */
export const shortDigest = (digest: string): string => digest.slice(0, 16);

/**
 * An empty label is treated like a missing one and replaced by "connected".
 */
export const grantConnectionText = ({ connectionId, connectionLabel }: GrantProposal): string =>
  connectionId
    ? `Runs over your ${connectionLabel || "connected"} account connection only.`
    : "This server needs no personal account connection.";

/*
 * Turns the states that the server reports for an agent into a word, a tone and advice for the
 * user. Readiness is looked up in one of two tables, chosen by transport, because the same state
 * calls for different advice on each. Deliveries and pre-flight results have lookups of their own.
 * Everything here is a pure function over constant tables, so the labels can be worked out during
 * rendering.
 */
import type { DeliveryStatus, Readiness, Transport } from "./external-agent";

export type LabelTone = "ok" | "warn" | "bad" | "muted";

/** How a thing stands, in a word, and what to do about it. */
export interface StatusLabel {
  label: string;
  tone: LabelTone;
  help: string;
}

type DeliveryLabel = Pick<StatusLabel, "label" | "tone">;

/**
 * `Record<Readiness, …>` makes the compiler demand an entry for each state, so the lookup needs no
 * fallback; a new readiness has to be added here and in `GROK_READINESS`.
 */
const WEBHOOK_READINESS: Record<Readiness, StatusLabel> = {
  connected: { label: "Connected", tone: "ok", help: "The endpoint answered a signed test request." },
  needs_auth: {
    label: "Needs authentication",
    tone: "warn",
    help: "The endpoint rejected the signed request. Verify X-Webhook-Signature with your secret and check the timestamp window, then run the test again.",
  },
  degraded: {
    label: "Degraded",
    tone: "warn",
    help: "The endpoint answered, but with errors or slowly. Check its logs, then run the test again.",
  },
  offline: {
    label: "Offline",
    tone: "bad",
    help: "The endpoint could not be reached. Check the URL, TLS certificate and firewall, then run the test again.",
  },
  disabled: { label: "Disabled", tone: "muted", help: "This agent is disabled on the server." },
  unknown: {
    label: "Not verified",
    tone: "muted",
    help: "The server could not confirm the endpoint. The agent was created; run the test again once your endpoint is up.",
  },
};

const GROK_READINESS: Record<Readiness, StatusLabel> = {
  connected: {
    label: "Connected",
    tone: "ok",
    help: "The bot has answered at least one mention through the QOR connector.",
  },
  needs_auth: {
    label: "Needs authentication",
    tone: "warn",
    help: "The routine host rejected the routine key (HTTP 401/403). Revoke this bot and invite it again with a valid routine key.",
  },
  degraded: {
    label: "Degraded",
    tone: "warn",
    help: "Delivery to the routine could not be confirmed. Check the routine, then @mention the bot again.",
  },
  disabled: {
    label: "Disabled",
    tone: "muted",
    help: "This bot is revoked. Its routine key and reply token no longer work.",
  },
  offline: {
    label: "Offline",
    tone: "bad",
    help: "The routine could not be reached. Check the routine URL and try again.",
  },
  unknown: {
    label: "Waiting for first reply",
    tone: "muted",
    help: "Not proven yet. The bot shows Connected only after it replies to an @mention through the QOR connector.",
  },
};

/**
 * Stands in for the usual "degraded" help when the detail shows that the routine took the mention
 * but no reply came.
 */
const SILENT_ROUTINE =
  "The routine accepted a mention but never replied. Check that the QOR connector and its reply token are configured in the routine.";

/**
 * Deliveries carry no help text, hence the narrower `DeliveryLabel`.
 */
const DELIVERY: Record<DeliveryStatus, DeliveryLabel> = {
  dispatching: { label: "Sending", tone: "muted" },
  accepted: { label: "Accepted, awaiting reply", tone: "muted" },
  acceptance_unknown: { label: "Delivery unconfirmed", tone: "warn" },
  rejected: { label: "Rejected by endpoint", tone: "bad" },
  completed: { label: "Replied", tone: "ok" },
  failed: { label: "Reported a failure", tone: "bad" },
  expired: { label: "Timed out", tone: "warn" },
  unknown: { label: "Unknown", tone: "muted" },
};

/**
 * Keyed by the check name that follows `preflight_failed:` in a detail. A check without an entry
 * still gets a generic sentence from `preflightLabel`.
 */
export const GROK_PREFLIGHT_CHECK_TEXTS: Readonly<Record<string, string>> = {
  flag: "Grok Bots are switched off on this server.",
  key_readable: "The stored routine key cannot be read. Revoke this bot and invite it again.",
  url_allowed: "The routine host is not on this server's allowlist. Ask an operator to add it.",
  public_url_set: "The server has no public URL configured, so the connector URL cannot be confirmed.",
};

export const webhookReadinessLabel = (readiness: Readiness): StatusLabel => WEBHOOK_READINESS[readiness];

export function grokReadinessLabel(readiness: Readiness, detail = ""): StatusLabel {
  const label = GROK_READINESS[readiness];
  // The detail is free text, so it is searched without regard to case: "degraded" with "Expired"
  // matches `expire` and gets the silent-routine help, while "degraded" with an empty detail keeps
  // the table's own. The spread makes a copy, as writing to `label` would change the shared table
  // for later callers.
  return readiness === "degraded" && /expire|no_reply|never/i.test(detail) ? { ...label, help: SILENT_ROUTINE } : label;
}

export const readinessLabel = (transport: Transport, readiness: Readiness, detail: string): StatusLabel =>
  transport === "grok_routine" ? grokReadinessLabel(readiness, detail) : webhookReadinessLabel(readiness);

export const deliveryStatusLabel = (status: DeliveryStatus): DeliveryLabel => DELIVERY[status];

const FAILED = "preflight_failed:";

/**
 * Reads a detail in three ways: `preflight_ok` passes, `preflight_failed:` plus a check name
 * fails, and the rest gets a muted label without help. So `preflight_failed:flag` leaves "flag"
 * and shows its text from the table, while `preflight_failed:disk` has no entry and reads `Check
 * "disk" failed.`
 */
export function preflightLabel(detail: string): StatusLabel {
  if (detail === "preflight_ok") {
    return {
      label: "Pre-flight passed",
      tone: "ok",
      help: "Configuration looks right. No request was sent to the routine. Ask the bot to call qor_whoami, then @mention it once to prove the connection.",
    };
  }
  // A bare prefix with no name after it also gives an empty string, and so ends in the neutral
  // label below.
  const check = detail.startsWith(FAILED) ? detail.slice(FAILED.length) : "";
  if (!check) return { label: "Pre-flight", tone: "muted", help: "" };
  // The name comes from outside the program. Without `Object.hasOwn`, a name such as "constructor"
  // would find an inherited member of the object instead of a text.
  const known = Object.hasOwn(GROK_PREFLIGHT_CHECK_TEXTS, check) ? GROK_PREFLIGHT_CHECK_TEXTS[check] : undefined;
  return { label: "Pre-flight failed", tone: "warn", help: known ?? `Check "${check}" failed.` };
}

/*
 * Translates refused or failed requests into a kind and a sentence for the user. Each exported
 * function takes the HTTP status, and some also the answer's body, and goes through its cases from
 * the most specific to a general fallback. The order matters, because a code in the body can
 * explain a status that would otherwise mean something else. Callers can choose their display by
 * the kind and show the message as it is.
 */
import { recordOf, textOf } from "@core";
import { ROUTINE_KEY_MAX } from "./agent-rules";
import { CREDENTIALS_UNSUPPORTED_TEXT, GROK_DISABLED_TEXT } from "./agent-texts";

/** "unavailable": the server lacks the feature or has switched it off. */
export type FailureKind = "unavailable" | "forbidden" | "invalid" | "error";

export interface ExternalAgentError {
  kind: FailureKind;
  message: string;
}

const unavailable = (message: string): ExternalAgentError => ({ kind: "unavailable", message });
const forbidden = (message: string): ExternalAgentError => ({ kind: "forbidden", message });
const invalid = (message: string): ExternalAgentError => ({ kind: "invalid", message });
const failed = (message: string): ExternalAgentError => ({ kind: "error", message });

const UNAVAILABLE = "External agents aren't available on this server yet.";
const REJECTED = "The server rejected these details. Check them and try again.";
const UNREACHED = "Could not reach the server. Try again.";

/**
 * 401 and 403 are treated alike, so a request without a valid login gets the same admin-only
 * message as one without the right.
 */
const isRefused = (status: number) => status === 401 || status === 403;
/**
 * 405 counts as missing too: the path may exist while the method is not offered there, which for
 * the user is the same as a lacking feature.
 */
const isMissing = (status: number) => status === 404 || status === 405;

/**
 * Gives three strings whatever the body was, so callers can compare and use || without checks for
 * undefined. With no body, all three are empty and the status alone decides.
 */
function reasonOf(body: unknown) {
  const { code, error, message } = recordOf(body);
  return { code: textOf(code) ?? "", error: textOf(error) ?? "", message: textOf(message) ?? "" };
}

/** Why an agent was not created. The status is 0 when no answer came. */
export function createExternalAgentError(status: number, body: unknown): ExternalAgentError {
  const { code, error, message } = reasonOf(body);
  // The codes go before the status checks. A 404 with "feature_disabled" must say that Grok Bots
  // are off, not that external agents as a whole are missing.
  if (code === "feature_disabled") return unavailable(GROK_DISABLED_TEXT);
  if (code === "grok_admin_only") return forbidden("Only system admins can invite a Grok Bot.");
  if (isMissing(status)) return unavailable(UNAVAILABLE);
  if (isRefused(status)) return forbidden("Only channel admins can invite external agents.");
  // A 503 alone is not enough. With error "busy" it falls through to the retry message, since the
  // feature itself may well exist.
  if (status === 503 && error === "external_agents_unavailable") return unavailable(UNAVAILABLE);
  // For these statuses the server's own words win, first error, then message. A 422 with error "No
  // such host." shows exactly that text.
  if (status === 400 || status === 409 || status === 422) return invalid(error || message || REJECTED);
  // Takes what is left, such as status 0 or 500.
  return failed(UNREACHED);
}

export function revokeExternalAgentError(status: number): ExternalAgentError {
  if (isRefused(status)) return forbidden("Only channel admins can revoke external agents.");
  // Here a 404 is about the one agent and not about the feature, so the kind is "invalid" and not
  // "unavailable".
  if (status === 404) return invalid("This agent is already gone from the channel.");
  return failed("Could not revoke the agent. Try again.");
}

export function testExternalAgentError(status: number): ExternalAgentError {
  if (isRefused(status)) return forbidden("Only channel admins can test external agents.");
  if (status === 409) return invalid("This agent has been revoked.");
  return failed("Could not run the test. Try again.");
}

const HOST_NOT_ALLOWED = "That routine host isn't on this server's allowlist. Ask an operator to add it.";
const BAD_ADDRESS = "Enter a valid https routine URL without credentials, a query string or a fragment.";

/**
 * Keyed by the code in the body of a 400. Several codes share one sentence because the user's
 * remedy is the same.
 */
const REFUSED_DETAILS: Readonly<Record<string, string>> = {
  grok_routine_host_not_allowed: HOST_NOT_ALLOWED,
  grok_routine_hosts_unset: HOST_NOT_ALLOWED,
  invalid_routine_webhook_url: BAD_ADDRESS,
  invalid_endpoint_url: BAD_ADDRESS,
  endpoint_required: BAD_ADDRESS,
  routine_key_required: `Enter a routine key of up to ${ROUTINE_KEY_MAX} characters.`,
  nothing_to_update: "Enter a new routine key, a new routine URL, or both.",
};

/**
 * Compared letter for letter with the error text of a 404 or 405. If the server rewords either
 * sentence, a vanished bot is reported as a server without credential changes.
 */
const GONE = ["External agent not found", "Channel not found"];

/** Why a token was not rotated, or a routine not changed. */
export function credentialChangeError(status: number, body: unknown): ExternalAgentError {
  const { code, error } = reasonOf(body);
  if (code === "feature_disabled") return unavailable(GROK_DISABLED_TEXT);
  if (code === "grok_admin_only" || isRefused(status)) {
    return forbidden("Only system admins can change Grok Bot credentials.");
  }
  // Must precede the 409 case, which would show the server's raw error text in place of this
  // explanation.
  if (code === "binding_revoked") {
    return invalid("This bot has been revoked. Its credentials can no longer be changed.");
  }
  if (code === "not_grok_binding") return invalid("Only Grok Bots have a reply token and routine key.");
  if (isMissing(status)) {
    return GONE.includes(error)
      ? invalid("This bot is already gone from the channel.")
      : unavailable(CREDENTIALS_UNSUPPORTED_TEXT);
  }
  if (status === 429) return failed("Too many attempts. Wait a minute and try again.");
  if (status === 503) return unavailable("The server cannot change credentials right now. Try again later.");
  // hasOwn keeps inherited names out: a plain lookup of "toString" would find a function and hand
  // it on as the message. An unknown code gives false here and so falls to REJECTED.
  if (status === 400) return invalid((Object.hasOwn(REFUSED_DETAILS, code) && REFUSED_DETAILS[code]) || REJECTED);
  if (status === 409) return invalid(error || "The server rejected this change.");
  return failed("Could not reach the server. Nothing was changed. Try again.");
}

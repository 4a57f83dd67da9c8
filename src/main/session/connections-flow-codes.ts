/** Every reason that a page may hear of; whatever else the engine or a link says becomes "server_error". */
export const KNOWN_CODES: ReadonlySet<string> = new Set([
  // The engine's
  "invalid_request",
  "invalid_return_to",
  "provider_not_found",
  "provider_disabled",
  "provider_misconfigured",
  "too_many_attempts",
  "connection_key_missing",
  "state_invalid",
  "state_used",
  "state_expired",
  "iss_mismatch",
  "iss_missing",
  "access_denied",
  "provider_error",
  "ticket_invalid",
  "ticket_used",
  "ticket_expired",
  "user_mismatch",
  "token_exchange_failed",
  "id_token_invalid",
  "server_error",
  // The host's
  "not_signed_in",
  "network",
  "feature_off",
  "open_failed",
  "invalid_provider",
  "forbidden",
]);

/** An engine whose connections are switched off answers like any unknown path. */
const CODES_BY_STATUS = new Map([
  [401, "not_signed_in"],
  [404, "feature_off"],
  [429, "too_many_attempts"],
]);

export function knownCode(code: unknown, otherwise = "server_error"): string {
  return typeof code === "string" && KNOWN_CODES.has(code) ? code : otherwise;
}

export function codeFrom(status: number, error: unknown): string {
  return knownCode(error, CODES_BY_STATUS.get(status));
}

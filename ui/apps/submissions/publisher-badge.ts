export interface Trust {
  label: string;
  detail: string;
  tone: "verified" | "attested" | "warning" | "danger";
  /** "Identity: … · Manifest binding: … · Verified at approval: …" */
  facts: string;
}

type Badge = Omit<Trust, "facts">;

const badge = (label: string, detail: string, tone: Badge["tone"]): Badge => ({ label, detail, tone });

const BY_STATE: ReadonlyMap<unknown, Badge> = new Map([
  ["revoked", badge("publisher revoked", "Publisher trust was revoked after submission.", "danger")],
  ["expired", badge("publisher expired", "Publisher identity attestation has expired.", "warning")],
  ["invalid", badge("publisher invalid", "Publisher identity attestation failed verification.", "danger")],
  ["owner_mismatch", badge("owner mismatch", "The publisher is now bound to a different owner.", "danger")],
]);

const isYes = (value: unknown) => value === true || value === 1;

function badgeOf(submission: Record<string, unknown>): Badge {
  const state = submission["publisher_attestation_state"];
  const wasVerified = isYes(submission["publisher_verified_at_approval"]);
  if (isYes(submission["publisher_verified"])) {
    return badge("verified", "Publisher identity and this exact manifest are currently attested.", "verified");
  }
  if (state === "active") {
    const isBound = isYes(submission["manifest_attested"]) && isYes(submission["manifest_attestation_valid"]);
    return wasVerified && !isBound
      ? badge("manifest invalid", "The signed manifest binding is missing or invalid.", "danger")
      : badge(
          "publisher attested",
          "Publisher identity is attested; this manifest is not currently verified.",
          "attested",
        );
  }
  const unknown = wasVerified
    ? badge(
        "verification unavailable",
        "This app was verified at approval, but current publisher trust is unavailable.",
        "warning",
      )
    : badge("unverified", "No current publisher attestation is available.", "warning");
  return BY_STATE.get(state) ?? unknown;
}

/** How far the publisher of a submitted app can be trusted now. */
export function publisherBadge(submission: Record<string, unknown>): Trust {
  const state = submission["publisher_attestation_state"];
  const attested = isYes(submission["manifest_attested"]) ? "invalid" : "not attested";
  const binding = isYes(submission["manifest_attestation_valid"]) ? "valid" : attested;
  const before = isYes(submission["publisher_verified_at_approval"]) ? "yes" : "no";
  const identity = typeof state === "string" && state ? state : "unknown";
  return {
    ...badgeOf(submission),
    facts: `Identity: ${identity} · Manifest binding: ${binding} · Verified at approval: ${before}`,
  };
}

/*
 * Lets a person list, preview, create and revoke their own grants over HTTP. Creating takes two
 * calls: the preview works out a proposal from a pending approval and stores nothing, and the
 * second call sends its expiry and digest back. The proposal is then worked out anew, and a grant
 * is stored only if the digests agree.
 */
import { z } from "zod";
import type { Api } from "../core/api";
import { Refusal } from "../core/refusal";
import type { Engine } from "../engine";
import { type Grant, grantBounds, grantStatus } from "./grants";

function shown(grant: Grant) {
  // Leaves out what is internal and adds what is derived: 3 uses of 5 show as 2 remaining.
  const { user_id: _, approval_id: _approval, revoked: _revoked, ...fields } = grant;
  return { ...fields, uses_remaining: Math.max(0, grant.max_uses - grant.uses), status: grantStatus(grant) };
}

const uses = z.number().int().min(1).max(grantBounds.max_uses);

export function registerGrants(api: Api, engine: Engine): void {
  const { grants, turns } = engine;

  api.user("GET /api/user/grants", ({ person }) => ({
    enabled: true,
    bounds: grantBounds,
    grants: grants.list(person.id).map(shown),
  }));

  api.user("POST /api/user/grants/preview", ({ person, body }) => {
    const wanted = body({
      approval_id: z.string(),
      max_uses: uses,
      expires_in_minutes: z.number().int().min(grantBounds.min_ttl_minutes).max(grantBounds.max_ttl_minutes),
    });
    // Fixed here and handed to the client, which must return this very string: the digest covers
    // it, so the same moment written differently would not match.
    const expiresAt = new Date(Date.now() + wanted.expires_in_minutes * 60_000).toISOString();
    const proposal = grants.propose(turns.approvals.get(wanted.approval_id), person, wanted.max_uses, expiresAt);
    return {
      proposal: {
        approval_id: wanted.approval_id,
        summary: proposal.summary,
        consent_digest: proposal.consent_digest,
        scope: {
          server: proposal.server,
          expires_at: expiresAt,
          max_uses: wanted.max_uses,
          members: [{ tool: proposal.tool }],
        },
        labels: {},
      },
    };
  });

  api.user("POST /api/user/grants", ({ person, body }) => {
    const wanted = body({
      approval_id: z.string(),
      max_uses: uses,
      expires_at: z.iso.datetime(),
      consent_digest: z.string(),
    });
    // Time has gone by since the preview, so the expiry is checked again: it must lie ahead, and
    // by no more than 10,080 minutes, which is 7 days.
    const left = Date.parse(wanted.expires_at) - Date.now();
    if (left <= 0 || left > grantBounds.max_ttl_minutes * 60_000)
      throw new Refusal(409, "The time of this grant has passed.", { code: "consent_digest_mismatch" });
    const approval = turns.approvals.get(wanted.approval_id);
    // Runs all checks once more, because the approval may have been decided or have expired since
    // the preview.
    const proposal = grants.propose(approval, person, wanted.max_uses, wanted.expires_at);
    if (proposal.consent_digest !== wanted.consent_digest)
      throw new Refusal(409, "What this grant would allow has changed.", { code: "consent_digest_mismatch" });
    return { grant: shown(grants.add(person, proposal)) };
  });

  // The id is looked up among the person's own grants, so the id of someone else's counts as not
  // found.
  api.user("POST /api/user/grants/:id/revoke", ({ person, params }) => ({
    grant: shown(grants.revoke(person, params.id)),
  }));
}

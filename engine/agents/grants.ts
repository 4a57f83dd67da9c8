/*
 * Keeps the leave that people give their agents to repeat one connector call without asking. A
 * grant starts from a pending approval: propose checks it and sums up what would be allowed, and
 * add stores that under the person's id. From then on use looks for a fitting grant at each call
 * and counts it up, until its uses or its time run out or revoke ends it. Status is not stored but
 * derived whenever it is needed.
 */
import { createHash } from "node:crypto";
import { newId } from "../core/ids";
import { type Records, recordsOf } from "../core/records";
import { notFound, Refusal } from "../core/refusal";
import type { Store } from "../core/store";
import type { Person } from "../people/people";
import type { ActionControl } from "./action-control";
import type { Approval } from "./approvals";
import type { Caller } from "./tools";

export interface Grant {
  id: string;
  /** Whose agents may do this without asking. */
  user_id: string;
  agent_id: string;
  agent_name: string;
  server: string;
  tools: string[];
  connection_id: string | null;
  max_uses: number;
  uses: number;
  expires_at: string;
  consent_summary: string;
  consent_digest: string;
  revoked: boolean;
  created_at: string;
  last_used_at: string | null;
  approval_id: string;
}

export const grantBounds = { max_uses: 25, min_ttl_minutes: 5, max_ttl_minutes: 10_080 };
/**
 * For each person, counting only grants whose status is active.
 */
const mostActive = 20;

const refuse = (code: string, message: string) => new Refusal(409, message, { code });
/**
 * Tool arguments are of unknown type; whatever is no string becomes an empty one.
 */
const text = (value: unknown): string => (typeof value === "string" ? value : "");

/**
 * The first reason that holds wins, so a revoked grant stays "revoked" after its time is over.
 * With 25 of 25 uses it is "exhausted". The times are compared as strings, which gives their order
 * in time as long as both have the form of toISOString.
 */
export const grantStatus = ({ revoked, uses, max_uses, expires_at }: Grant) =>
  revoked ? "revoked" : uses >= max_uses ? "exhausted" : expires_at <= new Date().toISOString() ? "expired" : "active";

/** Leave for one kind of connector call, some times and for some time, without being asked again. */
export class Grants {
  private readonly grants: Records<Grant>;

  constructor(
    store: Store,
    private readonly control: ActionControl,
  ) {
    this.grants = recordsOf(store, "grant");
  }

  /** Newest first. */
  list(userId: string): Grant[] {
    return this.grants.list(userId).reverse();
  }

  /** Uses a grant up by one, when there is one for this call. */
  use({ agent, startedBy }: Caller, toolName: string, args: Record<string, unknown>): boolean {
    // Grants are stored by person, so a turn that nobody started has none to draw on.
    if (toolName !== "invoke_mcp_tool" || !startedBy) return false;
    const grant = this.grants
      .list(startedBy)
      .find(
        (known) =>
          known.agent_id === agent.id &&
          known.server === args.server &&
          known.tools.includes(text(args.tool)) &&
          grantStatus(known) === "active",
      );
    if (!grant) return false;
    // Counted before the caller hears that it may go ahead. The last use takes a grant from 4 of 5
    // to 5 of 5, and the next call no longer finds it active.
    this.grants.put(startedBy, { ...grant, uses: grant.uses + 1, last_used_at: new Date().toISOString() });
    return true;
  }

  /** What a grant from this approval would allow. The digest covers all of it. */
  propose(approval: Approval | undefined, person: Person, maxUses: number, expiresAt: string) {
    // Each check throws a conflict with its own code, and the first that fails decides which one.
    // Nothing is stored here, so this can run for a preview and again before add.
    if (!approval) throw refuse("approval_not_pending", "This request is gone.");
    if (approval.status === "expired") throw refuse("approval_expired", "This request has expired.");
    if (approval.status !== "pending") throw refuse("approval_not_pending", "This request was already decided.");
    if (approval.tool_name !== "invoke_mcp_tool") throw refuse("not_grantable", "This request cannot be granted.");
    if (approval.scope_label === "destructive") throw refuse("destructive_ungrantable", "Destructive actions ask.");
    // A grant only spares the question to the person. Where the ruling for this call is anything
    // but "auto", it could not stand in for that, so none is offered.
    if (this.control.rulingOn(approval.tool_name, approval.tool_args) !== "auto")
      throw refuse("workspace_requires_approval", "The workspace has every call of this kind approved.");
    if (approval.principal_id !== person.id)
      throw refuse("not_principal", "Only the person this action runs for can grant it.");
    if (person.role !== "admin") throw refuse("not_approver", "Only who can approve this action can grant it.");
    const server = text(approval.tool_args.server);
    const tool = text(approval.tool_args.tool);
    const times = maxUses === 1 ? "once" : `${maxUses} times`;
    // The expiry is cut to the minute for reading: "T10:30:45.000Z" ends up as " 10:30".
    const summary = `${approval.agent_name} may use ${tool} of ${server} ${times} without asking, until ${expiresAt.slice(0, 16).replace("T", " ")} UTC.`;
    // The summary already carries agent, tool, server and number of uses, so a change in any of
    // them changes the digest. The expiry goes in once more in full, because the summary drops its
    // seconds.
    const consent_digest = `cg1:${createHash("sha256")
      .update(JSON.stringify([approval.id, summary, expiresAt]))
      .digest("hex")}`;
    return { approval, server, tool, maxUses, expiresAt, summary, consent_digest };
  }

  add(person: Person, proposal: ReturnType<Grants["propose"]>): Grant {
    const known = this.grants.list(person.id);
    // Looks at grants of every status: once used up or revoked, a grant cannot be made again from
    // the same approval.
    if (known.some(({ approval_id }) => approval_id === proposal.approval.id))
      throw refuse("already_granted", "A grant was already created from this request.");
    // With 20 active grants the next is refused; ended ones take up no place.
    if (known.filter((grant) => grantStatus(grant) === "active").length >= mostActive)
      throw refuse("too_many_grants", "You have too many active grants.");
    // Taken from the proposal alone, so what is stored is what the digest was made from.
    const grant: Grant = {
      id: newId("grant"),
      user_id: person.id,
      agent_id: proposal.approval.agent_id,
      agent_name: proposal.approval.agent_name,
      server: proposal.server,
      tools: [proposal.tool],
      connection_id: null,
      max_uses: proposal.maxUses,
      uses: 0,
      expires_at: proposal.expiresAt,
      consent_summary: proposal.summary,
      consent_digest: proposal.consent_digest,
      revoked: false,
      created_at: new Date().toISOString(),
      last_used_at: null,
      approval_id: proposal.approval.id,
    };
    this.grants.put(person.id, grant);
    return grant;
  }

  revoke(person: Person, id: string): Grant {
    const grant = this.grants.list(person.id).find((known) => known.id === id);
    if (!grant) throw notFound("grant");
    // Marked, not deleted, so it stays in the list and its approval stays used. Revoking twice
    // does no more than the first time.
    const revoked = { ...grant, revoked: true };
    this.grants.put(person.id, revoked);
    return revoked;
  }
}

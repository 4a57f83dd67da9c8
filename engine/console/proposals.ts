/*
 * Lets administrators list, approve or reject the agents that other agents have proposed. A
 * proposal starts as pending and is decided once; approving makes a draft agent from it and
 * records that agent's id. The list of pending ones is exported too, so that other views apply the
 * same rule of expiry.
 */
import { z } from "zod";
import type { Api } from "../core/api";
import { newId, slugOf } from "../core/ids";
import { nameUpTo } from "../core/names";
import { recordsOf } from "../core/records";
import { notFound, Refusal } from "../core/refusal";
import type { Store } from "../core/store";
import type { Engine } from "../engine";
import { usualAgent } from "../people/agents";

export interface Proposal {
  id: string;
  proposed_by_agent_id: string | null;
  status: "pending" | "approved" | "rejected" | "expired";
  name: string;
  /**
   * If null, the slug is made from the name on approval.
   */
  slug: string | null;
  description: string | null;
  system_prompt: string;
  memory_scope: "isolated" | "shared";
  computer_mode: "team" | "dedicated";
  requested_config: object;
  reason: string | null;
  depth: number;
  /**
   * Set on approval, to the id of the agent that was made.
   */
  minted_agent_id: string | null;
  created_at: string;
  expires_at: string | null;
}

export const proposalRecords = (store: Store) => recordsOf<Proposal>(store, "agent_proposal");

/**
 * Leaves out those whose time is over although their status still says pending; one without an
 * expiry stays. ISO times sort as text, so comparing the strings is enough.
 */
export const pendingProposals = (store: Store): Proposal[] =>
  proposalRecords(store)
    .list()
    .filter(({ status, expires_at }) => status === "pending" && (!expires_at || expires_at > new Date().toISOString()))
    .reverse();

/** New agents that other agents ask for. A person decides. */
export function registerProposals(api: Api, { store, agents }: Engine): void {
  const proposals = proposalRecords(store);

  const find = (id: string): Proposal => {
    const proposal = proposals.get(id);
    if (!proposal) throw notFound("proposal");
    return proposal;
  };
  // Both decisions go through here before they write, so a second one gets a 409.
  const findPending = (id: string): Proposal => {
    const proposal = find(id);
    if (proposal.status !== "pending") throw new Refusal(409, "This proposal was decided already.");
    return proposal;
  };

  api.admin("GET /api/admin/agent-proposals", ({ query }) => {
    const { status } = query({ status: z.string().optional() });
    // Filtering by status alone would also return expired proposals, so "pending" takes the
    // narrower list.
    const all = status === "pending" ? pendingProposals(store) : proposals.list().reverse();
    return { proposals: all.filter((proposal) => !status || proposal.status === status) };
  });

  api.admin("GET /api/admin/agent-proposals/:id", ({ params }) => ({ proposal: find(params.id) }));

  api.admin("POST /api/admin/agent-proposals/:id/approve", ({ params, body }) => {
    const proposal = findPending(params.id);
    const edits = body({
      name: nameUpTo(200).optional(),
      description: z.string().max(2000).optional(),
      systemPrompt: z.string().max(100_000).optional(),
    });
    const name = edits.name ?? proposal.name;
    // Goes by the edited name: without a proposed slug, a name changed on approval changes the
    // slug too.
    const slug = proposal.slug ?? slugOf(name, "agent");
    if (agents.find(slug)) throw new Refusal(409, `The slug ${slug} is taken.`);
    // Made ahead of the write because the agent and the proposal both need it.
    const id = newId("agt");
    // The agent and the decision are written together, so that an approved proposal points to an
    // agent that exists.
    store.write(() => {
      agents.save({
        ...usualAgent,
        id,
        slug,
        name,
        status: "draft",
        description: edits.description ?? proposal.description,
        system_prompt: edits.systemPrompt ?? proposal.system_prompt,
      });
      proposals.put("", { ...proposal, status: "approved", minted_agent_id: id });
    });
    return { agent: { id } };
  });

  api.admin("POST /api/admin/agent-proposals/:id/reject", ({ params }) => {
    proposals.put("", { ...findPending(params.id), status: "rejected" });
    return {};
  });
}

/*
 * Lets administrators list, accept and reject proposed system prompts, which are stored as records
 * under their agent's id. Each route passes findAgent first, so a person's rights are checked
 * before the agent or a proposal is looked up; both decisions then go through findPending. A
 * decided proposal stays stored with its new status and cannot be decided again.
 */
import { type Api, isAdmin } from "../core/api";
import { recordsOf } from "../core/records";
import { notAllowed, notFound, Refusal } from "../core/refusal";
import type { Store } from "../core/store";
import type { Engine } from "../engine";
import type { Person } from "../people/people";

export interface InstructionProposal {
  id: string;
  agent_id: string;
  status: "pending" | "accepted" | "rejected";
  proposed_system_prompt: string;
  rationale: string;
  created_at: string;
  /** The instructions that it was made for. */
  replaces: string;
}

export const instructionProposals = (store: Store) => recordsOf<InstructionProposal>(store, "instruction_proposal");

/** New instructions that agents suggest for themselves. Who looks after the agents decides. */
export function registerInstructionProposals(api: Api, { store, agents }: Engine): void {
  const proposals = instructionProposals(store);

  const findAgent = (person: Person, id: string) => {
    if (!isAdmin(person)) throw notAllowed("Only administrators decide on an agent's instructions.");
    const agent = agents.find(id);
    if (!agent) throw notFound("agent");
    return agent;
  };
  const findPending = (agentId: string, id: string) => {
    const proposal = proposals.get(id);
    // An unknown id ends here too, as undefined differs from the agent's id. A proposal of another
    // agent counts as not found.
    if (proposal?.agent_id !== agentId) throw notFound("proposal");
    if (proposal.status !== "pending") throw new Refusal(409, "This proposal was decided already.");
    return proposal;
  };

  api.user("GET /api/user/agents/:agent/instruction-proposals", ({ person, params }) => ({
    proposals: proposals
      .list(findAgent(person, params.agent).id)
      .filter(({ status }) => status === "pending")
      .map(({ replaces: _, ...proposal }) => proposal),
  }));

  api.user("POST /api/user/agents/:agent/instruction-proposals/:id/accept", ({ person, params }) => {
    const agent = findAgent(person, params.agent);
    const proposal = findPending(agent.id, params.id);
    // If the proposal was made for prompt A and the agent now has B, accepting would overwrite B
    // unseen; it is stored as rejected instead and the agent stays as it is.
    const isStale = proposal.replaces !== agent.system_prompt;
    store.write(() => {
      proposals.put(agent.id, { ...proposal, status: isStale ? "rejected" : "accepted" });
      if (!isStale) agents.save({ ...agent, system_prompt: proposal.proposed_system_prompt });
    });
    // Thrown only after the write, so the rejection is already stored; another try is refused as
    // decided already.
    if (isStale) throw new Refusal(409, "The instructions have changed since this was proposed.");
    return {};
  });

  api.user("POST /api/user/agents/:agent/instruction-proposals/:id/reject", ({ person, params }) => {
    const agent = findAgent(person, params.agent);
    // findPending runs before put and throws for a decided proposal, so an accepted one cannot
    // turn into a rejected one.
    proposals.put(agent.id, { ...findPending(agent.id, params.id), status: "rejected" });
    return {};
  });
}

/*
 * Lets an agent keep notes for everybody, but only with a person's agreement. One tool stores a
 * pending proposal, the accept route turns it into a note, and the other tool reads notes alone,
 * so an undecided proposal is never recalled. Proposals and notes are two sets of records in one
 * store, both grouped by agent id, and tools and routes must use the same grouping. Who may see or
 * decide a proposal depends on the run in which it was said.
 */
import { z } from "zod";
import type { Api } from "../core/api";
import { newId } from "../core/ids";
import { recordsOf } from "../core/records";
import { Refusal } from "../core/refusal";
import type { Store } from "../core/store";
import type { Engine } from "../engine";
import type { Person } from "../people/people";
import type { Tool } from "./tools";

const categories = z.enum(["preference", "fact", "instruction", "context"]);

/** What an agent knows for everybody. */
export interface TeamNote {
  id: string;
  category: z.infer<typeof categories>;
  content: string;
  status: "active" | "archived";
  created_at: string;
  updated_at: string;
  created_by_user_id: string | null;
  source_conversation_id: string | null;
  access_count: number;
}

interface Proposal extends Pick<TeamNote, "id" | "category" | "content" | "source_conversation_id"> {
  agent_id: string;
  /** The run in which it was said. Who may not read that sees nothing of it until it is saved for everybody. */
  run_id: string;
  /**
   * Expired is worked out on reading, by asOfNow; the stored record stays pending.
   */
  status: "pending" | "accepted" | "rejected" | "expired";
  expires_at: string;
}

const mostNotes = 200;
const days = 24 * 60 * 60_000;

const teamNotes = (store: Store) => recordsOf<TeamNote>(store, "team_note");
/** Of one agent. What nobody has agreed to among so many newer ones, nobody looks for. */
const keptProposals = 500;
const proposalsIn = (store: Store) => recordsOf<Proposal>(store, "team_note_proposal");

export const teamNoteTools: Record<string, Tool> = {
  remember_for_team: {
    ...{ scope: "write", location: "local", needsApproval: false, takes: 400 },
    // Needs no approval, because it only proposes. Arguments are made to fit instead of being
    // refused: an unknown category becomes "fact", and content is cut to 1000 characters. The
    // trace id is kept as run_id, since mayDecide looks up the run by it.
    run({ content, category }, { agent, conversationId, traceId }, { store }) {
      const proposal: Proposal = {
        ...{ id: newId("note"), agent_id: agent.id, run_id: traceId, status: "pending" },
        source_conversation_id: conversationId,
        ...{ category: categories.catch("fact").parse(category), content: String(content).slice(0, 1000) },
        expires_at: new Date(Date.now() + 7 * days).toISOString(),
      };
      const proposals = proposalsIn(store);
      proposals.put(agent.id, proposal);
      proposals.keepNewest(agent.id, keptProposals);
      const { id: proposal_id, status, expires_at } = proposal;
      const told = { content: proposal.content, category: proposal.category, status, expires_at };
      return { ok: true, kind: "team_note_proposal", proposal_id, ...told };
    },
  },
  recall_team_notes: {
    ...{ scope: "read-only", location: "local", needsApproval: false, takes: 400 },
    run: (_, { agent }, { store }) => ({
      notes: teamNotes(store)
        .list(agent.id)
        .map(({ content }) => content),
    }),
  },
};

/** What agents want to remember for everybody. It counts once a person has agreed. */
export function registerTeamNotes(api: Api, { store, agents, access, runs }: Engine): void {
  const proposals = proposalsIn(store);
  const notes = teamNotes(store);

  // Each route begins here, so the person's access to the agent is settled before any record is
  // read.
  const agentFor = (person: Person, id: string): string => access.admitted(person, agents.find(id)).id;
  // Gives a changed copy and writes nothing. A proposal whose time is exactly now has already
  // expired.
  const asOfNow = (proposal: Proposal): Proposal =>
    proposal.status === "pending" && Date.parse(proposal.expires_at) <= Date.now()
      ? { ...proposal, status: "expired" }
      : proposal;
  // When the run is no longer known nobody can decide: the proposal is missing from the list, and
  // both routes answer 404.
  const mayDecide = (person: Person, { run_id }: Proposal): boolean => {
    const run = runs.get(run_id);
    return run !== undefined && runs.mayRead(person, run);
  };
  // An unknown id and a proposal the person may not read get the same 404. The two 409 answers
  // come after that check, because they would otherwise reveal that the proposal exists.
  const findPending = (person: Person, agentId: string, id: string): Proposal => {
    const known = proposals.get(id, agentId);
    if (!known || !mayDecide(person, known)) throw new Refusal(404, "proposal not found");
    const proposal = asOfNow(known);
    if (proposal.status === "expired") throw new Refusal(409, "This proposal has expired.");
    if (proposal.status !== "pending") throw new Refusal(409, "This proposal was decided already.");
    return proposal;
  };

  api.user("GET /api/user/agents/:agent/team-note-proposals", ({ person, params, query }) => {
    const { status } = query({ status: z.string().optional() });
    // asOfNow runs before the filter, so a request for pending leaves out those whose time is
    // over, and a request for expired finds them although they are stored as pending.
    const all = proposals.list(agentFor(person, params.agent)).reverse().map(asOfNow);
    const wanted = all.filter((proposal) => (!status || proposal.status === status) && mayDecide(person, proposal));
    return { proposals: wanted.map(({ id, status }) => ({ id, status })) };
  });

  api.user("POST /api/user/agents/:agent/team-note-proposals/:id/accept", ({ person, params }) => {
    const agentId = agentFor(person, params.agent);
    const proposal = findPending(person, agentId, params.id);
    const known = notes.list(agentId);
    // Only exactly equal content is a duplicate: "Call at 8" and "call at 8" become two notes.
    const duplicate = known.some(({ content }) => content === proposal.content);
    // With 199 notes one more goes in, with 200 it is refused. A duplicate passes even then, as it
    // adds no note.
    if (!duplicate && known.length >= mostNotes)
      throw new Refusal(409, `This agent already holds ${known.length} team memories.`);
    const now = new Date().toISOString();
    // The new status and the note belong together, so both are written within one store.write. A
    // duplicate still settles its proposal and returns before a second note is made.
    store.write(() => {
      proposals.put(agentId, { ...proposal, status: "accepted" });
      if (duplicate) return;
      const { category, content, source_conversation_id } = proposal;
      // The note names the person who accepted as its creator, who need not be the one who said
      // it.
      notes.put(agentId, {
        ...{ id: newId("mem"), category, content, source_conversation_id, status: "active" },
        ...{ created_at: now, updated_at: now, created_by_user_id: person.id, access_count: 0 },
      });
    });
    return { duplicate };
  });

  api.user("POST /api/user/agents/:agent/team-note-proposals/:id/reject", ({ person, params }) => {
    const agentId = agentFor(person, params.agent);
    // The spread calls findPending before put runs, and its refusal stops the write, so a decided
    // or expired proposal is not overwritten.
    proposals.put(agentId, { ...findPending(person, agentId, params.id), status: "rejected" });
    return {};
  });
}

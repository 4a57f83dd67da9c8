/*
 * Checks what an agent asks for, stores it as an open proposal for one person, and settles it at
 * most once. Both propose methods parse the raw arguments and then go through `keep`, which stamps
 * owner, conversation and expiry and stores the record. Later a caller fetches the proposal with
 * `get`, which checks the owner, and hands it to `decide` with a callback that makes the real
 * thing. The stored status tells `decide` whether it faces a first decision, a repeat or a
 * contradiction.
 */
import { z } from "zod";
import { newId } from "../core/ids";
import { nameUpTo, wordsUpTo } from "../core/names";
import { type Records, recordsOf } from "../core/records";
import { notFound, Refusal } from "../core/refusal";
import type { Engine } from "../engine";
import type { Person } from "../people/people";

const hoursToDecide = 24;

/**
 * The capability is a lower-case slug of 2 to 64 characters that starts with a letter or digit:
 * "web-search" passes, "a" and "-web" do not.
 */
const task = z.object({
  title: nameUpTo(300),
  description: wordsUpTo(4000).optional(),
  acceptance_criteria: z.array(wordsUpTo(500).min(1)).min(1).max(10),
  capability: z.string().regex(/^[a-z0-9][a-z0-9-]{1,63}$/),
  criterion: z.string().max(500).nullish(),
});
export const plannedTasks = z.array(task).min(1).max(8);

/**
 * Only the shape is checked here. Whether the zone exists and the time ever comes is found out
 * when `Repeats.add` runs on acceptance.
 */
const schedule = z.object({
  kind: z.enum(["once", "daily", "interval"]),
  value: z.string().min(1).max(64),
  timezone: z.string().min(1).max(64),
  weekdays: z.string().nullish(),
});

/** What an agent may wish for. */
const wishes = {
  delegate_mission: z.object({
    title: z.string().max(300).default(""),
    goal: z.string().trim().min(1).max(4000),
    success_criteria: z.array(z.string().min(1).max(500)).max(20).default([]),
    constraints: z.array(z.string().min(1).max(2000)).max(10).default([]),
    tasks: z.array(task).max(8).default([]),
    schedule: schedule.optional(),
  }),
  /** Without an id it is the newest mission that still goes on. */
  propose_mission_tasks: z.object({ mission_id: z.string().optional(), tasks: plannedTasks }),
};

export interface Proposal {
  id: string;
  owner_id: string;
  conversation_id: string;
  trace_id: string;
  /**
   * ISO text in UTC, always of the same length for present dates, so that comparing two as strings
   * compares the times.
   */
  expires_at: string;
  status: "open" | "created" | "rejected";
  /**
   * `keep` gets either this or `plan`, so a reader must expect one of them to be absent. The
   * defaults of the schema are already filled in.
   */
  mission?: z.output<typeof wishes.delegate_mission>;
  plan?: { mission_id: string; tasks: z.output<typeof plannedTasks> };
  /** What came of it: a mission or a repeat. */
  made?: string;
}

interface Proposer {
  startedBy: string | null;
  conversationId: string | null;
  traceId: string;
}

/** What agents would begin. Only the person whom they work for can let them. */
export class MissionProposals {
  private readonly all: Records<Proposal>;

  constructor(private readonly engine: Engine) {
    this.all = recordsOf(engine.store, "mission_proposal");
  }

  /**
   * Owner and conversation are both required, because `get` later compares the owner and the card
   * belongs to a conversation.
   */
  private keep({ startedBy, conversationId, traceId }: Proposer, what: Pick<Proposal, "mission" | "plan">): Proposal {
    if (!startedBy || !conversationId) throw new Error("Missions can be proposed in a conversation only.");
    const proposal: Proposal = {
      id: newId("mpr"),
      owner_id: startedBy,
      conversation_id: conversationId,
      trace_id: traceId,
      expires_at: new Date(Date.now() + hoursToDecide * 3_600_000).toISOString(),
      status: "open",
      ...what,
    };
    this.all.put(startedBy, proposal);
    return proposal;
  }

  /** The result of `delegate_mission`, from which the chat draws its card. */
  proposeMission(args: unknown, by: Proposer): object {
    const mission = wishes.delegate_mission.parse(args);
    const { id, conversation_id, expires_at } = this.keep(by, { mission });
    return { ok: true, kind: "mission_delegation_proposal", proposal_id: id, conversation_id, ...mission, expires_at };
  }

  /** The result of `propose_mission_tasks`. */
  proposeTasks(args: unknown, by: Proposer): object {
    const { mission_id: wanted, tasks } = wishes.propose_mission_tasks.parse(args);
    const { missions } = this.engine;
    const own = missions.openIds(by.startedBy ?? "");
    // A given id counts only if it is among the person's open missions. With open ids a and b,
    // asking for b gives b, asking for c ends in the error below, and asking for none takes b, the
    // last.
    const mission = missions.get((wanted ? own.find((id) => id === wanted) : own.at(-1)) ?? "");
    if (!mission) throw new Error("There is no mission to add to.");
    const plan = { mission_id: mission.id, tasks };
    const { id, expires_at } = this.keep(by, { plan });
    return { ok: true, kind: "mission_plan_proposal", proposal_id: id, title: mission.title, ...plan, expires_at };
  }

  get(person: Person, id: string): Proposal {
    const proposal = this.all.get(id);
    // A missing proposal and one of somebody else give the same answer, so ids of others cannot be
    // probed.
    if (proposal?.owner_id !== person.id) throw notFound("proposal");
    return proposal;
  }

  /** Takes a decision. The same one again is a repeat, the other one comes too late. */
  decide(
    proposal: Proposal,
    to: "created" | "rejected",
    make: () => string = () => "",
  ): { made: string; isRepeat: boolean } {
    // This comes before the checks of status and expiry, so a repeated acceptance still gets the
    // id made the first time, even after the deadline, and `make` does not run again.
    if (proposal.status === to) return { made: proposal.made ?? "", isRepeat: true };
    if (proposal.status !== "open") {
      const fields = { code: "proposal_decided", proposal_status: proposal.status };
      throw new Refusal(409, "This proposal was decided before.", fields);
    }
    // Only acceptance expires; an old open proposal can still be rejected. The exact moment of
    // expiry already counts as too late.
    if (to === "created" && proposal.expires_at <= new Date().toISOString())
      throw new Refusal(410, "This proposal has expired.", { code: "proposal_expired" });
    // `make` runs before the status changes. If it throws, `put` is not reached and the proposal
    // stays open for another try.
    return this.engine.store.write(() => {
      const made = make();
      this.all.put(proposal.owner_id, { ...proposal, status: to, made });
      return { made, isRepeat: false };
    });
  }
}

/*
 * Holds the waiting proposals of one agent, offers the first and carries out the decision on it.
 * The list is loaded at once and again at each interval. A decision turns into a note, and unless
 * it failed, its proposal leaves the list so that the next one moves up. An "off" answer empties
 * the list and turns the polling off.
 */
import { useVisibleInterval } from "@core";
import { useCallback, useEffect, useRef, useState } from "react";
import {
  decideInstructionProposal,
  fetchInstructionProposals,
  type InstructionProposal,
  type ProposalAction,
  type ProposalDecisionOutcome,
} from "./instruction-proposal";

export const PROPOSAL_POLL_MS = 15_000;

function noteFor(outcome: ProposalDecisionOutcome, action: ProposalAction): string | null {
  switch (outcome.kind) {
    case "accepted":
      return "Applied the new instructions.";
    case "rejected":
      return "Rejected the proposed instructions.";
    case "stale":
      return "The instructions changed since this was proposed — ask the teammate to propose again.";
    case "decided-elsewhere":
      return "Already decided elsewhere.";
    case "gone":
      // There is nothing to tell, but `decide` still takes the proposal off the list.
      return null;
    case "error":
      return `Could not ${action}: ${outcome.message}`;
  }
}

/** The first proposal of an agent that waits for a decision, and the way to decide. */
export function useInstructionProposals(slug: string, onApplied?: () => void) {
  const [proposals, setProposals] = useState<readonly InstructionProposal[]>([]);
  const [available, setAvailable] = useState(true);
  const [deciding, setDeciding] = useState<ProposalAction | null>(null);
  const [note, setNote] = useState<string | null>(null);
  // What was decided here does not come back with an answer that was on its way.
  const settled = useRef(new Set<string>());

  const load = useCallback(async () => {
    const answer = await fetchInstructionProposals(slug);
    if (answer === "off") setAvailable(false);
    // A null answer leaves the list as it was, so one failed poll does not hide a proposal.
    if (answer) setProposals(answer === "off" ? [] : answer.filter(({ id }) => !settled.current.has(id)));
  }, [slug]);
  const isOn = available && slug !== "";
  useEffect(() => {
    if (isOn) void load();
  }, [isOn, load]);
  useVisibleInterval(() => void load(), PROPOSAL_POLL_MS, isOn);

  const [proposal] = proposals;
  return {
    proposal,
    deciding,
    note,
    async decide(action: ProposalAction) {
      if (!proposal || deciding) return;
      setDeciding(action);
      const outcome = await decideInstructionProposal(slug, proposal.id, action);
      setDeciding(null);
      setNote(noteFor(outcome, action));
      // An error keeps the proposal in place for another try. Every other outcome settles it,
      // "stale" too.
      if (outcome.kind === "error") return;
      settled.current.add(proposal.id);
      setProposals((before) => before.filter(({ id }) => id !== proposal.id));
      if (outcome.kind === "accepted") onApplied?.();
    },
  };
}

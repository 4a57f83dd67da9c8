/*
 * Holds the phases of a proposal card and the moves between them. initialPhase picks the first
 * from a recalled decision or the expiry time, phaseAfter maps a request's outcome onto the next,
 * and rememberPhase stores settled ones for initialPhase to find under the same id. Of the
 * outcomes, only an error leads back to pending.
 */
import type { CreateOutcome } from "../proposals/create-mission";
import {
  type ProposalDecision,
  recallProposalDecision,
  rememberProposalDecision,
} from "../proposals/proposal-decisions";
import type { SetUpOutcome } from "../repeats/schedule-requests";
import { type MissionNote, noteOf } from "../requests/mission-messages";

export type ProposalAction = "confirm" | "dismiss";

export type ProposalPhase =
  | { kind: "pending"; busy: ProposalAction | null; note: MissionNote | null }
  | { kind: "created"; missionId: string; note: MissionNote }
  | { kind: "final"; state: ProposalDecision["state"]; note: MissionNote }
  /** Nobody knows whether it was made. */
  | { kind: "unknown"; note: MissionNote };

type DecisionTexts = Record<ProposalDecision["state"], string>;

export const MISSION_DECISION_TEXTS: DecisionTexts = {
  created: "Mission created.",
  scheduled: "Repeat set up. Find it under Repeating missions.",
  dismissed: "Dismissed. Nothing was created.",
  expired: "Expired. Ask the agent to propose it again.",
  decided: "This proposal was already decided.",
  unavailable: "This proposal is no longer available.",
};

export const MISSION_PLAN_DECISION_TEXTS: DecisionTexts = {
  created: "Tasks added.",
  scheduled: "This proposal was already decided.",
  dismissed: "Dismissed. No tasks were created.",
  expired: "Expired. Ask the agent to propose the plan again.",
  decided: "This plan was already decided.",
  unavailable: "This plan is no longer available.",
};

export const PENDING: ProposalPhase = { kind: "pending", busy: null, note: null };

/** A card begins with what was decided before, here or in another place of the same chat. */
export function initialPhase(
  { id, expiresMs }: { id: string; expiresMs: number | null },
  texts: DecisionTexts,
  now = Date.now(),
): ProposalPhase {
  // A recalled decision wins over the expiry: a proposal that was created and has since run out
  // still shows as created.
  const decision = recallProposalDecision(id);
  if (decision) {
    const { state, missionId } = decision;
    const note = noteOf(state === "created" ? "ok" : "info", texts[state]);
    // The created phase requires a mission id. A created decision without one becomes final, with
    // the same text and the "ok" note.
    return state === "created" && missionId ? { kind: "created", missionId, note } : { kind: "final", state, note };
  }
  // The limit itself counts as expired, and null means that there is no limit.
  return expiresMs !== null && expiresMs <= now
    ? { kind: "final", state: "expired", note: noteOf("info", texts.expired) }
    : PENDING;
}

export function phaseAfter(outcome: CreateOutcome | SetUpOutcome): ProposalPhase {
  const { note } = outcome;
  switch (outcome.kind) {
    case "created":
      return { kind: "created", missionId: outcome.missionId, note };
    case "scheduled":
      return { kind: "final", state: "scheduled", note };
    case "final":
      return { kind: "final", state: outcome.state, note };
    case "unknown":
      return { kind: "unknown", note };
    case "error":
      // Busy is null again here, so both buttons can be pressed for another try while the note
      // tells what went wrong.
      return { ...PENDING, note };
  }
}

/**
 * Pending and unknown phases are not stored, because neither is a decision that a later card could
 * repeat.
 */
export function rememberPhase(proposalId: string, phase: ProposalPhase): void {
  if (phase.kind === "created") rememberProposalDecision(proposalId, { state: "created", missionId: phase.missionId });
  if (phase.kind === "final") rememberProposalDecision(proposalId, { state: phase.state, missionId: null });
}

export function proposalExpiryText(expiresMs: number | null, now = Date.now()): string | null {
  if (expiresMs === null) return null;
  // Rounds up, so 61 seconds read as 2 min and the last second as 1 min, not 0. Hours are cut down
  // from these minutes: 119 give 1 h.
  const minutes = Math.ceil((expiresMs - now) / 60_000);
  if (expiresMs <= now) return "Expired";
  return minutes < 60 ? `Expires in ${minutes} min` : `Expires in ${Math.floor(minutes / 60)} h`;
}

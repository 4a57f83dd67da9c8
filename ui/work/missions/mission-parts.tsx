/*
 * Supplies the chats with their mission pieces: cards for the results of two tools, and two
 * components of their own. A tool result is untyped, so it first passes a parser chosen by the
 * tool's name, and a card is made only from what that returns.
 */
import { latePart } from "@core";
import type { MissionParts } from "../../agents";
import { parseDelegationProposal, parsePlanProposal } from "./proposals/parse-proposals";

/**
 * All four late parts share this import, so they come from one module.
 */
const cards = () => import("./cards");
const MissionProposalCard = latePart(() => cards().then((module) => module.MissionProposalCard));
const MissionPlanProposalCard = latePart(() => cards().then((module) => module.MissionPlanProposalCard));

/**
 * A falsy parse result is returned as it is, so React shows nothing for it.
 */
function proposalCard(toolName: string, result: unknown) {
  switch (toolName) {
    case "delegate_mission": {
      const proposal = parseDelegationProposal(result);
      return proposal && <MissionProposalCard key={proposal.id} proposal={proposal} />;
    }
    case "propose_mission_tasks": {
      const proposal = parsePlanProposal(result);
      return proposal && <MissionPlanProposalCard key={proposal.id} proposal={proposal} />;
    }
    default:
      return null;
  }
}

/** What chats show of missions. */
export const missionParts: MissionParts = {
  proposalCard,
  MissionCard: latePart(() => cards().then((module) => module.MissionCardLoader)),
  MissionsStrip: latePart(() => cards().then((module) => module.MissionsStrip)),
};

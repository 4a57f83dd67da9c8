import { missionSlot } from "../mission-slot";
import { teamNoteProposalOf } from "../team-notes/team-note-proposal";

/** Whether a call proposes something to the user. Its card knows what they said, whenever it is shown. */
export const isProposal = (toolName: string, result: unknown): boolean =>
  teamNoteProposalOf(toolName, result) !== null || Boolean(missionSlot.parts?.proposalCard(toolName, result));

export { teamNoteProposalOf } from "./team-note-proposal";
export { TeamNoteProposalCard, type TeamNoteProposalCardProps } from "./team-note-proposal-card";

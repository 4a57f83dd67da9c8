export { InstructionProposalCard, type InstructionProposalCardProps } from "./instruction-proposal-card";

export { diffLines } from "./diff-lines";
export { InstructionProposalCard, type InstructionProposalCardProps } from "./instruction-proposal-card";

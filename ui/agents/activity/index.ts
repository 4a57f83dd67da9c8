export * from "./agent-activity";
export type { AgentActivity, AgentTurnState, AgentTurnView, ToolLogEntry } from "./agent-turns";
export { type AwaitedDecision, LiveTurnIndicator, type LiveTurnIndicatorProps } from "./live-turn-indicator";
export {
  hasParkedApprovalFor,
  hasParkedQuestionFor,
  type ParkEntry,
  type ParkedApproval,
  parkedApprovalIds,
  parkKey,
  questionParkKey,
} from "./parked-approvals";
export { type LivenessState, type TurnSigns, turnLiveness } from "./turn-liveness";

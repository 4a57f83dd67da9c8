export * from "./agent-activity";
export type { AgentActivity, AgentTurnState, AgentTurnView, ToolLogEntry } from "./agent-turns";
export { LiveTurnIndicator, type LiveTurnIndicatorProps } from "./live-turn-indicator";
export { hasParkedApprovalFor, type ParkEntry, type ParkedApproval, parkKey } from "./parked-approvals";
export { formatElapsed, type LivenessState, type TurnSigns, turnLiveness } from "./turn-liveness";

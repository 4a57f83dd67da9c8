export { AgentSessionCard, type AgentSessionCardProps, type SessionActions } from "./agent-session-card";
export { AgentSessionCards, type AgentSessionCardsProps } from "./agent-session-cards";
export { SessionDetailsPanel, type SessionDetailsPanelProps, SessionStepRow } from "./session-details-panel";

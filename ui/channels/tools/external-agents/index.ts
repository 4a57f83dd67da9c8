/** Agents that run outside and belong to a channel. The console's pages of external bots use the same pieces. */
export * from "./agent-badges";
export * from "./agent-failures";
export * from "./agent-rules";
export * from "./agent-texts";
export { EXTERNAL_AGENTS, externalAgentsPath } from "./agents-client";
export { CopyField, type CopyFieldProps } from "./copy-field";
export * from "./external-agent";
export {
  ExternalAgentConnectionBlock,
  type ExternalAgentConnectionBlockProps,
} from "./external-agent-connection-block";
export { ExternalAgentRevokeButton, type ExternalAgentRevokeButtonProps } from "./external-agent-revoke-button";
export { GrokRoutineCredentials, type GrokRoutineCredentialsProps } from "./grok-routine-credentials";
export { InviteExternalAgentWizard, type InviteExternalAgentWizardProps } from "./invite-external-agent-wizard";
export * from "./status-labels";
export { type ExternalAgents, type RotatedToken, useExternalAgents } from "./use-external-agents";

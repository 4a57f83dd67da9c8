/** Workflows that run by what happens in a channel: what they do to others, who agreed to it, and what came of it. */
export * from "./automation-client";
export { AutomationRunsPanel, type AutomationRunsPanelProps } from "./automation-runs-panel";
export type { ParsedChannelHook } from "./channel-hook";
export { FlowConsentCard, type FlowConsentCardProps } from "./flow-consent-card";
export type { FlowDisclosure } from "./flow-disclosure";
export { recreateConsentedTrigger } from "./recreate-trigger";
export { RunList } from "./run-list";
export { TRIGGER_EVENT_LABELS, triggerEventLabel } from "./trigger-events";

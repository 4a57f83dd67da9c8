export * from "./agent-chat-header";
export type { AgentSettingsTab } from "./agent-settings-tabs";

/** What the other groups of pages use of agents: message text, cards of what waits for a person, and who is at work. */
export * from "./activity";
export * from "./agent-replies";
export * from "./app-slot";
export * from "./approvals";
export { ArtifactPanel, SandboxedPreviewFrame } from "./artifact-panel";
export * from "./artifacts";
export { askAgentOnce } from "./ask-agent-once";
export * from "./ask-user";
export { AgentConversation, type AgentConversationProps } from "./chat";
export { ChatMarkdownText } from "./chat-messages/chat-markdown-text";
export * from "./connection-needed";
export * from "./grants";
export { diffLines } from "./instruction-proposals";
export * from "./mission-id-of";
export * from "./mission-slot";
export {
  OssenSidebarSection,
  type OssenSidebarSectionProps,
  OssenView,
  type OssenViewProps,
} from "./ossen";
export * from "./pending";
export { ProjectSettingsModal, type ProjectSettingsModalProps } from "./project-settings";
export * from "./rich-blocks";
export { type AgentExecutionStep, AgentRightPanel, type AgentRightPanelProps, type RightPanelTab } from "./right-panel";
export * from "./routines";
export * from "./runs";
export * from "./text";
export { PlainText } from "./text/plain-text";
export {
  forgetViewedChannel,
  viewContextForChannel,
  viewContextForChannelList,
  viewContextForRun,
  viewContextForTask,
} from "./view-context";
export * from "./work-objects";

/** What the other groups of pages use of agents: message text, cards of what waits for a person, and who is at work. */
export * from "./activity";
export * from "./agent-replies";
export * from "./approvals";
export * from "./artifacts";
export * from "./ask-user";
export { AgentConversation, type AgentConversationProps } from "./chat";
export * from "./grants";
export * from "./parse-engine-time";
export * from "./pending";
export * from "./rich-blocks";
export * from "./text";
export { viewContextForChannel } from "./view-context";
export * from "./work-objects";

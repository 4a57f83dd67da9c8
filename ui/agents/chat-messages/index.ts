export * from "./agent-chat-thread";
export * from "./block-action-text";
export * from "./chat-contexts";

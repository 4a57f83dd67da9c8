export * from "./chat-thread";
export * from "./thread-context";
export * from "./thread-message";

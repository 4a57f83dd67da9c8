export * from "./call-outcome";
export * from "./chat-thread";
export * from "./thread-context";
export * from "./thread-message";
export * from "./unheard-questions";
export * from "./use-thread-report";

export * from "./agent-chat-header";

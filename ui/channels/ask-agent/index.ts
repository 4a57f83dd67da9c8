export * from "./chat-prefill";
export * from "./hand-question-to-agent";
export * from "./quote-untrusted-text";
export * from "./safe-chat-prompt";
export * from "./search-question";

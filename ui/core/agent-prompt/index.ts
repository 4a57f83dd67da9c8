export * from "./chat-prefill";
export * from "./quote-untrusted-text";
export * from "./safe-chat-prompt";

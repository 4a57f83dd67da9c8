export * from "./agent-chat-composer";
export { extractMentionSlugs } from "./agent-mentions";
export * from "./ime-guarded-composer-input";

export * from "./entity-envelope";
export * from "./send-failure-text";
export * from "./tool-call-card";
export { approvalOf, askOf, needsOwnCard } from "./tool-result";
export * from "./tool-title-case";

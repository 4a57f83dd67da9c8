export * from "./announce-waiting-approvals";
export * from "./answer-ask";
export * from "./fetch-pending";
export * from "./pending-interactions";
export * from "./restored-pending-items";
export * from "./select-pending";
export * from "./use-pending-conversation-items";

export * from "./announce-coming-approvals";
export * from "./answer-ask";
export * from "./awaited-conversations";
export * from "./fetch-pending";
export * from "./pending-interactions";
export * from "./restored-pending-items";
export * from "./select-pending";
export * from "./use-pending-conversation-items";

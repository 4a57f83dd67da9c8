export * from "./draft-key";
export * from "./draft-labels";
export * from "./queued-drafts";
export * from "./saved-drafts";
export * from "./unsent-texts";

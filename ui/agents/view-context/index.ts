export * from "./use-view-context-fetch";
export * from "./view-context";
export { ViewContextChip } from "./view-context-chip";
export type { ViewContextOutcome } from "./view-context-outcome";

export * from "./ai-column";
export * from "./cell-value";
export * from "./date-key";
export * from "./list-record";
export * from "./list-requests";

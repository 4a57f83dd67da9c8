export * from "./answer-ask";
export * from "./fetch-pending";
export * from "./pending-interactions";
export * from "./select-pending";

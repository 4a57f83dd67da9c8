/** What a workflow is: its records, how steps and graph become each other, and what the engine is asked. */
export * from "./activate-flow";
export * from "./flow";
export * from "./flow-client";
export * from "./flow-errors";
export * from "./flow-step";
export * from "./graph-to-steps";
export * from "./json-object-text";
export * from "./new-ids";
export * from "./node-types";
export * from "./save-state";
export * from "./step-order";
export * from "./steps-to-graph";
export * from "./validate-flow-graph";
export * from "./validate-linear-flow";

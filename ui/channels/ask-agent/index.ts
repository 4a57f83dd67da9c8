export * from "./hand-question-to-agent";
export * from "./search-question";

export * from "./routine-templates";
export * from "./schedule-label";

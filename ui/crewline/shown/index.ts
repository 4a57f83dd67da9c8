export * from "./known-tasks";
export * from "./shown-task";
export { useTaskChanges } from "./task-changes";

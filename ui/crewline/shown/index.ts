export * from "./known-tasks";
export * from "./shown-task";
export { followTasks, useTaskChanges } from "./task-changes";

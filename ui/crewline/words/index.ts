export * from "./assignees";
export * from "./statuses";
export * from "./task-ids";

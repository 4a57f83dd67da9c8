export * from "./scheduled-task";
export * from "./scheduled-task-requests";

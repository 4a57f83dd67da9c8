export * from "./scheduled-task-requests";

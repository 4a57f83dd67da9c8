export * from "./group-mission-children";
export * from "./mission-projection";
export * from "./mission-status";
export * from "./mission-task";
export * from "./mission-text";

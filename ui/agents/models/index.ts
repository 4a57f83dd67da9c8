export * from "./chat-mode-toggle";
export * from "./model-picker";
export * from "./model-roles";

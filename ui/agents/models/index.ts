export * from "./agent-settings-dialog";
export * from "./chat-mode-toggle";
export * from "./model-picker";
export * from "./model-roles";
export * from "./model-select-field";
export * from "./use-model-roles";

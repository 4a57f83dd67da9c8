export * from "./save-for-later-button";
export * from "./saved-item";
export * from "./saved-items-client";

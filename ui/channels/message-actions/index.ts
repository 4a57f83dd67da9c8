export * from "./classic-message-toolbar";
export * from "./classic-more-menu";
export * from "./message-hover-toolbar";
export * from "./message-menu-items";
export * from "./message-row-actions";
export * from "./message-shortcuts";
export * from "./row-popover";
export { useToolbarRovingFocus } from "./use-toolbar-roving-focus";

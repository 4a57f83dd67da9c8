export * from "./move-selection-by-key";
export * from "./pane-escape";
export * from "./scroll-near";
export * from "./side-pane";
export * from "./take-lost-focus";
export * from "./use-follow-end";
export * from "./use-pane-layout";
export * from "./watch-size";

export * from "./scroll-anchor";
export * from "./side-pane";
export * from "./side-pane-frame";
export * from "./use-side-pane-stack";
export * from "./use-split-pane-layout";

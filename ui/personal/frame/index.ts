export * from "./clip-text";
export * from "./detail-pane";
export * from "./find-bar";
export * from "./list-loading";
export * from "./personal-screen";
export * from "./refusals";
export * from "./use-detail-selection";

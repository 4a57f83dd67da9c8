export * from "./clip-text";
export * from "./find-bar";
export * from "./list-loading";
export * from "./load-more";
export * from "./personal-screen";
export * from "./refusals";

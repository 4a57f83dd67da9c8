export * from "./clip-text";
export * from "./find-bar";
export * from "./list-loading";
export * from "./personal-screen";
export * from "./refusals";

export { askList, askOne, at, tell, tellFor } from "./ask";
export * from "./boards";
export * from "./notifications";
export * from "./planning";
export * from "./runs";
export * from "./tasks";

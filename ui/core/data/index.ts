/** How screens read what the engine knows, and change it. */
export { loadWhatFailed } from "./cache";
export {
  changeShared,
  fetchShared,
  invalidate,
  MAIN_SCREEN_LIST,
  readShared,
  type SharedQuery,
  sharedQuery,
} from "./shared-query";
export * from "./take-answer";
export * from "./use-is-shown";
export * from "./use-loaded";
export { useLooksAgain } from "./use-looks-again";
export * from "./use-newest";
export * from "./use-one-at-a-time";
export * from "./use-pages";
export * from "./use-writes";

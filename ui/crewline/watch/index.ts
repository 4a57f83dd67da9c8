export { NOTIFICATION_MARK_KEY } from "./kept";
export * from "./notice-text";
export * from "./open-task";
export * from "./watch-events";
export {
  type CrewlineWatchEntry,
  getWatchedTask,
  listWatchedTaskIds,
  newestAgentCommentTime,
  updateWatchedTask,
  WATCHLIST_LIMIT,
  watchCrewlineTask,
} from "./watched-tasks";

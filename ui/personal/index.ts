/** What the shell and the other groups show of the user's own pages. */
export { leaveActivityPlace } from "./activity/activity-place";
export { ACTIVITY_READ_EVENT, activityUnreadForActorFilter, parseUnreadSummary } from "./activity/actor-filter";
export * from "./preferences";

/** The pages themselves come when they are first opened. */
export const PERSONAL_PAGES = {
  activity: () => import("./activity"),
  later: () => import("./later"),
  directory: () => import("./directory"),
  files: () => import("./files"),
};

import { localStore, onUserAuthCleared, userStorage } from "@core";

export const WATCH_KEY = "qor:cwlWatch";
export const EVENTS_KEY = "qor:cwlEvents";
/** The time of the newest notification that was dealt with. */
export const NOTIFICATION_MARK_KEY = "qor:cwlNotifHwm";

// The next user must not read what the last one's tasks were about. It runs before the stores read anew. The host keeps
// them apart for each user, who has to find them again: without the mark, what came since would not be told.
onUserAuthCleared(() => {
  if (userStorage() !== localStorage) return;
  for (const key of [WATCH_KEY, EVENTS_KEY, NOTIFICATION_MARK_KEY]) localStore.set(key, null);
});

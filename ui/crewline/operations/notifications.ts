import { numberOf, recordOf } from "@core";
import { parseCrewlineNotification } from "../records";
import { crewlineFetch, unwrapCrewlineList } from "../transport";
import { at, tell } from "./ask";

/** What the boards have to tell the user. Refused with 404 or 501 where they keep no such list. */
export async function listNotifications({ unreadOnly = true, limit = 50 } = {}) {
  const answer = await crewlineFetch(`/notifications?${unreadOnly ? "unread=true&" : ""}limit=${limit}`);
  return {
    notifications: unwrapCrewlineList(answer).map(parseCrewlineNotification),
    unreadCount: numberOf(recordOf(recordOf(answer)["meta"])["unreadCount"]) ?? 0,
  };
}

export const markNotificationRead = (id: string) => tell("PATCH", at`/notifications/${id}/read`, {});
export const markAllNotificationsRead = () => tell("POST", "/notifications/read-all", {});

/** The boards then tell this user of what happens to the task. */
export const watchTaskOnServer = (taskId: string) => tell("POST", at`/tasks/${taskId}/watchers`, {});

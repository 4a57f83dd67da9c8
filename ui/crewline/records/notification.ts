/*
 * Reads a notification from an answer of the service, with defaults for some absent members; a
 * missing type becomes "comment".
 */
import { Fields } from "./fields";

export type CrewlineNotification = ReturnType<typeof parseCrewlineNotification>;

/**
 * Either sign is enough for a read one: isRead false together with a read_at time still gives
 * true.
 */
export function parseCrewlineNotification(value: unknown) {
  const notification = new Fields(value);
  return {
    id: notification.text("id") ?? "",
    /** "status_change" marks a change of the task's status. */
    type: notification.text("type") ?? "comment",
    title: notification.text("title") ?? "",
    message: notification.text("message"),
    taskId: notification.text("taskId"),
    runId: notification.text("runId"),
    commentId: notification.text("commentId"),
    isRead: notification.flag("isRead") || notification.text("readAt") !== undefined,
    createdAt: notification.text("createdAt"),
    metadata: notification.object("metadata") ?? {},
  };
}

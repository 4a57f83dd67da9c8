import { listOf, recordOf, requestJson, textOf } from "@core";

export interface CrewlineNotification {
  id: string;
  /** "status_change" marks a change of the task's status. */
  type: string;
  title: string;
  message: string;
  taskId?: string;
  createdAt?: string;
  /** The new status, for a change of status. */
  newStatus?: string;
}

export interface TaskStatus {
  id: string;
  title?: string;
  status?: string;
}

export interface TaskComment {
  /** "agent", "system" or "human". */
  authorType: string;
  authorName?: string;
  content: string;
  createdAt?: string;
}

const TIMEOUT_MS = 20_000;

const ask = <T>(path: string, parse: (list: unknown[]) => T) =>
  requestJson(`/api/crewline${path}`, {
    timeout: TIMEOUT_MS,
    parse: (answer) => parse(listOf(recordOf(answer)["data"])),
  });

const tell = (method: string, path: string) =>
  requestJson(`/api/crewline${path}`, { method, json: {}, timeout: TIMEOUT_MS });

const pathId = encodeURIComponent;

/** A board writes a name now as one word, now with an underscore. */
const textIn = (fields: Record<string, unknown>, ...names: string[]) =>
  names.map((name) => textOf(fields[name])).find((text) => text !== undefined);

function parseNotification(value: unknown): CrewlineNotification[] {
  const fields = recordOf(value);
  const id = textOf(fields["id"]);
  if (!id) return [];
  return [
    {
      id,
      type: textOf(fields["type"]) ?? "comment",
      title: textOf(fields["title"]) ?? "",
      message: textOf(fields["message"]) ?? "",
      taskId: textIn(fields, "taskId", "task_id"),
      createdAt: textIn(fields, "createdAt", "created_at"),
      newStatus: textOf(recordOf(fields["metadata"])["to"]),
    },
  ];
}

/** What the board has to tell the user. Fails with the status 404 or 501 where it has no such list. */
export const listUnreadNotifications = (): Promise<CrewlineNotification[]> =>
  ask("/notifications?unread=true&limit=50", (list) => list.flatMap(parseNotification));

export const markNotificationRead = (id: string) => tell("PATCH", `/notifications/${pathId(id)}/read`);
export const markAllNotificationsRead = () => tell("POST", "/notifications/read-all");

export const listCrewlineTasks = (): Promise<TaskStatus[]> =>
  ask("/tasks", (list) =>
    list.flatMap((value) => {
      const task = recordOf(value);
      const id = textOf(task["id"]);
      return id ? [{ id, title: textOf(task["title"]), status: textOf(task["status"]) }] : [];
    }),
  );

/** In the order in which they were written. */
export const listCrewlineTaskComments = (taskId: string): Promise<TaskComment[]> =>
  ask(`/comments/task/${pathId(taskId)}`, (list) =>
    list
      .map((value) => {
        const comment = recordOf(value);
        return {
          authorType: textIn(comment, "authorType", "author_type") ?? "human",
          authorName: textIn(comment, "authorName", "author_name"),
          content: textOf(comment["content"]) ?? "",
          createdAt: textIn(comment, "createdAt", "created_at"),
        };
      })
      .toSorted((one, other) => (one.createdAt ?? "").localeCompare(other.createdAt ?? "")),
  );

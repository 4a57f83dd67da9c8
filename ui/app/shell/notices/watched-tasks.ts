import { numberOf, readStoredJson, recordOf, textOf, writeStoredJson } from "@core";

/** A task that the user follows on this computer, and what they know of it. */
export interface WatchedTask {
  id: string;
  taskKey?: string;
  title?: string;
  lastStatus?: string;
  /** When an agent last commented: 0 while nobody has looked, 1 when there was no such comment. */
  lastCommentTs: number;
  addedAt: number;
}

const WATCH_KEY = "qor:cwlWatch";

const parseWatchedTask = ([id, value]: [string, unknown]): [string, WatchedTask] => {
  const entry = recordOf(value);
  return [
    id,
    {
      id,
      taskKey: textOf(entry["taskKey"]),
      title: textOf(entry["title"]),
      lastStatus: textOf(entry["lastStatus"]),
      lastCommentTs: numberOf(entry["lastCommentTs"]) ?? 0,
      addedAt: numberOf(entry["addedAt"]) ?? 0,
    },
  ];
};

const readAll = () => new Map(Object.entries(recordOf(readStoredJson(WATCH_KEY))).map(parseWatchedTask));

export const listWatchedTaskIds = (): string[] => [...readAll().keys()];
export const getWatchedTask = (taskId: string): WatchedTask | undefined => readAll().get(taskId);

/** What was seen of a followed task. Its comment time only rises. */
export function updateWatchedTask(taskId: string, seen: { lastCommentTs?: number; status?: string }): void {
  const tasks = readAll();
  const task = tasks.get(taskId);
  if (!task) return;
  const lastCommentTs = Math.max(task.lastCommentTs, seen.lastCommentTs ?? 0);
  const lastStatus = seen.status || task.lastStatus;
  if (lastCommentTs === task.lastCommentTs && lastStatus === task.lastStatus) return;
  tasks.set(taskId, { ...task, lastCommentTs, lastStatus });
  writeStoredJson(WATCH_KEY, Object.fromEntries(tasks));
}

import {
  createUserStore,
  numberOf,
  parseEngineTime,
  perUser,
  readStoredJson,
  recordOf,
  textOf,
  writeStoredJson,
} from "@core";
import { watchTaskOnServer } from "../operations/notifications";
import { WATCH_KEY } from "./kept";

/** A task that the user follows on this computer, and what they know of it. */
export interface CrewlineWatchEntry {
  id: string;
  taskKey?: string;
  title?: string;
  lastStatus?: string;
  /** When an agent last commented: 0 while nobody has looked, 1 when the next such comment is news. */
  lastCommentTs: number;
  addedAt: number;
}

export const WATCHLIST_LIMIT = 40;

const parseEntry = ([id, value]: [string, unknown]): [string, CrewlineWatchEntry] => {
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

type Watchlist = ReadonlyMap<string, CrewlineWatchEntry>;

const watchlist = createUserStore<Watchlist>(
  () => new Map(Object.entries(recordOf(readStoredJson(WATCH_KEY))).map(parseEntry)),
);
export const subscribeWatchedTasks = (listener: () => void) => watchlist.subscribe(listener);

function store(next: Watchlist): void {
  writeStoredJson(WATCH_KEY, Object.fromEntries(next));
  watchlist.setState(next, true);
}

export const listWatchedTaskIds = (): string[] => [...watchlist.getState().keys()];
export const getWatchedTask = (taskId: string): CrewlineWatchEntry | undefined => watchlist.getState().get(taskId);

const watchedOnServer = perUser(new Set<string>());

/** To arm it makes the newest comment of an agent news, even one that is already there. */
export function watchCrewlineTask(
  task: { id: string; taskKey?: string; title?: string; status?: string },
  { arm = false } = {},
): void {
  const { id, taskKey, title, status } = task;
  if (!id) return;
  const known = getWatchedTask(id);
  const entry: CrewlineWatchEntry = {
    id,
    taskKey: taskKey ?? known?.taskKey,
    title: title ?? known?.title,
    lastStatus: known?.lastStatus ?? status,
    lastCommentTs: known?.lastCommentTs ?? (arm ? 1 : 0),
    addedAt: known?.addedAt ?? Date.now(),
  };
  const entries = [...new Map(watchlist.getState()).set(id, entry)];
  // Those that were added first go first; a sort keeps the order of equal times.
  const extra = entries.toSorted(([, one], [, other]) => one.addedAt - other.addedAt).slice(0, -WATCHLIST_LIMIT);
  const dropped = new Set(extra.map(([gone]) => gone));
  store(new Map(entries.filter(([kept]) => !dropped.has(kept))));

  if (watchedOnServer.has(id)) return;
  watchedOnServer.add(id);
  watchTaskOnServer(id).catch(() => undefined);
}

/** What was seen of a followed task. Its comment time only rises. */
export function updateWatchedTask(taskId: string, seen: { lastCommentTs?: number; status?: string }): void {
  const entry = getWatchedTask(taskId);
  if (!entry) return;
  const lastCommentTs = Math.max(entry.lastCommentTs, seen.lastCommentTs ?? 0);
  const lastStatus = seen.status || entry.lastStatus;
  if (lastCommentTs === entry.lastCommentTs && lastStatus === entry.lastStatus) return;
  store(new Map(watchlist.getState()).set(taskId, { ...entry, lastCommentTs, lastStatus }));
}

/** When an agent or the boards themselves last spoke; 1 when they never did, so that their first word is news. */
export const newestAgentCommentTime = (comments: readonly { authorType?: string; createdAt?: string }[]): number =>
  Math.max(
    1,
    ...comments
      .filter(({ authorType }) => authorType === "agent" || authorType === "system")
      .map(({ createdAt }) => parseEngineTime(createdAt) ?? 0),
  );

import { createUserStore, listOf, readStoredJson, recordOf, writeStoredJson } from "@core";
import { useStore } from "zustand";
import { markAllNotificationsRead, markNotificationRead } from "../operations/notifications";
import { EVENTS_KEY } from "./kept";
import { subscribeWatchedTasks } from "./watched-tasks";

/** Something new about a task that the user follows. */
export interface TaskNotice {
  taskId: string;
  taskKey?: string;
  title?: string;
  kind: "status" | "inbox" | "agent_comment";
  /** The new one, for kind "status". */
  status?: string;
  agentName?: string;
  snippet?: string;
  /** The board's own notification, when it came from one. */
  notifId?: string;
  ts: number;
}

export interface CrewlineWatchEvent extends TaskNotice {
  id: string;
  read: boolean;
}

export const WATCH_EVENT_LIMIT = 50;

const isWatchEvent = (value: unknown): value is CrewlineWatchEvent => {
  const { id, taskId, kind, ts } = recordOf(value);
  return typeof id === "string" && typeof taskId === "string" && typeof kind === "string" && typeof ts === "number";
};

const events = createUserStore<readonly CrewlineWatchEvent[]>(() =>
  listOf(readStoredJson(EVENTS_KEY)).filter(isWatchEvent),
);

/** The newest first. */
export const listWatchEvents = (): readonly CrewlineWatchEvent[] => events.getState();

function store(next: readonly CrewlineWatchEvent[]): void {
  writeStoredJson(EVENTS_KEY, next);
  events.setState(next, true);
}

/** Told of each change of the followed tasks and of what is new about them. */
export function subscribeWatchlist(listener: () => void): () => void {
  const ends = [events.subscribe(listener), subscribeWatchedTasks(listener)];
  return () => {
    for (const end of ends) end();
  };
}

export function pushWatchEvent(notice: TaskNotice): void {
  const { notifId, taskId, kind, ts } = notice;
  const id = notifId ? `n:${notifId}` : `${taskId}:${kind}:${ts}`;
  const known = listWatchEvents();
  if (known.some((event) => event.id === id)) return;
  store([{ ...notice, id, read: false }, ...known].slice(0, WATCH_EVENT_LIMIT));
}

/** What was told of may have other words by now: a comment was changed, or deleted. */
export function retellWatchEvents(notices: readonly TaskNotice[]): void {
  const snippets = new Map(notices.map(({ notifId, snippet }) => [notifId, snippet]));
  const retell = (event: CrewlineWatchEvent) => {
    const { notifId, snippet } = event;
    const isOld = notifId && snippets.has(notifId) && snippets.get(notifId) !== snippet;
    return isOld ? { ...event, snippet: snippets.get(notifId) } : event;
  };
  const known = listWatchEvents();
  const next = known.map(retell);
  if (next.some((event, at) => event !== known[at])) store(next);
}

/** Gives those that the board itself has to mark, too. */
function markRead(isMeant: (event: CrewlineWatchEvent) => boolean): string[] {
  const unread = listWatchEvents().filter((event) => !event.read && isMeant(event));
  if (unread.length > 0) store(listWatchEvents().map((event) => (isMeant(event) ? { ...event, read: true } : event)));
  return unread.flatMap(({ notifId }) => notifId ?? []);
}

const ignore = () => undefined;

/** The marks here stand, whatever the board answers. */
export function markTaskWatchEventsRead(taskId: string): void {
  for (const notifId of markRead((event) => event.taskId === taskId)) markNotificationRead(notifId).catch(ignore);
}

export function markAllWatchEventsRead(): void {
  if (markRead(() => true).length > 0) markAllNotificationsRead().catch(ignore);
}

export const useWatchEvents = (): readonly CrewlineWatchEvent[] => useStore(events);

export const useUnreadWatchEventCount = (): number => useWatchEvents().filter(({ read }) => !read).length;

/*
 * Finds news about tasks and tells it twice over: as a stored watch event and through the host. A
 * poll asks the notification feed, or looks through the watched tasks once the feed has turned out
 * to be missing. A stored time mark keeps the feed's news from being told again; for watched tasks
 * the last status and comment time do so.
 */
import { bridge, localStore, parseEngineTime } from "@core";
import {
  type CrewlineComment,
  type CrewlineTask,
  type CrewlineWatchEntry,
  getOpenCrewlineTask,
  getWatchedTask,
  isClosedStatus,
  listCrewlineTaskComments,
  listCrewlineTasks,
  listNotifications,
  listWatchedTaskIds,
  markNotificationRead,
  NOTIFICATION_MARK_KEY,
  notificationPlainText,
  notificationToWatchEvent,
  pushWatchEvent,
  refusedWith,
  retellWatchEvents,
  type TaskNotice,
  updateWatchedTask,
} from "../../../crewline";

/**
 * The event is stored first and stays even if the host cannot notify or fails to.
 */
function send(notice: TaskNotice): void {
  pushWatchEvent(notice);
  const { notifId: _, ts: __, ...shown } = notice;
  bridge()
    ?.notifyCrewline?.(shown)
    .catch(() => undefined);
}

/** One poll of the task boards after the other; what was dealt with is remembered in between. */
export function createTaskNoticePoll(isStopped: () => boolean): () => Promise<void> {
  // Catches an id that comes twice in one answer, which the mark cannot, as it is read once before
  // the loop.
  const handled = new Set<string>();
  let feedIsMissing = false;

  return async () => {
    if (!feedIsMissing) {
      try {
        const { notifications } = await listNotifications();
        // The user may have left during the request; then neither mark nor events may be touched.
        if (!isStopped())
          announceNew(
            notifications.flatMap((entry) => notificationToWatchEvent(entry) ?? []),
            handled,
          );
        return;
      } catch (failure) {
        // Any other failure ends this run, and the next one asks the feed again. These two answers
        // switch to the watched tasks for as long as this poll lives.
        if (!refusedWith(failure, 404, 501)) return;
        feedIsMissing = true;
      }
    }
    await checkWatchedTasks(isStopped);
  };
}

function announceNew(notices: TaskNotice[], handled: Set<string>): void {
  // Runs for old notices too, so changed words replace those already stored.
  retellWatchEvents(notices);
  const mark = Number(localStore.get(NOTIFICATION_MARK_KEY)) || 0;
  // The floor of 1 sets "polled, but nothing there" apart from 0, "never polled". With mark 5 and
  // times 3 and 9 the new mark is 9, and the loop, still comparing with 5, tells just the 9.
  const newest = Math.max(mark, 1, ...notices.map(({ ts }) => ts));
  if (newest > mark) localStore.set(NOTIFICATION_MARK_KEY, String(newest));
  // The first poll only says from when on a notification is news.
  if (mark === 0) return;

  for (const notice of notices.toSorted((one, other) => one.ts - other.ts)) {
    const { notifId = "", taskId, ts } = notice;
    if (ts <= mark || handled.has(notifId)) continue;
    handled.add(notifId);
    // The user is looking at this task, so its notification is marked read instead of told.
    if (taskId === getOpenCrewlineTask()) markNotificationRead(notifId).catch(() => undefined);
    else {
      const watched = getWatchedTask(taskId);
      send({ ...notice, taskKey: notice.taskKey ?? watched?.taskKey, title: notice.title ?? watched?.title });
    }
  }
}

/** Boards without notifications: the user's tasks are looked through instead. */
async function checkWatchedTasks(isStopped: () => boolean): Promise<void> {
  const ids = listWatchedTaskIds();
  if (ids.length === 0) return;
  // If the list fails, no task has a status this time, but comments are still checked.
  const tasks = await listCrewlineTasks().then(
    (list) => list.tasks,
    (): CrewlineTask[] => [],
  );
  for (const id of ids) {
    // Asked before each task, and its entry read afresh, because the requests for earlier ones
    // take time.
    if (isStopped()) return;
    const watched = getWatchedTask(id);
    if (watched) {
      await checkTask(
        watched,
        tasks.find((task) => task.id === id),
        isStopped,
      );
    }
  }
}

async function checkTask(
  watched: CrewlineWatchEntry,
  task: CrewlineTask | undefined,
  isStopped: () => boolean,
): Promise<void> {
  const { id: taskId, taskKey, lastStatus, lastCommentTs } = watched;
  const status = task?.status;
  const hasEnded = status !== undefined && isClosedStatus(status.toLowerCase());
  // Null stands for a closed task, whose comments are not fetched, and for a failed request.
  const comments = hasEnded ? null : await listCrewlineTaskComments(taskId).catch(() => null);
  if (isStopped()) return;

  const newest = comments && newestAgentComment(comments);
  // Comments that loaded without a word from an agent give 1, so the first one to come is news;
  // undefined says nothing was learned.
  const seen = { lastCommentTs: newest?.at ?? (comments ? 1 : undefined), status };
  if (taskId !== getOpenCrewlineTask()) {
    const about = { taskId, taskKey, title: task?.title ?? watched.title };
    // A lastCommentTs of 0 means there is no baseline yet: what is found now sets it and is not
    // told.
    if (newest && lastCommentTs > 0 && newest.at > lastCommentTs) {
      const snippet = notificationPlainText(newest.content);
      send({ ...about, kind: "agent_comment", agentName: newest.authorName, snippet, ts: newest.at });
    }
    if (status && lastStatus && status !== lastStatus) send({ ...about, kind: "status", status, ts: Date.now() });
  }
  // Done for the task on screen as well, or its changes would be told once the user leaves it.
  updateWatchedTask(taskId, seen);
}

/** The last word of an agent or of the board itself. */
function newestAgentComment(comments: readonly CrewlineComment[]): (CrewlineComment & { at: number }) | undefined {
  // Comments whose time cannot be read get 0 and drop out; with none left the result is undefined.
  return comments
    .filter(({ authorType }) => authorType === "agent" || authorType === "system")
    .map((comment) => ({ ...comment, at: parseEngineTime(comment.createdAt) ?? 0 }))
    .filter(({ at }) => at > 0)
    .toSorted((one, other) => other.at - one.at)[0];
}

/*
 * Loads a task room, then its Crewline task and runs, and carries out the writes that link them.
 * The room comes first, since the other two take their key from its `cwlTaskId`. Each write
 * returns the room as the server now has it, and `replace` puts that into the loaded state, so a
 * new link also changes those keys.
 */
import { cutText, useLoaded, useVisibleInterval, useWrites } from "@core";
import {
  bindTaskRoom,
  getTaskRoom,
  TASK_ROOM_UNAVAILABLE_TEXT,
  type TaskRoom,
  type TaskRoomLinks,
  taskOriginLine,
  unlinkedTasks,
} from "../../channels";
import { createCrewlineTask, getCrewlineTask, listCrewlineTaskRuns } from "../../crewline";

const REFRESH_MS = 15_000;
const MAX_TITLE = 120;

async function loadRoom(slug: string): Promise<TaskRoom> {
  const answer = await getTaskRoom(slug);
  if (answer.ok) return answer.room;
  // A 404 gets the fixed text for an unavailable room; other failures show their own message.
  throw new Error(answer.status === 404 ? TASK_ROOM_UNAVAILABLE_TEXT : answer.message);
}

async function bind(room: TaskRoom, links: TaskRoomLinks): Promise<TaskRoom> {
  const bound = await bindTaskRoom(room.slug, links);
  if (bound.ok) return bound.room;
  throw new Error(bound.message);
}

/** A task that was made before and could not be linked is linked now, instead of a second one. */
async function linkNewTask(room: TaskRoom): Promise<TaskRoom> {
  const { slug, name, originChannelSlug: origin, originMessageId: messageId } = room;
  const title = cutText(name, MAX_TITLE);
  // Spread into the request below, so without a known origin the description is left out
  // altogether.
  const description = origin && messageId ? { description: taskOriginLine(origin, messageId) } : {};
  // `unlinkedTasks` lives outside the hook, so a task that could not be linked is still found
  // after the panel has been left and opened again.
  const task = unlinkedTasks.get(slug) ?? (await createCrewlineTask({ title, ...description }));
  const bound = await bindTaskRoom(slug, { cwlTaskId: task.id });
  if (bound.ok) {
    unlinkedTasks.delete(slug);
    return bound.room;
  }
  // Remembered before the throw; the next press finds it here and tries only the link.
  unlinkedTasks.set(slug, task);
  throw new Error(`${task.key ?? "The task"} was created but could not be linked. ${bound.message}`);
}

/** A task room with its task and what agents have done for it. */
export function useTaskRoom(slug: string) {
  const loaded = useLoaded(slug, loadRoom);
  const room = loaded.value;
  const task = useLoaded(room?.cwlTaskId, getCrewlineTask);
  const runs = useLoaded(room?.cwlTaskId, listCrewlineTaskRuns);
  const writes = useWrites("Crewline is unavailable.");

  const refreshWork = () => {
    void task.reload({ quiet: true });
    void runs.reload({ quiet: true });
  };
  // Polls the task and runs every 15 seconds while the room is open and has a task. The room
  // itself is not polled.
  useVisibleInterval(refreshWork, REFRESH_MS, room?.state === "open" && Boolean(room.cwlTaskId));

  const replace = (next: TaskRoom) => loaded.change(() => next);
  // Does nothing until the room has loaded. Errors are left to `writes`, whose `error` the panel
  // shows.
  const act = (change: (room: TaskRoom) => Promise<TaskRoom>) => {
    if (room) void writes.write("room", () => change(room), replace);
  };
  return {
    loaded,
    task: task.value ?? null,
    runs,
    writes,
    replace,
    refresh() {
      void loaded.reload();
      refreshWork();
    },
    createTask: () => act(linkNewTask),
    linkRun: (cwlRunId: string) => act((known) => bind(known, { cwlRunId })),
  };
}

/*
 * Turns a message into a task room in up to three requests: make the room, make a task, link the
 * two. Each step that fails ends the run with a notice, which names the room if there is one. A
 * task that could not be linked is put into unlinkedTasks, where the next run for that room finds
 * it.
 */
import { cutText, failureText, openPlace } from "@core";
import { type CrewlineTask, createCrewlineTask } from "../../crewline";
import { type ChannelMessage, titleLineOf } from "../record";
import { messageTaskDescription } from "../task-dialog";
import { bindTaskRoom, createTaskRoom } from "./task-room-client";
import { setTaskRoomNotice, type TaskRoomNotice } from "./task-room-notice";
import { unlinkedTasks } from "./unlinked-tasks";

const MAX_TITLE = 120;

type Message = Pick<ChannelMessage, "id" | "parentId" | "content">;

/**
 * Shared by all messages in the window. It is set before the first await, so two calls in a row
 * cannot both get past the check.
 */
let isRunning = false;

/** Opens a room for what a message asks for, with a task linked to it. Another call meanwhile does nothing. */
export async function createTaskRoomFromMessage(channelSlug: string, message: Message): Promise<void> {
  if (isRunning) return;
  isRunning = true;
  setTaskRoomNotice({ kind: "busy", text: "Creating task room…" });
  try {
    setTaskRoomNotice(await openRoom(channelSlug, message));
  } finally {
    isRunning = false;
  }
}

/** The failure, or null when the room is open. */
async function openRoom(channelSlug: string, message: Message): Promise<TaskRoomNotice | null> {
  const created = await createTaskRoom(channelSlug, message.id);
  if (!created.ok) return { kind: "error", text: created.message };
  const { slug: roomSlug, cwlTaskId } = created.room;
  // A room that already has its task is simply opened.
  if (!cwlTaskId) {
    const problem = await linkNewTask(roomSlug, channelSlug, message);
    if (problem) return { kind: "error", roomSlug, text: problem };
  }
  openPlace({ kind: "channel", slug: roomSlug });
  return null;
}

async function linkNewTask(roomSlug: string, channelSlug: string, message: Message): Promise<string | null> {
  const { content } = message;
  let task: Pick<CrewlineTask, "id" | "key">;
  // Covers only the making of the task; bindTaskRoom reports its failures in its result.
  try {
    task =
      unlinkedTasks.get(roomSlug) ??
      (await createCrewlineTask({
        title: cutText(titleLineOf(content.split("\n")[0] ?? ""), MAX_TITLE) || "Task from channel thread",
        description: messageTaskDescription(content, channelSlug, message),
      }));
  } catch (failure) {
    const reason = failure instanceof Error && failure.message ? failureText(failure) : "Crewline is unavailable.";
    // Another sentence follows, so "Boards are closed" gets a full stop, while "Try again!" stays
    // as it is.
    const sentence = /[.!?]$/.test(reason) ? reason : `${reason}.`;
    return `The room was created, but the Crewline task was not: ${sentence} You can link one from the room.`;
  }
  const bound = await bindTaskRoom(roomSlug, { cwlTaskId: task.id });
  if (bound.ok) {
    unlinkedTasks.delete(roomSlug);
    return null;
  }
  unlinkedTasks.set(roomSlug, task);
  return `${task.key ?? "The task"} was created in Crewline but could not be linked to the room. ${bound.message}`;
}

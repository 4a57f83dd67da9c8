import { windowStore } from "@core";
import { markTaskWatchEventsRead } from "../notices";

/** Has the task boards show a task, now or as soon as they are on screen. */
export function openBoardTask(taskId: string): void {
  markTaskWatchEventsRead(taskId);
  windowStore.set("qor:pendingCwlTask", taskId);
  window.dispatchEvent(new CustomEvent("qor:open-cwl-task", { detail: taskId }));
}

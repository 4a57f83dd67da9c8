import { fetchLater } from "@core";

/** What the other groups of pages use of channels. */
export * from "./ask-agent";
export { dropDraft } from "./composer/composer-draft";
export * from "./drafts";
export { commitEdit, type TextEdit } from "./formatting";
export * from "./hooks";
// Not in `@core`, which is loaded first and as a whole: they bring the package along that drags cards.
export { CardDrag, type CardDragProps } from "./lanes/card-drag";
export { LIFT_KEY } from "./lanes/drag-by-key";
export { Lane, type LaneProps } from "./lanes/lane";
export { LiftHint } from "./lanes/lift-hint";
export * from "./members";
export { automationSlot } from "./message-row/automation-slot";
export * from "./options";
export * from "./realtime";
export * from "./record";
export * from "./scheduled-tasks";
export * from "./search";
export {
  assigneeOptions,
  CrewlineTaskModal,
  type CrewlineTaskModalProps,
  taskFieldsOf,
  taskFormOf,
  taskOriginLine,
} from "./task-dialog";
export {
  bindTaskRoom,
  closeTaskRoom,
  getTaskRoom,
  TASK_ROOM_UNAVAILABLE_TEXT,
  type TaskRoom,
  type TaskRoomLinks,
  type TaskRoomOutcome,
} from "./task-room/task-room-client";
export { taskRoomNotice } from "./task-room/task-room-notice";
export { TaskRoomNoticeToast } from "./task-room/task-room-notice-toast";
export { taskRoomSlot } from "./task-room/task-room-slot";
export { unlinkedTasks } from "./task-room/unlinked-tasks";
export * from "./tools/external-agents";
export * from "./top-bar/code-slot";
export * from "./view";

// The host connects the channels soon after the pages are there, whatever is on screen.
fetchLater(async () => (await import("./realtime/background")).followChannels());

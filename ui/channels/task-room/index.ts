export * from "./create-task-room-from-message";
export * from "./task-room-client";
export * from "./task-room-notice";
export { TaskRoomNoticeToast } from "./task-room-notice-toast";
export * from "./unlinked-tasks";

export { TaskRoomPanel } from "./task-room-panel";

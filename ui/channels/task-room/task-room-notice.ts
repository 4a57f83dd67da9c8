import { onUserAuthCleared } from "@core";
import { createStore } from "zustand/vanilla";

export interface TaskRoomNotice {
  kind: "busy" | "error";
  text: string;
  /** The room that was made, though a later step has failed. */
  roomSlug?: string;
}

/** How the making of a task room goes on; one at a time in the window. */
export const taskRoomNotice = createStore<{ notice: TaskRoomNotice | null }>(() => ({ notice: null }));

export const setTaskRoomNotice = (notice: TaskRoomNotice | null): void => taskRoomNotice.setState({ notice });

onUserAuthCleared(() => setTaskRoomNotice(null));

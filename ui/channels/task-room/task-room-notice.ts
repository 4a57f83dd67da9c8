import { createUserStore } from "@core";

export interface TaskRoomNotice {
  kind: "busy" | "error";
  text: string;
  /** The room that was made, though a later step has failed. */
  roomSlug?: string;
}

/** How the making of a task room goes on; one at a time in the window. */
export const taskRoomNotice = createUserStore<{ notice: TaskRoomNotice | null }>(() => ({ notice: null }));

export const setTaskRoomNotice = (notice: TaskRoomNotice | null): void => taskRoomNotice.setState({ notice });

import type { ComponentType } from "react";

/** What stands under "Room" in a task room. Empty until the application sets it: channels know nothing of runs. */
export const taskRoomSlot: { Panel?: ComponentType<{ slug: string }> } = {};

/*
 * Puts the tasks tab behind a dynamic import, wrapped by latePart.
 */
import { latePart } from "@core";

export const ChannelTasksTab = latePart(async () => (await import("./channel-tasks-tab")).ChannelTasksTab);

/*
 * Puts the memory tab behind a dynamic import of its own.
 */
import { latePart } from "@core";

export const ChannelMemoryTab = latePart(async () => (await import("./channel-memory-tab")).ChannelMemoryTab);

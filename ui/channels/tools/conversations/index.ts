/*
 * Puts the inbox behind a dynamic import that runs when latePart calls it.
 */
import { latePart } from "@core";

export const ChannelConversationsInbox = latePart(
  async () => (await import("./channel-conversations-inbox")).ChannelConversationsInbox,
);

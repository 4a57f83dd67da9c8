import { listenerSet } from "@core";

/** The conversation's id, null where only the engine knows it, and whether its chat is on screen. */
const finished = listenerSet<[conversationId: string | null, isOnScreen: boolean]>();

/**
 * An agent has finished a reply in a chat on this page, or goes on with one that nobody looks at any more. Of one that was
 * left is told twice: when it is left, so that lists know it, and when the reply is there.
 */
export const onAgentReplyFinished = finished.add;

export const notifyAgentReplyFinished = (conversationId: string | null, isOnScreen = true): void =>
  finished.tell(conversationId, isOnScreen);

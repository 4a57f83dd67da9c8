/**
 * Gets the conversation's id, null where only the engine knows it, and whether its chat is on screen. One that was left is
 * told of twice: when it is left, so that lists know it, and when the reply is there.
 */
type Listener = (conversationId: string | null, isOnScreen: boolean) => void;

const listeners = new Set<Listener>();

/** An agent has finished a reply in a chat on this page, or goes on with one that nobody looks at any more. */
export function onAgentReplyFinished(listener: Listener): () => void {
  listeners.add(listener);
  return () => void listeners.delete(listener);
}

export function notifyAgentReplyFinished(conversationId: string | null, isOnScreen = true): void {
  for (const listener of [...listeners]) {
    try {
      listener(conversationId, isOnScreen);
    } catch (error) {
      console.error("[agent-chat]", error);
    }
  }
}

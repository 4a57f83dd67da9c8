/** Gets the conversation's id; null for one that has begun where only the engine knows it, such as in a project. */
type Listener = (conversationId: string | null) => void;

const listeners = new Set<Listener>();

/** An agent has finished a reply in a chat on this page. */
export function onAgentReplyFinished(listener: Listener): () => void {
  listeners.add(listener);
  return () => void listeners.delete(listener);
}

export function notifyAgentReplyFinished(conversationId: string | null): void {
  for (const listener of [...listeners]) {
    try {
      listener(conversationId);
    } catch (error) {
      console.error("[agent-chat]", error);
    }
  }
}

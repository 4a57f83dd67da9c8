/** Gets the conversation's id. */
type Listener = (conversationId: string) => void;

const listeners = new Set<Listener>();

/** An agent has finished a reply in a chat on this page. */
export function onAgentReplyFinished(listener: Listener): () => void {
  listeners.add(listener);
  return () => void listeners.delete(listener);
}

export function notifyAgentReplyFinished(conversationId: string): void {
  for (const listener of [...listeners]) {
    try {
      listener(conversationId);
    } catch (error) {
      console.error("[agent-chat]", error);
    }
  }
}

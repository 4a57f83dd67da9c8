import { onUserAuthCleared } from "@core";
import type { ChatThread } from "../chat-thread";

/** Threads that the user has left while their agent was still answering, by conversation. */
const threads = new Map<string, ChatThread>();

// Nothing of theirs may run on, or come back, under the next user.
onUserAuthCleared(() => {
  for (const thread of threads.values()) thread.cancel();
  threads.clear();
});

/** Keeps a thread until its reply is complete: from then on the engine's own record is the better one. */
export function keepWhileRunning(conversationId: string, thread: ChatThread): void {
  if (!thread.isRunning) return;
  threads.set(conversationId, thread);
  const unsubscribe = thread.state.subscribe(({ running }) => {
    if (running) return;
    unsubscribe();
    if (threads.get(conversationId) === thread) threads.delete(conversationId);
  });
}

/** The thread to go on with, when its agent still answers. */
export const runningThread = (conversationId: string): ChatThread | undefined => threads.get(conversationId);

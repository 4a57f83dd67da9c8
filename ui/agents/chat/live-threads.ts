import { perUser } from "@core";
import type { ChatThread } from "../chat-thread";

class LiveThreads extends Map<string, ChatThread> {
  /** Nothing of theirs may run on under the next user. */
  override clear(): void {
    for (const thread of this.values()) thread.cancel();
    super.clear();
  }
}

/** Threads that the user has left while their agent was still answering, by conversation. */
const threads = perUser(new LiveThreads());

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

import { perUser } from "@core";
import { announceApproval, approvalRecordFromProps } from "../approvals";
import type { ChatThread, ThreadMessage } from "../chat-thread";
import { approvalOf } from "../tool-calls";

class LiveThreads extends Map<string, ChatThread> {
  /** Nothing of theirs may run on under the next user. */
  override clear(): void {
    for (const thread of this.values()) thread.cancel();
    super.clear();
  }
}

/** Threads that the user has left while their agent was still answering, by conversation. */
const threads = perUser(new LiveThreads());

/** Its card, which would tell the user, is drawn only in the open chat. */
function announceWhatWaits(reply: ThreadMessage | undefined): void {
  const last = reply?.parts.at(-1);
  const approval = last?.type === "tool-call" && approvalOf(last.toolName, last.args, last.result);
  if (approval) announceApproval(approvalRecordFromProps(approval));
}

/** Keeps a thread until its reply is complete: from then on the engine's own record is the better one. */
export function keepWhileRunning(conversationId: string, thread: ChatThread): void {
  if (!thread.isRunning) return;
  threads.set(conversationId, thread);
  const unsubscribe = thread.state.subscribe(({ running, messages }) => {
    announceWhatWaits(messages.at(-1));
    if (running) return;
    unsubscribe();
    if (threads.get(conversationId) === thread) threads.delete(conversationId);
  });
}

/** The thread to go on with, when its agent still answers. */
export const runningThread = (conversationId: string): ChatThread | undefined => threads.get(conversationId);

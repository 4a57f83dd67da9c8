import { writeHere } from "@core";
import { useEffect } from "react";
import { type ChannelMessage, loadMessage } from "../record";

export interface ShellJump {
  messageId?: string | null;
  threadRootId?: string | null;
  /** Another number repeats the jump. */
  token?: number;
}

export interface ShellJumpOptions {
  slug: string;
  request: ShellJump;
  historyLoaded: boolean;
  findMessage: (id: string) => ChannelMessage | undefined;
  openThread: (root: ChannelMessage, replyId?: string) => void;
  jump: (messageId: string) => void;
}

/** Goes to the message or the thread that the shell was asked for, such as by a link or a notification. */
export function useShellJumps({ slug, request, historyLoaded, findMessage, openThread, jump }: ShellJumpOptions) {
  const { messageId, threadRootId, token } = request;

  // biome-ignore lint/correctness/useExhaustiveDependencies: another token repeats the jump
  useEffect(() => {
    if (messageId && !threadRootId) jump(messageId);
  }, [messageId, threadRootId, token, jump]);

  useEffect(() => {
    if (token && !threadRootId) writeHere();
  }, [token, threadRootId]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: another token repeats the jump
  useEffect(() => {
    if (!threadRootId || !historyLoaded) return;
    const replyId = messageId && messageId !== threadRootId ? messageId : undefined;
    const root = findMessage(threadRootId);
    if (root) {
      // In a small window a jump closes what stands in the messages' place.
      jump(threadRootId);
      openThread(root, replyId);
      return;
    }
    const leave = new AbortController();
    void loadMessage(slug, threadRootId, leave.signal).then((message) => {
      if (leave.signal.aborted) return;
      if (message) openThread(message, replyId);
      else jump(threadRootId);
    });
    return () => leave.abort();
  }, [threadRootId, historyLoaded, token, slug, findMessage, openThread, jump]);
}

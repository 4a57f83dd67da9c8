import { requestJson } from "@core";
import { useCallback, useEffect, useState } from "react";
import type { JumpRequest } from "../list";
import { type ChannelMessage, parseMessageAnswer } from "../record";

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
  openThread: (root: ChannelMessage) => void;
  jump: (messageId: string) => void;
}

/** A request to the list that can be repeated for the same message. */
export function useJumpRequest(): [JumpRequest | null, (messageId: string) => void] {
  const [request, setRequest] = useState<JumpRequest | null>(null);
  const jump = useCallback((id: string) => setRequest((before) => ({ id, nonce: (before?.nonce ?? 0) + 1 })), []);
  return [request, jump];
}

/** Goes to the message or the thread that the shell was asked for, such as by a link or a notification. */
export function useShellJumps({ slug, request, historyLoaded, findMessage, openThread, jump }: ShellJumpOptions) {
  const { messageId, threadRootId, token } = request;

  // biome-ignore lint/correctness/useExhaustiveDependencies: another token repeats the jump
  useEffect(() => {
    if (messageId && !threadRootId) jump(messageId);
  }, [messageId, threadRootId, token, jump]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: another token repeats the jump
  useEffect(() => {
    if (!threadRootId || !historyLoaded) return;
    const root = findMessage(threadRootId);
    if (root) {
      // In a small window a jump closes what stands in the messages' place.
      jump(threadRootId);
      openThread(root);
      return;
    }
    const leave = new AbortController();
    const path = `/api/channels/${encodeURIComponent(slug)}/messages/${encodeURIComponent(threadRootId)}`;
    requestJson(path, { signal: leave.signal, parse: parseMessageAnswer })
      .catch(() => null)
      .then((message) => {
        if (leave.signal.aborted) return;
        if (message) openThread(message);
        else jump(threadRootId);
      });
    return () => leave.abort();
  }, [threadRootId, historyLoaded, token, slug, findMessage, openThread, jump]);
}

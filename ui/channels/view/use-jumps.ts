import { useEffect, useRef, useState } from "react";
import { type JumpRequest, useStableCallback } from "../list";
import { type ChannelMessage, loadMessage } from "../record";

export interface JumpsOptions {
  slug: string;
  /** It could not be loaded yet, as without a connection. */
  historyFailed: boolean;
  findMessage: (id: string) => ChannelMessage | undefined;
  /** Brings what surrounds a message into the list. */
  loadAround: (id: string) => Promise<boolean>;
  /** The list of messages comes on screen. */
  showList: () => void;
  openThread: (root: ChannelMessage, replyId?: string) => void;
  onUnresolved: () => void;
}

/** Goes to any message of the channel: an older one is loaded with what surrounds it, a reply is shown in its thread. */
export function useJumps(options: JumpsOptions) {
  const [jumpRequest, setJumpRequest] = useState<JumpRequest | null>(null);
  const request = (id: string) => setJumpRequest((before) => ({ id, nonce: (before?.nonce ?? 0) + 1 }));
  /** The jump that the user wants now, whether the engine was asked for its message, and whether it waits for the history. */
  const wanted = useRef({ isSought: false, waits: false });

  const { historyFailed } = options;
  useEffect(() => {
    if (historyFailed || !wanted.current.waits) return;
    wanted.current.waits = false;
    setJumpRequest((before) => before && { ...before, nonce: before.nonce + 1 });
  }, [historyFailed]);

  const jump = useStableCallback((messageId: string) => {
    wanted.current = { isSought: false, waits: false };
    options.showList();
    request(messageId);
  });

  const onJumpUnresolved = useStableCallback(async (id: string) => {
    const { slug, findMessage, loadAround, openThread, onUnresolved } = options;
    // The list says so, and the jump follows once the history is there.
    const own = wanted.current;
    own.waits = historyFailed;
    if (historyFailed) return;
    const openReply = async (rootId: string) => {
      const root = findMessage(rootId) ?? (await loadMessage(slug, rootId));
      if (own !== wanted.current) return;
      if (root) openThread(root, id);
      else onUnresolved();
    };
    const known = findMessage(id);
    if (known?.parentId) return openReply(known.parentId);
    if (own.isSought) return onUnresolved();
    own.isSought = true;
    const [isLoaded, message] = await Promise.all([loadAround(id).catch(() => false), loadMessage(slug, id)]);
    if (own !== wanted.current) return;
    if (isLoaded) request(id);
    else if (message?.parentId) await openReply(message.parentId);
    else onUnresolved();
  });

  return { jump, jumpRequest, onJumpUnresolved };
}

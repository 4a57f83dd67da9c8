import { useCallback, useEffect, useMemo, useState } from "react";
import { useStore } from "zustand";
import type { ChannelCallbacks } from "./channel-callbacks";
import { type ChannelSocketActions, createChannelSocket } from "./channel-socket";
import type { ChannelSocketState, PendingAskUser } from "./channel-socket-state";
import { usePendingInteractionResync } from "./use-pending-interaction-resync";

export interface ChannelSocketOptions extends ChannelCallbacks {
  channelSlug: string;
  channelId: string;
  /** Empty while nobody is signed in. */
  userId: string;
  /** Stands on the user's own messages until they are stored. */
  userName?: string;
  enabled?: boolean;
}

export interface ChannelRealtime extends ChannelSocketState, ChannelSocketActions {
  /** Messages on their way to the engine. */
  pendingCount: number;
}

/** The live state of one channel, and the commands of its user. The history is loaded by the channel's view. */
export function useChannelSocket({
  channelSlug,
  channelId,
  userId,
  userName = "",
  enabled = true,
  ...callbacks
}: ChannelSocketOptions): ChannelRealtime {
  const [socket, setSocket] = useState(() => createChannelSocket(channelSlug));
  if (socket.slug !== channelSlug) setSocket(createChannelSocket(channelSlug));
  const state = useStore(socket.store);

  const setPendingAskUsers = useCallback(
    (update: (asks: ReadonlyMap<string, PendingAskUser>) => ReadonlyMap<string, PendingAskUser>) =>
      socket.store.setState(({ pendingAskUsers }) => ({ pendingAskUsers: update(pendingAskUsers) })),
    [socket],
  );
  const rememberAnswered = usePendingInteractionResync({
    channelId: enabled ? channelId : "",
    channelSlug,
    connectionState: state.connectionState,
    historyResync: state.historyResync,
    setPendingAskUsers,
    askPermissions: socket.askPermissions,
  });

  useEffect(() => socket.close, [socket]);
  useEffect(() => socket.setUser({ id: userId, name: userName }), [socket, userId, userName]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the callbacks given at the start hold until the next one.
  useEffect(() => {
    if (enabled) return socket.start(callbacks, rememberAnswered);
  }, [socket, userId, enabled, rememberAnswered]);

  const pendingCount = useMemo(
    () => state.messages.filter((message) => message.sendStatus === "sending").length,
    [state.messages],
  );
  return { ...state, ...socket.actions, pendingCount };
}

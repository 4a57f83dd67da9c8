import { bridge, refreshUserToken } from "@core";
import type { ConnectionChange } from "@shared/bridge";
import type { StoreApi } from "zustand/vanilla";
import { isPresenceKnown } from "./background";
import type { LiveFrameOf } from "./channel-frames";
import type { ChannelSocketState } from "./channel-socket-state";
import { createReconnectSettle } from "./reconnect-settle";
import { isStreamSeq } from "./stream-seq-tracker";

const OFFLINE_AFTER_DROPS = 3;

/** Whether a channel is live. The host connects it; what was missed meanwhile is replayed or has to be loaded again. */
export interface ChannelConnection {
  /** Looks whether it stands already, and has it begun otherwise. */
  check(isStopped: () => boolean): Promise<void>;
  changed(change: ConnectionChange): void;
  /** The engine's first frame on a new connection. */
  attached(frame: LiveFrameOf<"connected">): void;
  replayed(): void;
  requestResync(): void;
  /** From now on somebody may write what the history lacks. */
  noteHistory(): void;
  stop(): void;
}

export function createChannelConnection(
  slug: string,
  { setState }: StoreApi<ChannelSocketState>,
  resendPending: () => void,
): ChannelConnection {
  let drops = 0;
  let isFirstAttach = true;
  let hasHistory = false;
  const requestResync = () => setState(({ historyResync }) => ({ historyResync: historyResync + 1 }));
  const settle = createReconnectSettle({
    setReconnecting: (on) => setState({ connectionState: on ? "reconnecting" : "connected" }),
    resendPending,
    requestResync,
  });
  const isConnected = async () => (await bridge()?.getConnectionStates?.())?.[slug] === "connected";

  return {
    async check(isStopped) {
      const isOpen = await isConnected();
      // One writes on after a reload, however slow the line is.
      if (isOpen && !isStopped()) setState({ connected: true });
      // The host says again who is there when a page has not heard it.
      if (!isOpen || !isPresenceKnown(slug)) {
        await bridge()?.refreshChannels?.({ slug, dedupe: true });
        if (!(await isConnected())) return isStopped() ? undefined : setState({ connected: false });
      }
      if (!isStopped()) setState({ connected: true, connectionState: "connected" });
    },
    changed({ connected, resuming }) {
      setState({ connected });
      if (connected) {
        drops = 0;
        if (resuming === true) settle.begin();
        else setState({ connectionState: "connected" });
        return;
      }
      settle.cancel();
      // The socket may have failed because the token ran out: the next attempt then has a fresh one.
      if (drops === 0) void refreshUserToken().catch(() => false);
      drops += 1;
      setState({ connectionState: drops >= OFFLINE_AFTER_DROPS ? "offline" : "reconnecting" });
    },
    attached({ resumeSince, streamSeq }) {
      drops = 0;
      if (isStreamSeq(resumeSince) && isStreamSeq(streamSeq)) settle.begin();
      else {
        settle.finish();
        // Between a history that is there already and the first connection somebody may have written.
        const isLate = isFirstAttach && isStreamSeq(streamSeq) && hasHistory;
        if (isStreamSeq(resumeSince) || isLate) requestResync();
      }
      if (isStreamSeq(streamSeq)) isFirstAttach = false;
    },
    replayed: settle.finish,
    requestResync,
    noteHistory() {
      hasHistory = true;
    },
    stop: settle.cancel,
  };
}

import { parseEngineTime } from "@core";
import type { ComputerControlState, ComputerInputMessage } from "@shared/bridge";
import { createStore } from "zustand/vanilla";
import { type ComputerLease, endText } from "./lease";
import type { LeaseClient, LeaseReadResult, TakeControlRequest } from "./lease-client";
import { type ComputerBridge, openLiveView } from "./live-view";

export interface CloudBrowserState {
  /** False where there is nothing to show, or no way to. */
  available: boolean;
  lease: ComputerLease | null;
  endedText: string | null;
  /** Waits for its decision. */
  approval: (TakeControlRequest & { leaseId: string }) | null;
  busy: "stop" | "control" | "back" | null;
  note: string | null;
  /** The host's last word on who steers. */
  liveState: Pick<ComputerControlState, "owner" | "epoch"> | null;
  /** A picture has come since the view was opened. */
  connected: boolean;
}

const START: CloudBrowserState = {
  ...{ available: true, lease: null, endedText: null, approval: null },
  ...{ busy: null, note: null, liveState: null, connected: false },
};
const READ_MS = 5000;
const READ_SOON_MS = 2000;
const LONGEST_TIMER_MS = 2 ** 31 - 1;
const NOT_GRANTED = "Control was not granted.";
const IDLE = "The session ended. Cloud browsers stop after 5 minutes without activity.";

/** Both must say so: the host knows first, the lease for good. */
export const hasControl = ({ lease, liveState }: CloudBrowserState): boolean =>
  lease?.control === "human" && liveState?.owner === "human";

/** Follows the browser of one conversation, until it is stopped. */
export function watchCloudBrowser(
  conversationId: string,
  api: LeaseClient,
  bridge: ComputerBridge,
  onFrame: (jpeg: Uint8Array) => void,
) {
  const store = createStore<CloudBrowserState>(() => START);
  const { getState, setState } = store;
  let isStopped = false;
  /** An earlier read has shown that there are cloud browsers here. */
  let isKnown = false;
  let isReading = false;
  let readsAgain = false;
  /** Grows when an action makes the answer of a read under way void. */
  let actions = 0;
  let nextRead: ReturnType<typeof setTimeout> | undefined;
  let expiry: ReturnType<typeof setTimeout> | undefined;
  let view: { leaseId: string; close: () => void } | null = null;
  /** These have no live view, or their end was told. */
  const withoutView = new Set<string>();
  const toldEnds = new Set<string>();

  async function read(): Promise<void> {
    clearTimeout(nextRead);
    if (isReading) {
      readsAgain = true;
      return;
    }
    isReading = true;
    const begunAfter = actions;
    const result = await api.readLease(conversationId);
    isReading = false;
    if (isStopped) return;
    if (begunAfter === actions) take(result);
    if (result.kind === "unavailable" && !isKnown) return;
    if (readsAgain) {
      readsAgain = false;
      return read();
    }
    nextRead = setTimeout(read, getState().approval ? READ_SOON_MS : READ_MS);
  }

  function take(result: LeaseReadResult): void {
    if (result.kind === "unavailable") {
      // One lost answer says nothing about a browser that runs.
      if (!isKnown) setState({ available: false, lease: null });
      return;
    }
    isKnown = true;
    const { lease: last, endedText, approval } = getState();
    if (result.kind === "none") {
      const text = endedText ?? (last?.status === "active" ? IDLE : null);
      setState({ available: true, lease: null, endedText: text });
      dropApproval();
    } else if (result.lease.status === "ended" || result.lease.status === "failed") {
      const { id, endReason } = result.lease;
      const text = toldEnds.has(id) ? endedText : endText(endReason);
      toldEnds.add(id);
      setState({ available: true, lease: null, endedText: text });
      dropApproval();
    } else {
      setState({ available: true, lease: result.lease, endedText: null });
      if (approval && approval.leaseId !== result.lease.id) dropApproval();
    }
    followLease();
  }

  function dropApproval(note?: string): void {
    clearTimeout(expiry);
    if (getState().approval) setState({ approval: null, ...(note && { note }) });
  }

  function followLease(): void {
    const { lease } = getState();
    const wanted = lease?.status === "active" && !withoutView.has(lease.id) ? lease.id : null;
    if (view?.leaseId === wanted) return;
    view?.close();
    view = null;
    if (!wanted) return;
    setState({ connected: false, liveState: null });
    const close = openLiveView(bridge, wanted, {
      onFrame(jpeg) {
        if (!getState().connected) setState({ connected: true });
        onFrame(jpeg);
      },
      onControl(liveState) {
        setState({ liveState });
        if (liveState.owner === "human") dropApproval();
        void read();
      },
      onRejected: () => void read(),
      onOpen: () => setState({ note: null }),
      onLost: (note) => setState({ connected: false, ...(note && { note }) }),
      onUnavailable() {
        withoutView.add(wanted);
        setState({ available: false });
        followLease();
      },
    });
    view = { leaseId: wanted, close };
  }

  /** Runs one action at a time; `done` gets what came of a successful one. */
  async function act<T>(
    busy: NonNullable<CloudBrowserState["busy"]>,
    send: (leaseId: string) => Promise<{ ok: true; value: T } | { ok: false; message: string }>,
    done: (value: T, leaseId: string) => void,
  ): Promise<void> {
    const { lease, busy: running } = getState();
    if (!lease || running) return;
    setState({ busy, note: null });
    const result = await send(lease.id);
    if (isStopped) return;
    setState({ busy: null, ...(!result.ok && { note: result.message }) });
    if (!result.ok) return;
    actions++;
    done(result.value, lease.id);
  }

  void read();
  return {
    store,
    stop: () =>
      act("stop", api.stopLease, (_, leaseId) => {
        toldEnds.add(leaseId);
        setState({ endedText: endText("user_stop"), lease: null });
        dropApproval();
        followLease();
      }),
    takeControl: () =>
      act("control", api.requestTakeControl, (request, leaseId) => {
        // It may have ended while the request was under way.
        if (getState().lease?.id !== leaseId) return;
        setState({ approval: { ...request, leaseId } });
        const endsAt = parseEngineTime(request.expiresAt);
        if (endsAt !== null) {
          expiry = setTimeout(() => dropApproval(NOT_GRANTED), Math.min(endsAt - Date.now(), LONGEST_TIMER_MS));
        }
        void read();
      }),
    handBack: () =>
      act("back", api.handBack, () => {
        setState({ liveState: null });
        void read();
      }),
    decided(isApproved: boolean) {
      dropApproval(isApproved ? undefined : NOT_GRANTED);
      if (isApproved && !getState().connected) {
        // It was given up, or opened elsewhere, and whoever has control needs it.
        view?.close();
        view = null;
      }
      void read();
    },
    dismiss: () => setState({ endedText: null }),
    /** Passes on what the user does in the picture, while they have control. */
    send(messages: readonly ComputerInputMessage[]) {
      const { lease, liveState } = getState();
      if (!lease || !liveState || !hasControl(getState())) return;
      for (const message of messages) {
        void bridge.computerViewInput(lease.id, { ...message, epoch: liveState.epoch }).catch(() => undefined);
      }
    },
    close() {
      isStopped = true;
      clearTimeout(nextRead);
      clearTimeout(expiry);
      view?.close();
    },
  };
}

export type CloudBrowserWatch = ReturnType<typeof watchCloudBrowser>;

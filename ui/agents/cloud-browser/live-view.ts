/*
 * Keeps a live view of one lease open through the host and passes its events to a listener. The
 * host reports through subscriptions, while the answer to opening only says whether the attempt
 * failed. Failed openings and broken connections share one retry timer and one count, which an
 * "open" status resets. Stopping silences the listener before it closes the view.
 */
import type { ComputerControlState, ComputerViewStatus, QorBridge } from "@shared/bridge";

export type ComputerBridge = Pick<
  QorBridge,
  | "computerViewOpen"
  | "computerViewClose"
  | "computerViewInput"
  | "onComputerFrame"
  | "onComputerState"
  | "onComputerStatus"
>;

export interface LiveViewListener {
  onFrame: (jpeg: Uint8Array) => void;
  onControl: (control: Pick<ComputerControlState, "owner" | "epoch">) => void;
  /** The engine refused an input: what is known of the lease is old. */
  onRejected: () => void;
  onOpen: () => void;
  /**
   * Called at each break, with or without words, and again with a note when the last retry has
   * failed.
   */
  onLost: (note?: string) => void;
  /** This lease has no live view. */
  onUnavailable: () => void;
}

const MOST_RETRIES = 5;
const LONGEST_WAIT_MS = 15_000;
const ENDED = 1000;
const REPLACED = 4001;

/** Watches a lease's browser through the host, and tries again when the way there breaks. Gives the way to stop. */
export function openLiveView(bridge: ComputerBridge, leaseId: string, listener: LiveViewListener): () => void {
  let isClosed = false;
  let retries = 0;
  let retry: ReturnType<typeof setTimeout> | undefined;

  const tryAgain = (givingUp?: string) => {
    // One broken connection may be told of twice.
    if (retry !== undefined) return;
    // A failed opening brings words for giving up; a break told by a status event does not, as
    // onLost was called just before.
    if (retries === MOST_RETRIES) return givingUp && listener.onLost(givingUp);
    retries++;
    retry = setTimeout(open, Math.min(1000 * 2 ** retries, LONGEST_WAIT_MS));
  };
  const open = async () => {
    // The timer has fired; unless this is cleared, tryAgain would take it for a pending retry and
    // plan no more.
    retry = undefined;
    const answer = await bridge.computerViewOpen(leaseId).catch(() => ({ ok: false, status: undefined }) as const);
    // The view may have been stopped during the wait. On success nothing is reported yet: onOpen
    // waits for the "open" status.
    if (isClosed || answer.ok) return;
    // Final for this lease, so no retry is planned.
    if (answer.status === 404) listener.onUnavailable();
    else tryAgain("The live view could not connect.");
  };
  const hear = (status: ComputerViewStatus) => {
    switch (status.state) {
      case "open":
        retries = 0;
        return listener.onOpen();
      case "rejected":
        return listener.onRejected();
      case "closed":
        listener.onLost(status.code === REPLACED ? "The live view was opened elsewhere." : undefined);
        // After a normal end there is nothing to return to, and reopening a replaced view would
        // take it back from the place that opened it.
        if (status.code !== REPLACED && status.code !== ENDED) tryAgain();
        return;
      case "error":
        listener.onLost();
        tryAgain();
    }
  };

  const own =
    <T extends { leaseId: string }>(take: (event: T) => void) =>
    (event: T) => {
      // The host's events are not split by lease, and some may still arrive after the stop.
      if (!isClosed && event.leaseId === leaseId) take(event);
    };
  const stops = [
    bridge.onComputerFrame(own(({ jpeg }) => listener.onFrame(jpeg))),
    bridge.onComputerState(own(({ owner, epoch }) => listener.onControl({ owner, epoch }))),
    bridge.onComputerStatus(own(hear)),
  ];
  // Comes after the subscriptions, so that no early status is missed.
  void open();
  return () => {
    // Set first, so that an opening still in flight can neither report nor plan a retry once the
    // timer is cleared.
    isClosed = true;
    clearTimeout(retry);
    for (const stop of stops) stop();
    void bridge.computerViewClose(leaseId).catch(() => undefined);
  };
}

/**
 * Ends a reconnect when `finish` is called or, failing that, after `settleMs`. Both ways lift the
 * reconnecting state before pending commands are sent again; only the timeout also asks for a
 * resync.
 */
export interface ReconnectSettleOptions {
  setReconnecting(reconnecting: boolean): void;
  resendPending(): void;
  requestResync(): void;
  settleMs?: number;
}

/** Holds the "reconnecting" state while missed frames are replayed, though not for ever. */
export interface ReconnectSettle {
  begin(): void;
  finish(): void;
  cancel(): void;
}

export function createReconnectSettle({
  setReconnecting,
  resendPending,
  requestResync,
  settleMs = 15_000,
}: ReconnectSettleOptions): ReconnectSettle {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const cancel = () => clearTimeout(timer);
  const finish = () => {
    cancel();
    setReconnecting(false);
    resendPending();
  };
  return {
    begin() {
      setReconnecting(true);
      // A repeated `begin` restarts the wait instead of leaving two timers running.
      cancel();
      timer = setTimeout(() => {
        finish();
        requestResync();
      }, settleMs);
    },
    finish,
    cancel,
  };
}

import { RUN_RECHECK_EVERY } from "../live-ticker";
import type { ControlReading, RunControlState } from "./run-control-state";

/** Reads the run again: whether it still goes on, or null when nobody can tell. */
export type RecheckRun = () => Promise<boolean | null>;

export interface ControlPollerOptions {
  read: () => Promise<ControlReading>;
  apply: (reading: RunControlState | "hidden") => void;
  recheckRun?: RecheckRun;
  onRunFinished: () => void;
  recheckEvery?: number;
}

const isSame = (one: RunControlState | null, other: RunControlState) =>
  one?.status === other.status && one.epoch === other.epoch && one.heldByCaller === other.heldByCaller;

/** Keeps the state of control current; no read ever shows an older one than a write or a later read has brought. */
export function createControlPoller(options: ControlPollerOptions) {
  const { read, apply, recheckRun, onRunFinished, recheckEvery = RUN_RECHECK_EVERY } = options;
  let sequence = 0;
  /** The number of the latest reading or write on screen: whatever began before it is old. */
  let shown = 0;
  let open = 0;
  let ticks = 0;
  let seen: RunControlState | null = null;

  const recheck = async () => {
    if ((await recheckRun?.()) === false) onRunFinished();
  };

  /** Tells whether the state has changed; null for a reading that came too late. */
  async function readOnce(): Promise<boolean | null> {
    const own = ++sequence;
    open += 1;
    const reading = await read().finally(() => {
      open -= 1;
    });
    if (own <= shown) return null;
    if (reading === "failed") return false;
    shown = own;
    apply(reading);
    if (reading === "hidden") return false;
    const changed = !isSame(seen, reading);
    seen = reading;
    return changed;
  }

  return {
    async tick() {
      ticks += 1;
      const isDue = ticks % Math.max(1, recheckEvery) === 0;
      if (open > 0) return;
      const changed = await readOnce();
      if (changed || (changed === false && isDue)) await recheck();
    },
    async refresh() {
      await readOnce();
    },
    writeDone(state: RunControlState | null) {
      shown = ++sequence;
      if (state) seen = state;
      void recheck();
    },
    inFlight: () => open > 0,
  };
}

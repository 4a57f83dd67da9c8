/**
 * Judges from a turn's times and flags how alive it looks, and counts the whole seconds since its
 * last signal.
 */
export type LivenessState = "ok" | "starting" | "waiting" | "no-signal" | "connection-lost";

export interface TurnSigns {
  anchorAt: number;
  lastSignalAt: number;
  starting?: boolean;
  connectionLost?: boolean;
  /** The agent stands still until a person decides. */
  waiting?: boolean;
}

const STARTING_MS = 15_000;
const SILENT_AFTER_MS = 45_000;

/**
 * The order ranks the signs: waiting for a person hides a lost connection. While starting, only
 * anchorAt counts: 15,000 ms still give "starting", 15,001 "no-signal".
 */
function stateOf({ anchorAt, lastSignalAt, starting, connectionLost, waiting }: TurnSigns, now: number): LivenessState {
  if (waiting) return "waiting";
  if (connectionLost) return "connection-lost";
  if (starting) return now - anchorAt <= STARTING_MS ? "starting" : "no-signal";
  return now - lastSignalAt > SILENT_AFTER_MS ? "no-signal" : "ok";
}

export const turnLiveness = (signs: TurnSigns, now: number): { state: LivenessState; silentForSec: number } => ({
  state: stateOf(signs, now),
  silentForSec: Math.max(0, Math.floor((now - signs.lastSignalAt) / 1000)),
});

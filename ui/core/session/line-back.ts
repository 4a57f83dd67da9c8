import { bridge } from "./bridge";

/**
 * Runs whenever the line to the engine stands again after a break. Channels repeat what was missed in them; what the
 * engine tells a person (who was let in where, whose task has changed) is said once, so whoever shows it looks again.
 */
export function onLineBack(lookAgain: () => void): () => void {
  let isBroken = false;
  const stop = bridge()?.onConnectionChange?.(({ connected }) => {
    const isBack = connected && isBroken;
    isBroken = !connected;
    if (isBack) lookAgain();
  });
  return () => stop?.();
}

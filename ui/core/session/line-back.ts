import { bridge } from "./bridge";

const listeners = new Set<{ lookAgain: () => void }>();
let host: ReturnType<typeof bridge>;
let isBroken = false;

function listen(): void {
  if (bridge() === host) return;
  host = bridge();
  isBroken = false;
  host?.onConnectionChange?.(({ connected }) => {
    const isBack = connected && isBroken;
    isBroken = !connected;
    if (isBack) for (const { lookAgain } of [...listeners]) lookAgain();
  });
}

/**
 * Runs whenever the line to the engine stands again after a break. Channels repeat what was missed in them; what the
 * engine tells a person (who was let in where, whose task has changed) is said once, so whoever shows it looks again.
 */
export function onLineBack(lookAgain: () => void): () => void {
  listen();
  const listener = { lookAgain };
  listeners.add(listener);
  return () => void listeners.delete(listener);
}

/**
 * Asks once more when the line stands again: the connection on which it was asked may be dead without anybody being told.
 * Only for questions that change nothing.
 */
export async function askAgainOnLineBack<Answer>(
  signal: AbortSignal,
  ask: (signal: AbortSignal) => Promise<Answer>,
): Promise<Answer> {
  for (;;) {
    const attempt = new AbortController();
    const stop = onLineBack(() => attempt.abort());
    try {
      return await ask(AbortSignal.any([signal, attempt.signal]));
    } catch (error) {
      if (!attempt.signal.aborted || signal.aborted) throw error;
    } finally {
      stop();
    }
  }
}

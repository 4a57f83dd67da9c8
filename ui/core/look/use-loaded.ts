import { useCallback, useEffect, useRef, useState } from "react";
import { failureText } from "./failure-text";

export interface Loaded<T> {
  /** Absent until the first answer for the choice. */
  value: T | undefined;
  /** Why the last load failed. A later answer clears it. */
  error: string | null;
  loading: boolean;
  /** Loads again. A quiet reload, for polls, shows neither that it runs nor that it failed. */
  reload: (options?: { quiet?: boolean }) => Promise<void>;
  /** Takes over what a write has changed. */
  change: (update: (value: T) => T) => void;
}

const keyOf = (choice: unknown) => (choice === null || choice === undefined ? undefined : JSON.stringify(choice));

interface LoadedState<T> {
  choice: string | undefined;
  owner: string | undefined;
  value: T | undefined;
  error: string | null;
  loading: boolean;
}

export interface LoadedOptions {
  /**
   * The agent or row that everything belongs to. Its change empties the list at once, whereas the rows of another filter
   * or page stay until the new ones are there. Without it, every change of the choice empties.
   */
  owner?: unknown;
}

/**
 * Loads what belongs to a choice: an agent, filters, a page, an opened row. Null or undefined chooses nothing. An answer
 * counts only while its choice is still the chosen one and no later request has been answered.
 */
export function useLoaded<C, T>(
  choice: C,
  load: (choice: NonNullable<C>, signal: AbortSignal) => Promise<T>,
  options: LoadedOptions = {},
): Loaded<T> {
  const choiceKey = keyOf(choice);
  const ownerKey = "owner" in options ? keyOf(options.owner) : choiceKey;
  const chosen = choiceKey !== undefined;
  const [state, setState] = useState<LoadedState<T>>({
    choice: choiceKey,
    owner: ownerKey,
    value: undefined,
    error: null,
    loading: chosen,
  });

  const latest = useRef({ choice, choiceKey, load });
  latest.current = { choice, choiceKey, load };
  // Requests are numbered; `shown` is the last one that the user can see running.
  const requests = useRef({ sent: 0, shown: 0, answered: 0, signal: new AbortController().signal });

  const reload = useCallback(async ({ quiet = false } = {}) => {
    const { choice: asked, choiceKey: askedKey, load: send } = latest.current;
    if (asked === null || asked === undefined) return;
    const request = ++requests.current.sent;
    const { signal } = requests.current;
    const counts = () =>
      !signal.aborted && latest.current.choiceKey === askedKey && request > requests.current.answered;
    const settle = (answer: (before: LoadedState<T>) => Partial<LoadedState<T>>) => {
      if (!counts()) return;
      requests.current.answered = request;
      const loading = requests.current.shown > request;
      setState((before) => ({ ...before, ...answer(before), choice: askedKey, loading }));
    };
    if (!quiet) {
      requests.current.shown = request;
      setState((before) => ({ ...before, loading: true }));
    }
    try {
      const value = await send(asked, signal);
      settle(() => ({ value, error: null }));
    } catch (failure) {
      if (quiet) return;
      // Only what was loaded for the same choice outlives a failure.
      settle((before) => ({
        value: before.choice === askedKey ? before.value : undefined,
        error: failureText(failure),
      }));
    }
  }, []);

  useEffect(() => {
    const leave = new AbortController();
    requests.current.signal = leave.signal;
    setState((before) => ({
      ...before,
      owner: ownerKey,
      value: before.owner === ownerKey && choiceKey !== undefined ? before.value : undefined,
      error: null,
      loading: choiceKey !== undefined,
    }));
    void reload();
    return () => leave.abort();
  }, [choiceKey, ownerKey, reload]);

  const change = useCallback(
    (update: (value: T) => T) => {
      setState((before) => (before.value === undefined ? before : { ...before, value: update(before.value) }));
      const { sent, shown, answered } = requests.current;
      if (sent <= answered) return;
      // A request sent before the write may bring back what the write has removed.
      requests.current.answered = sent;
      void reload({ quiet: shown <= answered });
    },
    [reload],
  );

  // The first render after a change comes before the effect: it must not show another owner's rows.
  const current = state.owner === ownerKey && chosen;
  return {
    value: current ? state.value : undefined,
    error: current && state.choice === choiceKey ? state.error : null,
    loading: current ? state.loading : chosen,
    reload,
    change,
  };
}

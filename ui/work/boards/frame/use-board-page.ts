import { type Loaded, type LoadedOptions, useLatest, useLoaded, useVisibleInterval } from "@core";
import { useEffect, useRef, useState } from "react";
import { isCrewlineConfigured, useCrewlineWarning, useTaskChanges } from "../../../crewline";
import { type ChangeGate, changeGate } from "./change-gate";

export const CREWLINE_REFRESH_MS = 15_000;
const CHANGES_SETTLE_MS = 300;

export interface BoardPage {
  isConnected: boolean;
  setConnected: (isConnected: boolean) => void;
  changes: ChangeGate;
  /** Why the service's answers are no longer trusted. */
  warning: string | null;
}

/** What every page of the task boards has: its connection, and the changes that it sends. */
export function useBoardPage(): BoardPage {
  const [isConnected, setConnected] = useState(isCrewlineConfigured);
  const [changes] = useState(changeGate);
  return { isConnected, setConnected, changes, warning: useCrewlineWarning() };
}

/** Loads what belongs to a choice, once the page is connected. */
export function useBoardLoad<C, T>(
  { isConnected, changes }: BoardPage,
  choice: C | null,
  ask: (choice: C, signal: AbortSignal) => Promise<T>,
  options?: LoadedOptions,
): Loaded<T> {
  const chosen = isConnected && choice !== null ? { choice } : null;
  const load = (one: { choice: C }, signal: AbortSignal) => changes.settled(() => ask(one.choice, signal), signal);
  return useLoaded(chosen, load, options);
}

/** Keeps a page up to date without a word, for as long as it is on screen. No load starts while one still runs. */
export function useQuietRefresh(
  { isConnected, changes }: BoardPage,
  loads: readonly Pick<Loaded<unknown>, "loading" | "reload">[],
  pause = false,
) {
  const running = useRef(false);
  const latest = useLatest(loads);
  const isBusy = () => running.current || changes.isBusy();
  const refresh = async () => {
    if (isBusy()) return;
    running.current = true;
    await Promise.all(latest.current.map(({ loading, reload }) => !loading && reload({ quiet: true })));
    running.current = false;
  };
  const isFollowing = isConnected && !pause;
  useVisibleInterval(() => void refresh(), CREWLINE_REFRESH_MS, isFollowing);
  // Changes come in groups: one look shows them all.
  const next = useRef<ReturnType<typeof setTimeout>>(undefined);
  const lookSoon = () => {
    clearTimeout(next.current);
    next.current = setTimeout(() => {
      // What is being loaded may have been asked for before the change.
      if (isBusy() || latest.current.some(({ loading }) => loading)) lookSoon();
      else void refresh();
    }, CHANGES_SETTLE_MS);
  };
  useTaskChanges(() => isFollowing && lookSoon());
  useEffect(() => () => clearTimeout(next.current), []);
}

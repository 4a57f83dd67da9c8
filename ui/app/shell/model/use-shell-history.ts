import { createUserStore, isApplePlatform, useLatest } from "@core";
import { useCallback, useEffect, useLayoutEffect, useRef } from "react";
import { useStore } from "zustand";
import { canMove, EMPTY_HISTORY, placeOf, visitPlace } from "./shell-history";
import type { ShellView } from "./shell-view";
import type { ShellModel } from "./use-shell-model";

export interface HistoryNav {
  onBack: () => void;
  onForward: () => void;
  canBack: boolean;
  canForward: boolean;
}

/** Outlives the shell, whose place the screens with addresses of their own take for a while. */
const visited = createUserStore(() => EMPTY_HISTORY);

/** Remembers where the user has been. What the shell changes to bring a place back is no new place. */
export function useShellHistory(model: ShellModel): HistoryNav {
  const { selections, restore } = model.shell;
  const place = placeOf(model.shell.selection, model.activeAgent);
  const history = useStore(visited);
  const latest = useLatest(restore);
  const restored = useRef<number | null>(null);
  const isReturning = useRef(false);
  const { view, activity, channelSlug, agentSlug } = place;

  // The channel or chat that was open before comes back by itself (`usePlaceToReturnTo`).
  useLayoutEffect(() => {
    const { places, at } = visited.getState();
    const left = places[at];
    isReturning.current = left !== undefined;
    if (left && (left.activity || !BACK_BY_ITSELF.includes(left.view))) latest.current(left);
  }, []);

  useEffect(() => {
    // Every shell begins at home, and is on its way from there.
    if (isReturning.current) isReturning.current = false;
    else if (restored.current !== selections.current())
      visited.setState((before) => visitPlace(before, { view, activity, channelSlug, agentSlug }), true);
  }, [selections, view, activity, channelSlug, agentSlug]);

  const move = useCallback(
    (steps: number) => {
      const { places, at } = visited.getState();
      const target = places[at + steps];
      if (!target) return;
      visited.setState({ places, at: at + steps });
      latest.current(target);
      restored.current = selections.current();
    },
    [selections],
  );
  const onBack = useCallback(() => move(-1), [move]);
  const onForward = useCallback(() => move(1), [move]);

  useEffect(() => {
    const onKeyDown = (event: KeyboardEvent) => {
      const { key, altKey, ctrlKey, metaKey, shiftKey, target } = event;
      if (!altKey || ctrlKey || metaKey || shiftKey) return;
      if (key !== "ArrowLeft" && key !== "ArrowRight") return;
      // On Apple's computers they move the caret by a word; elsewhere the browser would go back past the shell.
      if (isEditable(target) && isApplePlatform()) return;
      event.preventDefault();
      if (isEditable(target)) return;
      move(key === "ArrowLeft" ? -1 : 1);
    };
    window.addEventListener("keydown", onKeyDown);
    return () => window.removeEventListener("keydown", onKeyDown);
  }, [move]);

  return { onBack, onForward, canBack: canMove(history, -1), canForward: canMove(history, 1) };
}

const BACK_BY_ITSELF: readonly ShellView[] = ["home", "ossen", "channels"];

const isEditable = (target: EventTarget | null) =>
  target instanceof HTMLElement && (target.isContentEditable || target.matches("input, textarea"));

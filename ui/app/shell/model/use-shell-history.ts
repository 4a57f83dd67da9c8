import { isApplePlatform } from "@core";
import { useCallback, useEffect, useRef, useState } from "react";
import { canMove, EMPTY_HISTORY, type ShellPlace, visitPlace } from "./shell-history";
import type { ShellModel } from "./use-shell-model";

export interface HistoryNav {
  onBack: () => void;
  onForward: () => void;
  canBack: boolean;
  canForward: boolean;
}

function placeOf({ shell, activeAgent }: ShellModel): ShellPlace {
  const { view, activity, channel } = shell.selection;
  const channelSlug = view === "channels" && !activity ? (channel?.channel.slug ?? null) : null;
  const agentSlug = activity || channelSlug ? null : (activeAgent?.slug ?? null);
  return { view, activity: activity !== null, channelSlug, agentSlug };
}

/** Remembers where the user has been. What the shell changes to bring a place back is no new place. */
export function useShellHistory(model: ShellModel): HistoryNav {
  const { selections, restore } = model.shell;
  const place = placeOf(model);
  const [history, setHistory] = useState(() => visitPlace(EMPTY_HISTORY, place));
  const latest = useRef({ history, restore });
  latest.current = { history, restore };
  const restored = useRef<number | null>(null);
  const { view, activity, channelSlug, agentSlug } = place;

  useEffect(() => {
    if (restored.current === selections.current()) return;
    setHistory((before) => visitPlace(before, { view, activity, channelSlug, agentSlug }));
  }, [selections, view, activity, channelSlug, agentSlug]);

  const move = useCallback(
    (steps: number) => {
      const { history, restore } = latest.current;
      const target = history.places[history.at + steps];
      if (!target) return;
      setHistory({ ...history, at: history.at + steps });
      restore(target);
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

const isEditable = (target: EventTarget | null) =>
  target instanceof HTMLElement && (target.isContentEditable || target.matches("input, textarea"));

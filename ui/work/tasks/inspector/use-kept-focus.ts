import { firstFocusableIn } from "@core";
import { type RefObject, useEffect } from "react";

/**
 * An editor that closes or a step that is done takes the pressed button with it. The keyboard then goes on beside where
 * that stood, instead of nowhere.
 */
export function useKeptFocus(inPane: RefObject<HTMLElement | null>): void {
  useEffect(() => {
    const pane = inPane.current?.parentElement;
    if (!pane) return;
    /** What had the focus, with all that it stood in. */
    let way: HTMLElement[] = [];
    const remember = ({ target }: FocusEvent) => {
      way = [];
      for (let at = target; at instanceof HTMLElement && at !== pane; at = at.parentElement) way.push(at);
    };
    const goOn = () => {
      if (document.activeElement !== document.body || way[0]?.isConnected !== false) return;
      // Somebody else has decided what an answer was being typed to. Its next letters must not press a button.
      const still = way[0] instanceof HTMLInputElement && way.find((at) => at.isConnected && at.tabIndex >= 0);
      if (still) return still.focus({ preventScroll: true });
      const place = way.find(({ isConnected }) => isConnected) ?? pane;
      (firstFocusableIn(place) ?? firstFocusableIn(pane))?.focus({ preventScroll: true });
    };
    const watcher = new MutationObserver(goOn);
    watcher.observe(pane, { childList: true, subtree: true });
    pane.addEventListener("focusin", remember);
    return () => {
      watcher.disconnect();
      pane.removeEventListener("focusin", remember);
    };
  }, [inPane]);
}

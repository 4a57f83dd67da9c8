import { onPlaceLeft } from "@core";
import { useCallback, useEffect, useLayoutEffect, useState } from "react";

/** Shows the search over everything, wherever the user is. */
const OPEN_PALETTE_EVENT = "qor:open-palette";

/** Ctrl or Cmd with K. */
const isPaletteShortcut = ({ key, ctrlKey, metaKey, altKey }: KeyboardEvent): boolean =>
  (ctrlKey || metaKey) && !altKey && key.toLowerCase() === "k";

/** Whether the search is open. It gives the focus back to what had it before. */
export function usePaletteOpening() {
  const [opening, setOpening] = useState<{ focusedBefore: Element | null } | null>(null);
  const close = useCallback(() => setOpening(null), []);

  useEffect(() => {
    const begin = () => ({ focusedBefore: document.activeElement });
    const open = () => setOpening((before) => before ?? begin());
    const onKeyDown = (event: KeyboardEvent) => {
      if (!isPaletteShortcut(event)) return;
      event.preventDefault();
      // Held down, the keys would open and close it again and again.
      if (!event.repeat) setOpening((before) => (before ? null : begin()));
    };
    window.addEventListener("keydown", onKeyDown);
    window.addEventListener(OPEN_PALETTE_EVENT, open);
    // A link or notification leads elsewhere while somebody searches.
    const stop = onPlaceLeft(close);
    return () => {
      stop();
      window.removeEventListener("keydown", onKeyDown);
      window.removeEventListener(OPEN_PALETTE_EVENT, open);
    };
  }, [close]);

  useLayoutEffect(() => {
    if (!opening) return;
    const { focusedBefore } = opening;
    if (!(focusedBefore instanceof HTMLElement)) return;
    return () => {
      focusedBefore.focus();
      // A press beside the search drops the focus once more, after its event.
      setTimeout(() => document.activeElement === document.body && focusedBefore.focus());
    };
  }, [opening]);

  return { isOpen: opening !== null, close };
}

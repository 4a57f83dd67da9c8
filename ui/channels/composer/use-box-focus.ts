import { type RefObject, useCallback, useEffect, useLayoutEffect, useRef } from "react";

/** A box that had the focus has gone with its channel: who writes goes on in the channel that takes its place. */
let isHandedOn = false;

/** Gives a function that focuses the text box as soon as it can take the focus. */
export function useBoxFocus(
  box: RefObject<HTMLTextAreaElement | null>,
  connected: boolean,
  focusOnOpen = false,
): () => void {
  /** "again": the box had the focus when the connection went, which disables it. "open": it has just appeared. */
  const wanted = useRef<"now" | "again" | "open" | null>(null);

  const focusSoon = useCallback(() => {
    requestAnimationFrame(() => {
      if (!wanted.current || !box.current || box.current.disabled) return;
      // Whoever has gone on elsewhere meanwhile stays there. What was clicked to come here needs no key.
      const active = document.activeElement;
      const isFree = active === document.body || (wanted.current === "open" && !active?.matches(":focus-visible"));
      if (wanted.current === "now" || isFree) box.current.focus();
      wanted.current = null;
    });
  }, [box]);

  useLayoutEffect(() => {
    if (focusOnOpen) wanted.current = "open";
    else if (isHandedOn) wanted.current = "again";
    isHandedOn = false;
    const own = box.current;
    // A draft that has waited is written on at its end.
    own?.setSelectionRange(own.value.length, own.value.length);
    return () => {
      isHandedOn = document.activeElement === own;
    };
  }, [box, focusOnOpen]);
  useLayoutEffect(() => {
    if (!connected && document.activeElement === box.current) wanted.current ??= "again";
  }, [box, connected]);
  useEffect(() => {
    if (connected && wanted.current) focusSoon();
  }, [connected, focusSoon]);

  return useCallback(() => {
    wanted.current = "now";
    focusSoon();
  }, [focusSoon]);
}

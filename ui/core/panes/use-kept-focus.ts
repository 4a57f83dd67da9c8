import { type RefObject, useEffect, useRef } from "react";
import { firstFocusableIn } from "../overlay/focusable";
import { useLatest } from "../use-latest";

/** What was around the focused element and is still there, from the inside out. */
export type FocusHeir = (around: readonly HTMLElement[]) => HTMLElement | null | undefined;

const KEEPS_FOCUS = "data-keeps-focus";

/** A part that takes the focus itself, or the first control of the smallest one that has any; of an empty panel its tab. */
const nearest: FocusHeir = (around) => {
  for (const part of around) {
    const heir = part.hasAttribute("tabindex") ? part : firstFocusableIn(part);
    if (heir) return heir;
  }
  const tab = around.at(-1)?.closest('[role="tabpanel"]')?.getAttribute("aria-labelledby");
  return tab ? document.getElementById(tab) : null;
};

/**
 * When the button, row or form that has the focus goes, something near it takes it. The keyboard would begin again at the
 * top of the window. A button that is disabled while its request runs gets it back.
 */
export function useKeptFocus<Region extends HTMLElement>(heirOf: FocusHeir = nearest): RefObject<Region | null> {
  const region = useRef<Region>(null);
  const kept = useRef<{ region: Region | null; end?: () => void }>({ region: null });
  const latest = useLatest(heirOf);
  // Each time: it may come later than its screen, with what had to be loaded.
  useEffect(() => {
    const { current } = region;
    if (kept.current.region === current) return;
    kept.current.end?.();
    kept.current = {
      region: current,
      ...(current && { end: keepFocusIn(current, (around) => latest.current(around)) }),
    };
  });
  useEffect(
    () => () => {
      kept.current.end?.();
      kept.current = { region: null };
    },
    [],
  );
  return region;
}

function keepFocusIn(region: HTMLElement, heirOf: FocusHeir): () => void {
  region.setAttribute(KEEPS_FOCUS, "");
  let path: HTMLElement[] = [];
  let wasDisabled = false;
  const remember = ({ target }: Pick<FocusEvent, "target">) => {
    path = [];
    wasDisabled = false;
    for (let part = target; part instanceof HTMLElement; part = part.parentElement) {
      path.push(part);
      if (part === region) break;
    }
  };
  const leave = ({ target, relatedTarget }: FocusEvent) => {
    if (relatedTarget) return;
    queueMicrotask(() => {
      const [focused] = path;
      const isLeft = focused === target && focused?.isConnected && !focused.matches(":disabled");
      // Another window in front leaves the focus where it is. A press beside all controls doesn't.
      if (isLeft && document.activeElement === document.body) path = [];
    });
  };
  const removals = new MutationObserver(() => {
    const [focused, ...around] = path;
    if (!focused) return;
    if (focused.isConnected) {
      const isDisabled = focused.matches(":disabled");
      if (wasDisabled && !isDisabled && document.activeElement === document.body)
        focused.focus({ preventScroll: true });
      wasDisabled = isDisabled;
      return;
    }
    path = [];
    const left = around.filter((part) => part.isConnected);
    // A region within this one looks after its own.
    const keeper = left.find((part) => part.hasAttribute(KEEPS_FOCUS));
    if (keeper !== region || document.activeElement !== document.body) return;
    // What is typed on, into a field that somebody else's answer took away, must not press a button.
    const still = focused instanceof HTMLInputElement ? left.find(({ tabIndex }) => tabIndex >= 0) : null;
    (still ?? heirOf(left) ?? nearest(left))?.focus({ preventScroll: true });
  });
  // A field may have taken it while the region was made.
  if (region.contains(document.activeElement)) remember({ target: document.activeElement });
  region.addEventListener("focusin", remember);
  region.addEventListener("focusout", leave);
  removals.observe(region, { childList: true, subtree: true, attributeFilter: ["disabled"] });
  return () => {
    region.removeEventListener("focusin", remember);
    region.removeEventListener("focusout", leave);
    removals.disconnect();
  };
}

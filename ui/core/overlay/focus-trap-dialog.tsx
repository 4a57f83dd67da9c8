/*
 * Wraps its children in a div that counts as a trap in the shared layer order while `active`. It
 * takes the focus in a microtask after opening and pulls it back when it lands outside while the
 * trap is in front. Tab wraps at the ends, and Escape is handed to the caller, who does the
 * closing. Switching off or unmounting takes the trap out of the order and may return the focus.
 */
import {
  type ComponentProps,
  type KeyboardEvent,
  type RefObject,
  useImperativeHandle,
  useLayoutEffect,
  useRef,
} from "react";
import { useLatest } from "../use-latest";
import { isComposingKeyEvent } from "./composition";
import { focusAgain } from "./focus-again";
import { firstFocusableIn, isInSelectList, wrappedTab } from "./focusable";
import { enterLayer, isFrontLayer, isFrontTrap, leaveLayer } from "./layer-order";

export interface FocusTrapDialogProps extends ComponentProps<"div"> {
  active?: boolean;
  initialFocusRef?: RefObject<HTMLElement | null>;
  restoreFocus?: boolean;
  onEscapeKeyDown?: (event: KeyboardEvent<HTMLDivElement>) => void;
}

/** A container that keeps the focus while it is active and in front. Its looks, role and name are the caller's. */
export function FocusTrapDialog(props: FocusTrapDialogProps) {
  const { active = true, initialFocusRef, restoreFocus = true, onEscapeKeyDown, onKeyDown, ref, ...rest } = props;
  const container = useRef<HTMLDivElement>(null);
  const trap = useRef<number | null>(null);
  // Noted while rendering: a child may take the focus before any effect runs.
  const focusedBefore = useRef<Element | null>(null);
  const wasActive = useRef(false);
  if (active && !wasActive.current) focusedBefore.current = document.activeElement;
  wasActive.current = active;
  const latest = useLatest({ initialFocusRef, restoreFocus });

  useImperativeHandle(ref, () => container.current!, []);

  useLayoutEffect(() => {
    const dialog = container.current;
    if (!active || !dialog) return;
    // If a child already took the focus, the active element is inside and useless for the return,
    // so the one noted while rendering counts.
    const returnTo = dialog.contains(document.activeElement) ? focusedBefore.current : document.activeElement;
    const id = enterLayer(true);
    trap.current = id;

    const takeFocus = () => {
      // The id check stops a microtask that runs after its trap was cleaned up.
      if (trap.current !== id || dialog.contains(document.activeElement)) return;
      const wanted = latest.current.initialFocusRef?.current;
      // A wanted element outside the dialog is ignored; with nothing focusable inside, the
      // container itself takes the focus.
      const first = wanted && dialog.contains(wanted) ? wanted : (firstFocusableIn(dialog) ?? dialog);
      first.focus({ preventScroll: true });
    };
    const onFocusIn = () => {
      if (isFrontLayer(id)) takeFocus();
    };
    // The dialog's children are there one microtask later.
    queueMicrotask(takeFocus);
    document.addEventListener("focusin", onFocusIn);
    return () => {
      document.removeEventListener("focusin", onFocusIn);
      // Asked before `leaveLayer`, since an id that has left the order is never the front trap.
      const inFront = isFrontTrap(id);
      leaveLayer(id);
      trap.current = null;
      if (latest.current.restoreFocus && inFront) focusAgain(returnTo);
    };
  }, [active]);

  const handleKeyDown = (event: KeyboardEvent<HTMLDivElement>) => {
    onKeyDown?.(event);
    // The caller's handler has run by now and can keep a key for itself with `preventDefault`.
    if (event.defaultPrevented || isComposingKeyEvent(event.nativeEvent)) return;
    if (trap.current === null || !isFrontLayer(trap.current)) return;
    if (event.key === "Escape" && onEscapeKeyDown && !isInSelectList(event.target)) {
      event.preventDefault();
      event.stopPropagation();
      onEscapeKeyDown(event);
    }
    if (event.key !== "Tab") return;
    const target = wrappedTab(event.currentTarget, event.shiftKey, true);
    if (!target) return;
    event.preventDefault();
    target.focus();
  };

  // biome-ignore lint/a11y/noStaticElementInteractions: the caller gives the role
  return <div tabIndex={-1} {...rest} ref={container} onKeyDown={handleKeyDown} />;
}

import { type RefObject, useLayoutEffect } from "react";

/** Keeps the keyboard among the messages when what had it goes: a reaction that was taken back, a message deleted. */
export function useRowFocus(list: RefObject<HTMLElement | null>): void {
  // Noted while rendering: afterwards nobody can tell where it was.
  const focused = document.activeElement;
  const isHere = focused && list.current?.contains(focused) && focused.matches(":focus-visible");
  const row = isHere ? focused.closest<HTMLElement>(".msg") : null;
  const rows = row ? [...(list.current?.querySelectorAll<HTMLElement>(".msg[tabindex]") ?? [])] : [];
  const at = row ? rows.indexOf(row) : -1;
  useLayoutEffect(() => {
    if (!row || focused?.isConnected) return;
    const left = [row, rows[at + 1], rows[at - 1]].find((next) => next?.isConnected);
    left?.focus({ preventScroll: true });
  });
}

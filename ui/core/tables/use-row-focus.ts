import { type KeyboardEvent, type RefObject, useLayoutEffect, useState } from "react";
import { isComposingKeyEvent } from "../overlay/composition";
import { focusInRow, type PlaceInRow, placeInRow, rowForKey } from "./row-keys";

/**
 * The keyboard's way through the rows of a table, drawn or not: arrows lead from a control to the same one of the next
 * row, and a row that goes away with the focus leaves it to the one in its place. `reveal` brings a row on screen.
 */
export function useRowFocus(
  frame: RefObject<HTMLElement | null>,
  rows: readonly unknown[],
  reveal: (row: number) => void,
) {
  /** A row may have to be drawn before it can take the focus. */
  const [next, setNext] = useState<({ row: number } & PlaceInRow) | null>(null);
  useLayoutEffect(() => {
    const row = next && frame.current?.querySelector<HTMLTableRowElement>(`tr[data-row="${next.row}"]`);
    if (!row) return;
    focusInRow(row, next);
    setNext(null);
  });
  // Noted before the new rows are there.
  const focused = document.activeElement;
  const held = frame.current?.contains(focused) && focused?.closest<HTMLElement>("tr[data-row]");
  const place = held && focused && { row: Number(held.dataset["row"]), ...placeInRow(focused) };
  // biome-ignore lint/correctness/useExhaustiveDependencies: only with other rows
  useLayoutEffect(() => {
    if (!place || document.activeElement !== document.body || rows.length === 0) return;
    // A row that only moves loses the focus as well.
    if (focused.isConnected && focused instanceof HTMLElement) focused.focus({ preventScroll: true });
    else setNext({ ...place, row: Math.min(place.row, rows.length - 1) });
  }, [rows]);

  return (event: KeyboardEvent<HTMLElement>) => {
    const { key, target, altKey, ctrlKey, metaKey, shiftKey, nativeEvent } = event;
    if (event.defaultPrevented || altKey || ctrlKey || metaKey || shiftKey || isComposingKeyEvent(nativeEvent)) return;
    const row = target instanceof Element ? rowForKey(key, target, rows.length) : null;
    if (row === null || !(target instanceof Element)) return;
    event.preventDefault();
    reveal(row);
    setNext({ row, ...placeInRow(target) });
  };
}

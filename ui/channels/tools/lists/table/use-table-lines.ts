import { useCallback, useEffect, useMemo, useRef, useState } from "react";
import type { ListItem } from "../record";
import type { ListRows } from "./derive-list-rows";
import type { ListLine } from "./list-grid";

/** Whether something in the table is being pressed. What the press ends may sort the lines anew, under the pointer. */
export function usePress() {
  const [isPressed, setPressed] = useState(false);
  useEffect(() => {
    if (!isPressed) return;
    const leave = new AbortController();
    // The click comes after it.
    const end = () => setTimeout(() => setPressed(false));
    // Of a press on a scroll bar nobody hears the end, only that the pointer then moves without it.
    const move = ({ buttons }: PointerEvent) => buttons === 0 && end();
    for (const type of ["pointerup", "pointercancel", "keydown"])
      window.addEventListener(type, end, { signal: leave.signal });
    window.addEventListener("pointermove", move, { signal: leave.signal });
    return () => leave.abort();
  }, [isPressed]);
  const press = useCallback(() => setPressed(true), []);
  return { isPressed, press };
}

/**
 * While a cell is being changed no line moves or goes, whatever others change: the items are new ones in their old
 * places.
 */
export function useStillRows(derived: ListRows, items: readonly ListItem[], isStill: boolean): ListRows {
  const kept = useRef(derived);
  if (!isStill) kept.current = derived;
  const { current } = kept;
  return useMemo(() => {
    if (current === derived) return derived;
    const now = new Map(items.map((item) => [item.id, item]));
    const renew = (old: readonly ListItem[]) => old.map((item) => now.get(item.id) ?? item);
    return {
      items: renew(current.items),
      ...(current.groups && { groups: current.groups.map((group) => ({ ...group, items: renew(group.items) })) }),
    };
  }, [current, derived, items]);
}

/** The lines of the table, with the groups that the user has closed. */
export function useTableLines({ items, groups }: ListRows) {
  const [closed, setClosed] = useState<ReadonlySet<string>>(new Set());
  const toggleGroup = useCallback(
    (label: string) =>
      setClosed((before) => {
        const now = new Set(before);
        if (!now.delete(label)) now.add(label);
        return now;
      }),
    [],
  );
  const lines = useMemo((): ListLine[] => {
    const linesOf = (held: readonly ListItem[]) => held.map((item): ListLine => ({ kind: "item", item }));
    if (!groups) return linesOf(items);
    return groups.flatMap((group) => {
      const isOpen = !closed.has(group.label);
      const head: ListLine = { kind: "group", label: group.label, count: group.items.length, isOpen };
      return isOpen ? [head, ...linesOf(group.items)] : [head];
    });
  }, [items, groups, closed]);
  return { lines, toggleGroup };
}

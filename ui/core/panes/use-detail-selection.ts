import { type RefObject, useState } from "react";
import type { PaneLayout } from "./use-pane-layout";

export interface DetailSelection {
  selectedId: string | null;
  select: (id: string | null) => void;
  /** Selects an entry and shows it, with the focus in its detail. */
  open: (id: string) => void;
  close: () => void;
  showsList: boolean;
  showsDetail: boolean;
}

export const focusSoon = (element: () => HTMLElement | null | undefined) =>
  requestAnimationFrame(() => element()?.focus({ preventScroll: true }));

/** The chosen entry of a list, and whether the list, its detail or both are on screen. */
export function useDetailSelection(
  ids: readonly string[],
  layout: PaneLayout,
  detail: RefObject<HTMLElement | null>,
  /** What was chosen when the list was left; it is chosen again once it is listed. */
  before: string | null = null,
): DetailSelection {
  const [selectedId, setSelected] = useState<string | null>(null);
  const [awaited, setAwaited] = useState(before);
  const select = (id: string | null) => {
    setSelected(id);
    setAwaited(null);
  };
  const [isOpen, setOpen] = useState(false);

  const isListed = selectedId !== null && ids.includes(selectedId);
  const standIn = layout === "split" ? (ids[0] ?? null) : null;
  if (awaited !== null && ids.includes(awaited)) select(awaited);
  else if (!isListed && selectedId !== standIn) setSelected(standIn);
  if (!isListed && isOpen) setOpen(false);

  const showsBoth = layout === "split";
  const showsDetail = showsBoth || (isOpen && isListed);
  return {
    selectedId,
    select,
    open(id) {
      select(id);
      setOpen(true);
      focusSoon(() => detail.current);
    },
    close: () => setOpen(false),
    showsList: showsBoth || !showsDetail,
    showsDetail,
  };
}

import { isFocusVisible, type PaneLayout, watchSize, writeOn } from "@core";
import { type RefObject, useEffect, useLayoutEffect, useRef, useState } from "react";
import { captureScrollAnchor, restoreScrollAnchor, type ScrollAnchor } from "./scroll-anchor";
import { channelPaneLayout } from "./side-pane";

export interface SplitPaneLayout {
  /** The row that holds the messages and the panes. */
  rowRef: RefObject<HTMLDivElement | null>;
  mode: PaneLayout;
  /** A pane stands in the place of the messages. */
  replaced: boolean;
}

/** The list of messages inside a pane row. Behind another tab it has no place to keep. */
function findList(row: HTMLElement | null): HTMLElement | null {
  const list = row?.querySelector<HTMLElement>("[data-message-list]");
  return list?.clientHeight ? list : null;
}

function findMessage(row: HTMLElement | null, messageId: string): HTMLElement | null {
  const found = row?.querySelector<HTMLElement>(`[data-message-id="${CSS.escape(messageId)}"]`) ?? null;
  if (found && !found.hasAttribute("tabindex")) found.tabIndex = -1;
  return found;
}

/** Where the focus is only for a while: a control in there may be gone when the pane closes. */
const PASSING_PLACES = '.thread-panel, [role="dialog"], [role="menu"]';

const isFocusLost = () => document.activeElement === null || document.activeElement === document.body;

/** Whether the open pane fits beside the messages. Keeps the reader's place and the focus when it does not. */
export function useSplitPaneLayout(active: boolean, paneKey: string | null): SplitPaneLayout {
  const rowRef = useRef<HTMLDivElement>(null);
  const opener = useRef<HTMLElement | null>(null);
  /** Whoever pressed it means to type on: a space would press it again. A pane that was there from the start has none. */
  const isOpenedByMouse = useRef(true);
  const kept = useRef<{ list: HTMLElement | null; anchor: ScrollAnchor } | null>(null);
  const before = useRef({ replaced: false, paneKey });
  const [mode, setMode] = useState<PaneLayout>("split");
  const replaced = active && mode === "replace" && paneKey !== null;

  useLayoutEffect(() => {
    const row = rowRef.current;
    if (!active || !row) return;
    return watchSize(row, () => setMode(channelPaneLayout(row.clientWidth)));
  }, [active]);

  useEffect(() => {
    const remember = ({ target }: FocusEvent) => {
      if (!(target instanceof HTMLElement) || target.closest(PASSING_PLACES)) return;
      // A message's tools go when the focus leaves it.
      opener.current = target.closest(".msg-tools")?.closest<HTMLElement>(".msg") ?? target;
      isOpenedByMouse.current = !isFocusVisible(target);
    };
    document.addEventListener("focusin", remember);
    return () => document.removeEventListener("focusin", remember);
  }, []);

  useLayoutEffect(() => {
    const row = rowRef.current;
    const last = before.current;
    before.current = { replaced, paneKey };
    const writesOn = () => isOpenedByMouse.current && writeOn(row);
    if (replaced) {
      const list = findList(row);
      kept.current = { list, anchor: captureScrollAnchor(list, opener.current, paneKey) };
    } else if (last.replaced && kept.current) {
      const { list, anchor } = kept.current;
      kept.current = null;
      restoreScrollAnchor(list, anchor, {
        focus: paneKey === null && !writesOn(),
        hasFocus: (element) => document.activeElement === element,
        findRow: (id) => findMessage(row, id),
      });
    } else if (mode === "split" && last.paneKey !== null && last.paneKey !== paneKey && isFocusLost()) {
      if (paneKey !== null) writeOn(row?.querySelector(".thread-panel") ?? null);
      else if (!writesOn() && opener.current?.isConnected) opener.current.focus({ preventScroll: true });
    }
  }, [replaced, paneKey, mode]);

  return { rowRef, mode, replaced };
}

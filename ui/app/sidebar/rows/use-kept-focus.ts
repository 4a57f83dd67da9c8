import { type RefObject, useEffect, useRef } from "react";

/**
 * For a list of sections: when the row, field or button that has the focus goes, the head of its section takes it. The
 * keyboard would begin again at the top of the window.
 */
export function useKeptFocus(): RefObject<HTMLDivElement | null> {
  const list = useRef<HTMLDivElement>(null);
  useEffect(() => {
    const sections = list.current;
    if (!sections) return;
    let focused: Element | null = null;
    let head: HTMLElement | null | undefined;
    const remember = ({ target }: FocusEvent) => {
      focused = target instanceof Element ? target : null;
      head = focused?.closest(".side-group")?.querySelector<HTMLElement>("[data-sec-key]");
    };
    const removals = new MutationObserver(() => {
      if (!focused || focused.isConnected) return;
      focused = null;
      if (document.activeElement === document.body) head?.focus();
    });
    sections.addEventListener("focusin", remember);
    removals.observe(sections, { childList: true, subtree: true });
    return () => {
      sections.removeEventListener("focusin", remember);
      removals.disconnect();
    };
  }, []);
  return list;
}

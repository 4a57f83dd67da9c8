import { type KeyboardEvent, type MouseEvent, useMemo, useState } from "react";
import { isComposingKeyEvent } from "./composition";

export interface OpenRowMenu {
  /** The row's. */
  id: string;
  /** Where the menu stands. */
  anchor: { x: number; y: number };
  /** Gets the focus back. */
  opener: HTMLElement;
}

/** What makes a row's menu open. The same object for as long as the list is there. */
export interface RowMenuControls {
  /** For the row itself: a right click, the menu key, or Shift+F10. */
  onRow: (id: string) => {
    onContextMenu: (event: MouseEvent<HTMLElement>) => void;
    onKeyDown: (event: KeyboardEvent<HTMLElement>) => void;
  };
  /** The row's own button opens the menu and closes it again. */
  toggle: (id: string, button: HTMLElement) => void;
  close: () => void;
}

/** Presses on these buttons are no presses outside the menu. */
export const ROW_MENU_TRIGGER = "[data-row-menu-trigger]";

const INSET = 8;

const under = (id: string, opener: HTMLElement): OpenRowMenu => {
  const { right, bottom } = opener.getBoundingClientRect();
  return { id, opener, anchor: { x: right - INSET, y: bottom } };
};

const isMenuKey = ({ key, shiftKey }: KeyboardEvent) => key === "ContextMenu" || (key === "F10" && shiftKey);

/** The one menu that the rows of a list share. */
export function useRowMenu(): { menu: OpenRowMenu | null; controls: RowMenuControls } {
  const [menu, setMenu] = useState<OpenRowMenu | null>(null);
  const controls = useMemo<RowMenuControls>(
    () => ({
      onRow: (id) => ({
        onContextMenu(event) {
          event.preventDefault();
          setMenu({ id, opener: event.currentTarget, anchor: { x: event.clientX, y: event.clientY } });
        },
        onKeyDown(event) {
          const isOwn = event.target === event.currentTarget && !isComposingKeyEvent(event.nativeEvent);
          if (!isOwn || !isMenuKey(event)) return;
          event.preventDefault();
          setMenu(under(id, event.currentTarget));
        },
      }),
      toggle: (id, button) => setMenu((before) => (before?.id === id ? null : under(id, button))),
      close: () => setMenu(null),
    }),
    [],
  );
  return { menu, controls };
}

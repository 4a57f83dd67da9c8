/*
 * Shows a menu in an overlay layer and runs it from keyboard and mouse. MenuList keeps one
 * highlighted index, and the DOM focus goes along with it, whether arrow keys, typed letters or
 * the mouse move it. A key press is tried as typeahead first; what that leaves, menuKeyAction
 * turns into closing, moving or activating. A chosen item closes the layer before its onSelect
 * runs.
 */
import { type KeyboardEvent, type ReactNode, useLayoutEffect, useRef, useState } from "react";
import { mergeClassNames } from "../look/merge-class-names";
import { isComposingKeyEvent } from "./composition";
import { menuKeyAction, TYPEAHEAD_PAUSE_MS, typeaheadTarget } from "./menu-keys";
import { type MenuItem, MenuRows } from "./menu-rows";
import { OverlayLayer, useLayerClose } from "./overlay-layer";
import type { OverlayPlacement } from "./overlay-placement";
import { type OverlayAnchor, useOverlayPosition } from "./use-overlay-position";

export interface MenuProps {
  onClose: (restoreFocus: boolean) => void;
  ignoreSelector?: string;
  returnFocusTo?: HTMLElement | null;
  items: readonly MenuItem[];
  label: string;
  anchor: OverlayAnchor;
  placement?: OverlayPlacement;
  className?: string;
  header?: ReactNode;
}

/**
 * MenuList stands inside OverlayLayer because useLayerClose reads the context provided there;
 * called in Menu itself, it would miss this layer.
 */
export function Menu({ onClose, ignoreSelector, returnFocusTo, ...list }: MenuProps) {
  return (
    <OverlayLayer kind="menu" onClose={onClose} ignoreSelector={ignoreSelector} returnFocusTo={returnFocusTo}>
      <MenuList {...list} />
    </OverlayLayer>
  );
}

const UNMEASURED = { w: 240, h: 160 };

type MenuListProps = Omit<MenuProps, "onClose" | "ignoreSelector" | "returnFocusTo">;

function MenuList({ items, label, anchor, placement = "bottom-start", className, header }: MenuListProps) {
  const { close } = useLayerClose();
  const menu = useRef<HTMLDivElement>(null);
  const buttons = useRef<(HTMLButtonElement | null)[]>([]);
  const typed = useRef({ query: "", at: 0 });
  const disabled = items.map((item) => Boolean(item.disabled));
  // Starts on the first checked item that is enabled, else on the first enabled one. With none it
  // is -1, and the focus goes to the menu element, so that keys still arrive.
  const [highlighted, setHighlighted] = useState(() => {
    const checked = items.findIndex((item) => item.checked && !item.disabled);
    return checked >= 0 ? checked : disabled.indexOf(false);
  });
  const { placed, style } = useOverlayPosition(menu, anchor, {
    placement,
    gap: 4,
    fallback: UNMEASURED,
    content: items.length,
  });

  // biome-ignore lint/correctness/useExhaustiveDependencies: later highlights come with their focus
  useLayoutEffect(() => {
    if (placed) (buttons.current[highlighted] ?? menu.current)?.focus();
  }, [placed]);

  const highlight = (index: number) => {
    setHighlighted(index);
    buttons.current[index]?.focus();
  };
  const activate = (item: MenuItem | undefined) => {
    if (!item || item.disabled) return;
    close(true);
    item.onSelect?.();
  };

  const typeahead = (event: KeyboardEvent) => {
    const now = Date.now();
    // The pause counts from the last letter, not the first: letters at 0, 600 and 1200 ms make one
    // query.
    const going = typed.current.query !== "" && now - typed.current.at <= TYPEAHEAD_PAUSE_MS;
    const printable = [...event.key].length === 1 && !event.ctrlKey && !event.metaKey && !event.altKey;
    // A space outside a running query is left to menuKeyAction, where it activates the highlighted
    // item.
    if (!printable || (event.key === " " && !going)) return false;
    typed.current = { query: (going ? typed.current.query : "") + event.key, at: now };
    const texts = items.map((item) => item.textValue ?? (typeof item.label === "string" ? item.label : ""));
    // With item 2 highlighted, "s" or "ss" searches from 3 on, but "se" from 2, so a growing query
    // can stay on its item.
    const found = typeaheadTarget(typed.current.query, texts, disabled, highlighted);
    // A space within a query must not press the button.
    if (found >= 0 || event.key === " ") event.preventDefault();
    if (found >= 0) highlight(found);
    return true;
  };

  const onKeyDown = (event: KeyboardEvent) => {
    if (isComposingKeyEvent(event.nativeEvent) || typeahead(event)) return;
    const action = menuKeyAction(event.key, highlighted, disabled);
    if (action.type === "none") return;
    // Otherwise Enter would also click the focused button, and Tab would move the focus on from
    // where close puts it.
    event.preventDefault();
    if (action.type === "close") close(true);
    else if (action.type === "move") highlight(action.index);
    else activate(items[action.index]);
  };

  return (
    <div
      ref={menu}
      role="menu"
      aria-label={label}
      aria-orientation="vertical"
      className={mergeClassNames("tq-menu", className)}
      tabIndex={-1}
      style={style}
      onKeyDown={onKeyDown}
    >
      {header}
      <MenuRows
        items={items}
        highlighted={highlighted}
        buttonRef={(index, button) => {
          buttons.current[index] = button;
        }}
        onHighlight={highlight}
        onFocus={setHighlighted}
        onActivate={activate}
      />
    </div>
  );
}

import { Check, type LucideIcon } from "lucide-react";
import { Fragment, isValidElement, type ReactElement, type ReactNode } from "react";
import { Icon } from "../look/icon";
import { mergeClassNames } from "../look/merge-class-names";

export interface MenuItem {
  key: string;
  label: ReactNode;
  /** What typing finds, where the label is not text. */
  textValue?: string;
  disabled?: boolean;
  checked?: boolean;
  role?: "menuitem" | "menuitemradio" | "menuitemcheckbox";
  danger?: boolean;
  /** Marks the page that the item leads to as the open one. */
  current?: boolean;
  icon?: LucideIcon | ReactElement;
  trailing?: ReactNode;
  /** A short text at the end, such as the keys that do the same. */
  hint?: string;
  captionBefore?: string;
  separatorBefore?: boolean;
  onSelect?: () => void;
}

interface MenuRowsProps {
  items: readonly MenuItem[];
  highlighted: number;
  buttonRef?: (index: number, button: HTMLButtonElement | null) => void;
  onHighlight?: (index: number) => void;
  onFocus?: (index: number) => void;
  onActivate?: (item: MenuItem) => void;
}

/** Draws a menu's items; what keys and presses do is the menu's. */
export function MenuRows({ items, highlighted, buttonRef, onHighlight, onFocus, onActivate }: MenuRowsProps) {
  return items.map((item, index) => (
    <Fragment key={item.key}>
      {item.separatorBefore && <hr className="tq-menu-sep" />}
      {item.captionBefore && (
        <div className="tq-menu-caption" role="presentation">
          {item.captionBefore}
        </div>
      )}
      {/* biome-ignore lint/a11y/useAriaPropsSupportedByRole: set for checkable roles only */}
      <button
        type="button"
        ref={(button) => buttonRef?.(index, button)}
        role={item.role ?? "menuitem"}
        className={mergeClassNames("tq-menu-item", item.danger && "danger")}
        tabIndex={index === highlighted ? 0 : -1}
        data-hi={index === highlighted ? "" : undefined}
        aria-disabled={item.disabled || undefined}
        aria-checked={item.role && item.role !== "menuitem" ? Boolean(item.checked) : undefined}
        aria-current={item.current ? "page" : undefined}
        onMouseEnter={() => item.disabled || onHighlight?.(index)}
        onFocus={() => item.disabled || onFocus?.(index)}
        onClick={() => onActivate?.(item)}
      >
        {isValidElement(item.icon) ? item.icon : item.icon && <Icon icon={item.icon} />}
        <span className="tq-menu-label">{item.label}</span>
        {item.trailing}
        {item.checked && <Icon icon={Check} size="sm" className="tq-menu-check" />}
        {item.hint && <span className="tq-menu-hint">{item.hint}</span>}
      </button>
    </Fragment>
  ));
}

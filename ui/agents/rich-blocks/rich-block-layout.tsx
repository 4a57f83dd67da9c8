/*
 * Layout pieces without state, which turn their props straight into markup. Their look comes from
 * CSS classes and, for the stack, from a data-direction attribute.
 */
import { mergeClassNames } from "@core";
import type { ReactNode } from "react";
import "./rich-blocks.css";

export interface RichBlockEmptyStateProps {
  icon?: ReactNode;
  title: ReactNode;
  text?: ReactNode;
  action?: ReactNode;
}

export const RichBlockEmptyState = ({ icon, title, text, action }: RichBlockEmptyStateProps) => (
  <div className="block-empty">
    {icon}
    <div className="strong">{title}</div>
    {text && <div>{text}</div>}
    {action}
  </div>
);

export interface RichBlockListProps {
  /**
   * disabled acts only together with onSelect; an entry without onSelect is a plain div and
   * ignores it.
   */
  items: readonly { content: ReactNode; onSelect?: () => void; disabled?: boolean }[];
  classes?: { list?: string; action?: string; row?: string };
}

/**
 * Entries that can be selected become real buttons and so take the keyboard focus; the others do
 * not. Keys are positions, so after a reordering any state inside a content stays with the place,
 * not with the entry.
 */
export const RichBlockList = ({ items, classes = {} }: RichBlockListProps) => (
  <ul className={mergeClassNames("block-list", classes.list)}>
    {items.map(({ content, onSelect, disabled }, index) => (
      <li key={index}>
        {onSelect ? (
          <button
            type="button"
            className={mergeClassNames("block-list-row", classes.action)}
            disabled={disabled}
            onClick={onSelect}
          >
            {content}
          </button>
        ) : (
          <div className={mergeClassNames("block-list-row", classes.row)}>{content}</div>
        )}
      </li>
    ))}
  </ul>
);

export interface RichBlockStackProps {
  direction?: "column" | "row";
  children?: ReactNode;
}

export const RichBlockStack = ({ direction = "column", children }: RichBlockStackProps) => (
  <div className="block-stack" data-direction={direction}>
    {children}
  </div>
);

/**
 * The keys are also the allowed variants, by way of keyof below. Undefined for body leaves its div
 * without a class.
 */
const TEXT_CLASSES = { body: undefined, muted: "meta", label: "block-title" };

export interface RichBlockTextProps {
  variant?: keyof typeof TEXT_CLASSES;
  children?: ReactNode;
}

export const RichBlockText = ({ variant = "body", children }: RichBlockTextProps) => (
  <div className={TEXT_CLASSES[variant]}>{children}</div>
);

import { mergeClassNames, Tooltip } from "@core";
import type { ReactNode } from "react";
import { useToolbarRovingFocus } from "./use-toolbar-roving-focus";
import "./message-actions.css";

export interface ToolbarProps {
  /** Keeps it on show while something that it opened is there. */
  isOpen: boolean;
  /** What was just done, such as "Link copied". */
  note?: string | null;
  children: ReactNode;
}

/** The actions at a row's upper edge. */
export function Toolbar({ isOpen, note, children }: ToolbarProps) {
  const { toolbarRef, ...handlers } = useToolbarRovingFocus<HTMLDivElement>();
  return (
    <div className={mergeClassNames("msg-tools", isOpen && "open")}>
      {note && (
        <span className="msg-note" role="status">
          {note}
        </span>
      )}
      <div
        ref={toolbarRef}
        className="msg-tool-row"
        role="toolbar"
        aria-label="Message actions"
        aria-orientation="horizontal"
        {...handlers}
      >
        {children}
      </div>
    </div>
  );
}

export interface QuickReactionsProps {
  emoji: readonly string[];
  /** Those that the user has reacted with. */
  mine: ReadonlySet<string>;
  disabled: boolean;
  /** The tooltip, where it is not the button's name. */
  tooltipOf?: (emoji: string) => string;
  onToggle: (emoji: string) => void;
}

export const QuickReactions = ({ emoji: all, mine, disabled, tooltipOf, onToggle }: QuickReactionsProps) =>
  all.map((emoji) => {
    const name = mine.has(emoji) ? `Remove ${emoji} reaction` : `React with ${emoji}`;
    return (
      <Tooltip key={emoji} label={tooltipOf?.(emoji) ?? name}>
        <button
          type="button"
          className="icon-btn"
          aria-label={name}
          aria-pressed={mine.has(emoji)}
          disabled={disabled}
          onClick={() => onToggle(emoji)}
        >
          {emoji}
        </button>
      </Tooltip>
    );
  });

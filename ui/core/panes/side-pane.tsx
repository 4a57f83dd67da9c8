import { ArrowLeft, X } from "lucide-react";
import { type KeyboardEvent, type ReactNode, useLayoutEffect, useRef } from "react";
import { IconButton, mergeClassNames } from "../look";
import { isPaneEscape } from "./pane-escape";
import { takeLostFocus } from "./take-lost-focus";
import type { PaneLayout } from "./use-pane-layout";

export interface SidePaneProps {
  mode: PaneLayout;
  /** Names the pane, such as "Members". */
  label: string;
  /** Where the way back leads, such as "Back to channel". */
  backLabel?: string;
  onClose: () => void;
  /** What stands in the head besides the ways out. */
  head: ReactNode;
  className?: string;
  children: ReactNode;
}

/** A pane beside what it belongs to, or in its place with a way back. Both stand in a `panes`. */
export function SidePane({ mode, label, backLabel = "Back", onClose, head, className, children }: SidePaneProps) {
  const back = useRef<HTMLButtonElement>(null);
  useLayoutEffect(() => {
    if (mode === "replace") back.current?.focus({ preventScroll: true });
  }, [mode]);
  const onKeyDown = (event: KeyboardEvent) => {
    if (!isPaneEscape(event.nativeEvent)) return;
    event.preventDefault();
    event.stopPropagation();
    onClose();
  };
  return (
    <aside
      ref={takeLostFocus}
      tabIndex={-1}
      className={mergeClassNames("thread-panel", mode === "replace" && "replace", className)}
      aria-label={label}
      onKeyDown={onKeyDown}
    >
      <header className="pane-head">
        {mode === "replace" && <IconButton ref={back} icon={ArrowLeft} label={backLabel} onClick={onClose} />}
        {head}
        {mode === "split" && <IconButton icon={X} label={`Close ${label.toLowerCase()}`} onClick={onClose} />}
      </header>
      {children}
    </aside>
  );
}

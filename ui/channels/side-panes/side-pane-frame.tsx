import { Icon, IconButton, mergeClassNames } from "@core";
import { ArrowLeft, Hash, X } from "lucide-react";
import { type KeyboardEvent, type ReactNode, useLayoutEffect, useRef } from "react";
import { isPaneEscape } from "./pane-escape";
import type { PaneMode } from "./side-pane";
import "./side-panes.css";

export interface SidePaneProps {
  mode: PaneMode;
  /** Names the pane, such as "Members". */
  label: string;
  onClose: () => void;
  /** What stands in the head besides the ways out. */
  head: ReactNode;
  className?: string;
  children: ReactNode;
}

/** A pane beside the messages, or in their place with a way back. */
export function SidePane({ mode, label, onClose, head, className, children }: SidePaneProps) {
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
      className={mergeClassNames("thread-panel", mode === "replace" && "replace", className)}
      aria-label={label}
      onKeyDown={onKeyDown}
    >
      <header className="pane-head">
        {mode === "replace" && <IconButton ref={back} icon={ArrowLeft} label="Back to channel" onClick={onClose} />}
        {head}
        {mode === "split" && <IconButton icon={X} label={`Close ${label.toLowerCase()}`} onClick={onClose} />}
      </header>
      {children}
    </aside>
  );
}

export interface SidePaneFrameProps extends Omit<SidePaneProps, "head"> {
  title: ReactNode;
  /** Beside the title, such as the channel's slug. */
  sub?: string;
}

export function SidePaneFrame({ title, sub, children, ...pane }: SidePaneFrameProps) {
  const head = (
    <>
      <h2 className="cut">{title}</h2>
      <span className="meta grow cut pane-sub">
        {sub && (
          <>
            <Icon icon={Hash} size="sm" />
            {sub}
          </>
        )}
      </span>
    </>
  );
  return (
    <SidePane head={head} {...pane}>
      <div className="scroll">{children}</div>
    </SidePane>
  );
}

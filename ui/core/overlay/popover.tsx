/*
 * Shows a dialog panel below its anchor, inside an `OverlayLayer` that receives the closing props.
 * The panel is first rendered hidden and measured, then placed, and only after that does it take
 * the focus.
 */
import { type ReactNode, useEffect, useRef } from "react";
import { mergeClassNames } from "../look/merge-class-names";
import { firstFocusableIn } from "./focusable";
import { OverlayLayer, type OverlayLayerProps } from "./overlay-layer";
import { useOverlayPosition } from "./use-overlay-position";

export interface PopoverProps extends Pick<OverlayLayerProps, "onClose" | "ignoreSelector" | "returnFocusTo"> {
  anchor: HTMLElement;
  label: string;
  /** Changes with what may make it larger or smaller. */
  content?: unknown;
  className?: string;
  children: ReactNode;
}

/** What a button opens where a `Menu` is not enough: fields, or rows with buttons of their own. See `useMenuButton`. */
export const Popover = ({ onClose, ignoreSelector, returnFocusTo, ...panel }: PopoverProps) => (
  <OverlayLayer kind="popover" onClose={onClose} ignoreSelector={ignoreSelector} returnFocusTo={returnFocusTo}>
    <Panel {...panel} />
  </OverlayLayer>
);

function Panel({ anchor, label, content, className, children }: Omit<PopoverProps, "onClose">) {
  const panel = useRef<HTMLDivElement>(null);
  // `content` is compared by identity: a new value measures the panel again, while new children
  // alone do not.
  const { placed, style } = useOverlayPosition(panel, anchor, { placement: "bottom-start", gap: 4, content });
  useEffect(() => {
    // A hidden element can't be focused, hence the wait for `placed`. Focus already inside, as
    // from an autofocused field, is left alone.
    if (!placed || !panel.current || panel.current.contains(document.activeElement)) return;
    // Without a focusable child the panel itself takes the focus, which its `tabIndex` of -1
    // allows.
    (firstFocusableIn(panel.current) ?? panel.current).focus();
  }, [placed]);
  return (
    <div
      ref={panel}
      role="dialog"
      aria-label={label}
      tabIndex={-1}
      className={mergeClassNames("tq-menu", className)}
      style={style}
    >
      {children}
    </div>
  );
}

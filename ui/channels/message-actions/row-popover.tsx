import { OverlayLayer, useOverlayPosition } from "@core";
import { type ReactNode, useRef } from "react";
import { MORE_BUTTON_SELECTOR } from "./message-hover-toolbar";
import "./message-actions.css";

export interface RowPopoverProps {
  anchor: Element;
  onClose: () => void;
  children: ReactNode;
}

/** Something that a classic row opens. It touches its button, so that the pointer gets there without leaving the row. */
export const RowPopover = ({ anchor, onClose, children }: RowPopoverProps) => (
  <OverlayLayer
    kind="popover"
    onClose={onClose}
    returnFocusTo={anchor instanceof HTMLElement ? anchor : null}
    ignoreSelector={MORE_BUTTON_SELECTOR}
  >
    <Placed anchor={anchor}>{children}</Placed>
  </OverlayLayer>
);

function Placed({ anchor, children }: Pick<RowPopoverProps, "anchor" | "children">) {
  const box = useRef<HTMLDivElement>(null);
  const { style } = useOverlayPosition(box, anchor, { placement: "bottom-end", gap: 0 });
  return (
    <div ref={box} className="row-popover" style={style}>
      {children}
    </div>
  );
}

/*
 * Places the full picker beside an anchor and closes the surrounding layer after a pick. It must
 * stand inside a layer, whose close function it takes from the context.
 */
import { type OverlayPlacement, useLayerClose, useOverlayPosition } from "@core";
import { useRef } from "react";
import { EmojiPicker } from "./emoji-picker";

export interface EmojiPickerPopoverProps {
  anchor: Element;
  recent?: readonly string[];
  onPick: (emoji: string) => void;
  placement: OverlayPlacement;
}

/** The picker beside its anchor. A pick closes the layer that it stands in. */
export function EmojiPickerPopover({ anchor, recent, onPick, placement }: EmojiPickerPopoverProps) {
  const { close } = useLayerClose();
  const box = useRef<HTMLDivElement>(null);
  // The picker learns through placed when it may take the focus.
  const { placed, style } = useOverlayPosition(box, anchor, { placement, gap: 6 });
  const pick = (emoji: string) => {
    onPick(emoji);
    close(true);
  };
  return (
    <div ref={box} className="emoji-popover" style={style}>
      <EmojiPicker onSelect={pick} recent={recent} shown={placed} />
    </div>
  );
}

/*
 * Opens the emoji picker in a popover layer and loads its code on demand. Layer props go to the
 * layer, and the rest passes through to the picker.
 */
import { latePart, OverlayLayer, type OverlayLayerProps, type OverlayPlacement } from "@core";
import type { EmojiPickerPopoverProps } from "./emoji-picker-popover";

/**
 * Only the type is imported above; a static import of the component would undo the separate
 * loading.
 */
const EmojiPickerPopover = latePart(() => import("./emoji-picker-popover").then((module) => module.EmojiPickerPopover));

export interface EmojiPopoverLayerProps
  extends Omit<EmojiPickerPopoverProps, "placement">,
    Pick<OverlayLayerProps, "onClose" | "returnFocusTo" | "ignoreSelector"> {
  placement?: OverlayPlacement;
}

/** The emoji picker, open at an element until something is picked. */
export function EmojiPopoverLayer(props: EmojiPopoverLayerProps) {
  // What is not named here lands in picker, so a new layer prop must be listed too.
  const { onClose, returnFocusTo, ignoreSelector, placement = "top-start", ...picker } = props;
  return (
    <OverlayLayer kind="popover" onClose={onClose} returnFocusTo={returnFocusTo} ignoreSelector={ignoreSelector}>
      <EmojiPickerPopover placement={placement} {...picker} />
    </OverlayLayer>
  );
}

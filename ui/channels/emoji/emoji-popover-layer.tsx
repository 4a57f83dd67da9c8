import { OverlayLayer, type OverlayLayerProps, type OverlayPlacement } from "@core";
import type { EmojiPickerPopoverProps } from "./emoji-picker-popover";
import { type LateComponent, useLateComponent } from "./use-late-component";

const popover: LateComponent<EmojiPickerPopoverProps> = {
  load: () => import("./emoji-picker-popover").then((module) => module.EmojiPickerPopover),
};

export interface EmojiPopoverLayerProps
  extends Omit<EmojiPickerPopoverProps, "placement">,
    Pick<OverlayLayerProps, "onClose" | "returnFocusTo" | "ignoreSelector"> {
  placement?: OverlayPlacement;
}

/** The emoji picker, open at an element until something is picked. */
export function EmojiPopoverLayer(props: EmojiPopoverLayerProps) {
  const { onClose, returnFocusTo, ignoreSelector, placement = "top-start", ...picker } = props;
  const Popover = useLateComponent(popover);
  return (
    <OverlayLayer kind="popover" onClose={onClose} returnFocusTo={returnFocusTo} ignoreSelector={ignoreSelector}>
      {Popover && <Popover placement={placement} {...picker} />}
    </OverlayLayer>
  );
}

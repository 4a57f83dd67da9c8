/*
 * Draws a button that shows only an icon, named by `label` for screen readers and, unless told
 * otherwise, by a tooltip with the same text.
 */
import type { LucideIcon } from "lucide-react";
import type { ComponentProps } from "react";
import type { OverlayPlacement } from "../overlay/overlay-placement";
import { Tooltip } from "../overlay/tooltip";
import { Busy } from "./busy";
import { ignorePress } from "./button";
import { Icon } from "./icon";
import { mergeClassNames } from "./merge-class-names";

export interface IconButtonProps extends Omit<ComponentProps<"button">, "aria-label"> {
  icon: LucideIcon;
  /** Names the button, and shows as its tooltip. */
  label: string;
  /** Another text for the tooltip, such as one with the keys; false for none. */
  tooltip?: string | false;
  tooltipPlacement?: OverlayPlacement;
  size?: "sm" | "md" | "lg";
  /**
   * The ring replaces the icon and `ignorePress` replaces `onClick`. The button isn't disabled by
   * this, so it can keep the focus.
   */
  busy?: boolean;
}

export function IconButton({
  icon,
  label,
  tooltip = label,
  tooltipPlacement,
  size,
  busy,
  className,
  onClick,
  ...rest
}: IconButtonProps) {
  const button = (
    <button
      type="button"
      className={mergeClassNames("icon-btn", className)}
      aria-label={label}
      aria-busy={busy || undefined}
      onClick={busy ? ignorePress : onClick}
      {...rest}
    >
      {busy ? <Busy /> : <Icon icon={icon} size={size} />}
    </button>
  );
  // An empty text counts like false here: the bare button is returned without a `Tooltip` around
  // it.
  return tooltip ? (
    <Tooltip label={tooltip} placement={tooltipPlacement}>
      {button}
    </Tooltip>
  ) : (
    button
  );
}

import { IconButton, type RowMenuControls } from "@core";
import { Ellipsis, type LucideIcon, Pin, PinOff } from "lucide-react";
import type { MouseEvent } from "react";

export interface RowButtonProps {
  icon: LucideIcon;
  tooltip: string;
  /** With the row's name in it, for those who do not see the row. */
  label: string;
  onClick: (event: MouseEvent<HTMLButtonElement>) => void;
  /** False where the row's menu offers the same: Tab then goes from row to row. */
  tabStop?: boolean;
  disabled?: boolean;
}

/** One of the small buttons that show while a row is in hand. */
export const RowButton = ({ tabStop = true, ...button }: RowButtonProps) => (
  <IconButton size="sm" tabIndex={tabStop ? undefined : -1} {...button} />
);

export interface PinButtonProps {
  name: string;
  pinned: boolean;
  tabStop?: boolean;
  onToggle: () => void;
}

export const PinButton = ({ name, pinned, tabStop, onToggle }: PinButtonProps) => (
  <RowButton
    icon={pinned ? PinOff : Pin}
    tooltip={pinned ? "Unpin" : "Pin to top"}
    label={pinned ? `Unpin ${name}` : `Pin ${name} to top`}
    tabStop={tabStop}
    onClick={({ currentTarget }) => {
      onToggle();
      // The row goes to another place, which drops the focus.
      const row = currentTarget.closest<HTMLElement>(".row");
      requestAnimationFrame(() => document.activeElement === document.body && row?.focus());
    }}
  />
);

export interface MoreActionsButtonProps {
  id: string;
  name: string;
  open: boolean;
  controls: RowMenuControls;
}

/** Opens the row's menu, which the menu key opens as well. */
export const MoreActionsButton = ({ id, name, open, controls }: MoreActionsButtonProps) => (
  <IconButton
    icon={Ellipsis}
    size="sm"
    tooltip="More actions"
    label={`More actions for ${name}`}
    tabIndex={-1}
    aria-haspopup="menu"
    aria-expanded={open}
    data-row-menu-trigger=""
    onClick={({ currentTarget }) => controls.toggle(id, currentTarget)}
  />
);

/*
 * Draws a dialog's top row; its button merely calls `onClose`, so the owner has to take the dialog
 * away.
 */
import { type LucideIcon, X } from "lucide-react";
import { Icon, IconButton } from "../look";

export interface DialogHeadProps {
  icon: LucideIcon;
  title: string;
  onClose: () => void;
}

export const DialogHead = ({ icon, title, onClose }: DialogHeadProps) => (
  <header className="dialog-head">
    <span className="mark">
      <Icon icon={icon} />
    </span>
    <h2 className="grow">{title}</h2>
    <IconButton icon={X} label="Close" onClick={onClose} />
  </header>
);

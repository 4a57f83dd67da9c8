/*
 * Draws the title of a panel, with room for extra controls before the close button.
 */
import { IconButton } from "@core";
import { X } from "lucide-react";
import type { ReactNode } from "react";

export interface PanelHeadProps {
  title: string;
  onClose: () => void;
  children?: ReactNode;
}

/**
 * Lowers only the first letter for the label, so "Add task" gives "Close add task".
 */
export const PanelHead = ({ title, onClose, children }: PanelHeadProps) => (
  <div className="acts">
    <h3 className="grow">{title}</h3>
    {children}
    <IconButton icon={X} label={`Close ${title.charAt(0).toLowerCase()}${title.slice(1)}`} onClick={onClose} />
  </div>
);

import { FieldNote, Icon, IconButton } from "@core";
import { type LucideIcon, X } from "lucide-react";
import type { ReactNode } from "react";
import "./dialog-parts.css";

export interface DialogHeadProps {
  icon: LucideIcon;
  title: string;
  /** Stands between the title and the button that closes. */
  children?: ReactNode;
  onClose: () => void;
}

export const DialogHead = ({ icon, title, children, onClose }: DialogHeadProps) => (
  <header className="dialog-head">
    <span className="mark">
      <Icon icon={icon} />
    </span>
    <h2 className="cut">{title}</h2>
    <span className="grow">{children}</span>
    <IconButton icon={X} label="Close" onClick={onClose} />
  </header>
);

/** A line of a dialog: its sign in the gutter, its field so that the words in it stand on the edge. */
export const DialogLine = ({ icon, children }: { icon?: LucideIcon; children: ReactNode }) => (
  <div className="dialog-line">
    <span className="mark">{icon && <Icon icon={icon} />}</span>
    {children}
  </div>
);

/** Why the last answer did not work. */
export const DialogError = ({ children }: { children: ReactNode }) =>
  children && (
    <div className="dialog-words">
      <FieldNote error>{children}</FieldNote>
    </div>
  );

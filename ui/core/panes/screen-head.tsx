import { ArrowLeft, type LucideIcon } from "lucide-react";
import type { ReactNode } from "react";
import { Icon, IconButton, mergeClassNames } from "../look";
import { takeLostFocus } from "./take-lost-focus";

export interface ScreenHeadProps {
  /** Beside the way back only in a narrow column: elsewhere that takes the gutter, and the title begins on the edge. */
  icon?: LucideIcon;
  title: string;
  /** The title takes no more room than its words: what follows fills the head. */
  fit?: boolean;
  /** For a screen that was opened from the chat. */
  onBack?: () => void;
  /** What one can do on the whole screen. */
  children?: ReactNode;
}

export const ScreenHead = ({ icon, title, fit, onBack, children }: ScreenHeadProps) => (
  <header className="screen-head">
    {onBack && <IconButton icon={ArrowLeft} label="Back to chat" tooltipPlacement="bottom-start" onClick={onBack} />}
    <h1 ref={onBack && takeLostFocus} className={mergeClassNames("head-title", !fit && "grow")} tabIndex={onBack && -1}>
      {icon && <Icon icon={icon} />}
      <span className="cut">{title}</span>
    </h1>
    {children}
  </header>
);

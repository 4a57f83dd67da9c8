import { ArrowLeft, type LucideIcon } from "lucide-react";
import { type ReactNode, useLayoutEffect, useRef } from "react";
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

export function ScreenHead({ icon, title, fit, onBack, children }: ScreenHeadProps) {
  const heading = useRef<HTMLHeadingElement>(null);
  // After what stands in the head, where the keyboard may have been.
  useLayoutEffect(() => takeLostFocus(heading.current), []);
  return (
    <header className="screen-head">
      {onBack && <IconButton icon={ArrowLeft} label="Back to chat" tooltipPlacement="bottom-start" onClick={onBack} />}
      <h1 ref={heading} className={mergeClassNames("head-title", !fit && "grow")} tabIndex={-1}>
        {icon && <Icon icon={icon} />}
        <span className="cut">{title}</span>
      </h1>
      {children}
    </header>
  );
}

/*
 * Draws a notice with an icon and an optional title, message and action. The tone, info if none is
 * given, picks the icon, the colour class and the role: danger interrupts a screen reader as an
 * alert, the others are a status.
 */
import { Icon, mergeClassNames } from "@core";
import { CircleAlert, CircleCheck, Info, type LucideIcon, TriangleAlert } from "lucide-react";
import type { ReactNode } from "react";
import "./rich-blocks.css";
import { type BlockTone, toneClass } from "./tones";

/**
 * Typed by BlockTone, so a new tone does not compile until it has an icon.
 */
const ICONS: Record<BlockTone, LucideIcon> = {
  neutral: Info,
  info: Info,
  success: CircleCheck,
  warning: TriangleAlert,
  danger: CircleAlert,
};

export interface RichBlockAlertProps {
  tone?: BlockTone;
  title?: ReactNode;
  /** The message. */
  children?: ReactNode;
  action?: ReactNode;
  /** The border has the tone too. */
  outline?: boolean;
  compact?: boolean;
  className?: string;
}

export function RichBlockAlert(props: RichBlockAlertProps) {
  const { tone = "info", title, children, action, outline, compact, className } = props;
  // Compared value by value and not by truthiness, so a message of 0 is still drawn.
  const hasMessage = children !== null && children !== undefined && children !== "";
  return (
    <div
      className={mergeClassNames("block-alert", compact && "compact", outline && "outline", className)}
      role={tone === "danger" ? "alert" : "status"}
      data-tone={tone}
    >
      <span className={mergeClassNames("block-alert-icon", toneClass(tone))}>
        <Icon icon={ICONS[tone]} />
      </span>
      <div className="grow">
        {title && <div className="strong">{title}</div>}
        {hasMessage && <div className="block-alert-text">{children}</div>}
      </div>
      {action}
    </div>
  );
}

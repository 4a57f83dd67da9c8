import { CircleAlert, type LucideIcon, ShieldAlert, X } from "lucide-react";
import type { ComponentProps, ReactNode } from "react";
import { Icon } from "./icon";
import { IconButton } from "./icon-button";
import { mergeClassNames } from "./merge-class-names";

export interface BannerProps extends ComponentProps<"div"> {
  /** "waits": an agent stands still until somebody answers. "danger": something did not work. */
  tone?: "plain" | "waits" | "danger";
  icon?: LucideIcon;
  /** Buttons, usually small. */
  action?: ReactNode;
  onDismiss?: () => void;
}

const TONE_ICONS = { plain: undefined, waits: ShieldAlert, danger: CircleAlert };
const ICON_TONES = { plain: undefined, waits: "tone-attention", danger: "tone-danger" };

/** What the program says about a view. It stays until it no longer holds. */
export function Banner({ tone = "plain", icon, action, onDismiss, className, children, ...rest }: BannerProps) {
  const glyph = icon ?? TONE_ICONS[tone];
  return (
    <div
      className={mergeClassNames("banner", tone === "waits" && "waits", className)}
      role={tone === "danger" ? "alert" : "status"}
      {...rest}
    >
      {glyph ? <Icon icon={glyph} className={ICON_TONES[tone]} /> : <span className="mark" />}
      <span className="grow">{children}</span>
      {action}
      {onDismiss && <IconButton icon={X} label="Dismiss" onClick={onDismiss} />}
    </div>
  );
}

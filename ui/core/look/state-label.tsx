import type { LucideIcon } from "lucide-react";
import type { ComponentProps } from "react";
import { Busy } from "./busy";
import { Icon } from "./icon";
import { mergeClassNames } from "./merge-class-names";

/** What a colour says: runs now, waits for a person, done, failed, the accent, review. */
export type Tone = "working" | "attention" | "ok" | "danger" | "accent" | "review";

export interface StateLabelProps extends ComponentProps<"span"> {
  tone?: Tone;
  icon?: LucideIcon;
  busy?: boolean;
}

/** How a thing stands, in a word; the icon says the same, so that the colour never stands alone. */
export function StateLabel({ tone, icon, busy, className, children, ...rest }: StateLabelProps) {
  return (
    <span className={mergeClassNames("state", tone && `tone-${tone}`, className)} {...rest}>
      {busy ? <Busy /> : icon && <Icon icon={icon} size="sm" />}
      {children}
    </span>
  );
}

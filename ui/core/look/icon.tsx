import type { LucideIcon, LucideProps } from "lucide-react";
import { memo } from "react";
import { mergeClassNames } from "./merge-class-names";

export interface IconProps extends Omit<LucideProps, "size" | "ref"> {
  icon: LucideIcon;
  size?: "sm" | "md" | "lg";
  /** What the icon says where no word beside it does. Without it the icon is decoration. */
  label?: string;
}

/** Half of what a screen consists of are its icons, and hardly one of them ever changes. */
export const Icon = memo(function Icon({ icon: Glyph, size = "md", label, className, ...rest }: IconProps) {
  const spoken = label ? { role: "img", "aria-label": label } : { "aria-hidden": true };
  return <Glyph className={mergeClassNames("i", size !== "md" && size, className)} {...spoken} {...rest} />;
});

import type { ComponentProps } from "react";
import { mergeClassNames } from "./merge-class-names";

export interface BusyProps extends ComponentProps<"span"> {
  size?: "md" | "lg";
  /** What is running, where no word beside the ring says it. */
  label?: string;
}

/** The turning ring of a machine at work. */
export function Busy({ size = "md", label, className, ...rest }: BusyProps) {
  const spoken = label ? { role: "progressbar", "aria-label": label } : { "aria-hidden": true };
  return <span className={mergeClassNames("busy", size === "lg" && "lg", className)} {...spoken} {...rest} />;
}

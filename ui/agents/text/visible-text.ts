import { isValidElement, type ReactNode } from "react";

/** The words that somebody sees of what a component was given. */
export function visibleText(children: ReactNode): string {
  if (typeof children === "string" || typeof children === "number") return String(children);
  if (Array.isArray(children)) return children.map(visibleText).join("");
  return isValidElement<{ children?: ReactNode }>(children) ? visibleText(children.props.children) : "";
}

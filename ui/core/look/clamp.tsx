import type { ComponentProps } from "react";
import { cutText } from "../text-guards";
import { mergeClassNames } from "./merge-class-names";

/** More than shows of a few lines in the widest window. */
const MOST_SHOWN = 500;

/** As much of a text as can show where its end doesn't. The browser would lay out all of it. */
export function beginningOf(text: string): string {
  const shown = text.trimStart();
  return shown.length > MOST_SHOWN ? `${cutText(shown, MOST_SHOWN)}…` : shown;
}

export interface ClampProps extends Pick<ComponentProps<"span">, "className" | "style" | "title"> {
  as?: "span" | "div" | "p";
  children: string | undefined;
}

/** The first two lines of a text, or as many as `--lines` says. */
export const Clamp = ({ as: Tag = "span", className, children = "", ...rest }: ClampProps) => (
  <Tag className={mergeClassNames("clamp", className)} {...rest}>
    {beginningOf(children)}
  </Tag>
);

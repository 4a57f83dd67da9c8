import type { ReactNode } from "react";
import { useShownPart } from "./use-shown-part";

export interface ShownPartProps<T> {
  of: readonly T[];
  /** How many are drawn in any case. */
  least?: number;
  /** Where many such lists stand together, fewer of each. */
  atOnce?: number;
  /** They stand in a list element. */
  inList?: boolean;
  children: (item: T, index: number) => ReactNode;
}

/** Rows of something that may grow without end, drawn as far as somebody has scrolled. */
export function ShownPart<T>({ of: all, least, atOnce, inList = false, children }: ShownPartProps<T>) {
  const { shown, end } = useShownPart(all.length, least, atOnce);
  return (
    <>
      {all.slice(0, shown).map(children)}
      {end && inList ? <li>{end}</li> : end}
    </>
  );
}

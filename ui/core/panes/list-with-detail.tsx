import type { ReactNode, Ref } from "react";
import { mergeClassNames } from "../look";
import type { PaneLayout } from "./use-pane-layout";
import "./list-with-detail.css";

export interface ListWithDetailProps {
  /** What `usePaneLayout` measures. */
  ref: Ref<HTMLDivElement>;
  layout: PaneLayout;
  /** The list, with what stands above it; its rows scroll in a `list-rows`. Nothing while the detail is in its place. */
  list: ReactNode;
  listLabel?: string;
  className?: string;
  /** The `DetailPane`. */
  children: ReactNode;
}

/** A list and the chosen entry beside it. Too narrow for both, the detail takes the list's place. */
export const ListWithDetail = ({ ref, layout, list, listLabel, className, children }: ListWithDetailProps) => (
  <div ref={ref} className={mergeClassNames("list-with-detail", layout === "replace" && "tight", className)}>
    {list && (
      <section className="list-side" aria-label={listLabel}>
        {list}
      </section>
    )}
    {children}
  </div>
);

/*
 * Puts a title, an optional subtitle behind a hash icon and a scrolling body into the core
 * SidePane.
 */
import { Icon, SidePane, type SidePaneProps } from "@core";
import { Hash } from "lucide-react";
import type { ReactNode } from "react";
import "./side-panes.css";

export interface SidePaneFrameProps extends Omit<SidePaneProps, "head"> {
  title: ReactNode;
  /** Beside the title, such as the channel's slug. */
  sub?: string;
}

export function SidePaneFrame({ title, sub, children, ...pane }: SidePaneFrameProps) {
  const head = (
    <>
      <h2 className="cut">{title}</h2>
      <span className="meta grow cut pane-sub">
        {sub && (
          <>
            <Icon icon={Hash} size="sm" />
            {sub}
          </>
        )}
      </span>
    </>
  );
  // The remaining props are spread last, so a caller's own `backLabel` wins over the one given
  // here.
  return (
    <SidePane backLabel="Back to channel" head={head} {...pane}>
      <div className="scroll">{children}</div>
    </SidePane>
  );
}

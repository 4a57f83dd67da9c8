import { IconButton, mergeClassNames, usePaneLayout } from "@core";
import { ArrowLeft } from "lucide-react";
import { type ReactNode, useRef } from "react";
import "../work.css";

export interface DeskProps {
  /** What stands at the side: its head, and a `side-scroll` with the list. */
  browse: ReactNode;
  browseLabel: string;
  mainLabel: string;
  /** Whether something is open. Without room for both, it takes the list's place. */
  isOpen: boolean;
  /** Names the list, for the way back to it. */
  listName: string;
  onReturn: () => void;
  children: ReactNode;
}

/** A page of its own with a list at the side: missions, scheduled tasks. */
export function Desk({ browse, browseLabel, mainLabel, isOpen, listName, onReturn, children }: DeskProps) {
  const desk = useRef<HTMLDivElement>(null);
  const isTight = usePaneLayout(desk) === "replace";
  return (
    <div ref={desk} className={mergeClassNames("desk", isTight && "tight", isOpen && "open")}>
      <aside className="sidebar narrow browse" aria-label={browseLabel}>
        {browse}
      </aside>
      <main className="screen" aria-label={mainLabel}>
        {isTight && (
          <div className="pane-head">
            <IconButton icon={ArrowLeft} label={`Back to ${listName}`} onClick={onReturn} />
            <span>{listName}</span>
          </div>
        )}
        {children}
      </main>
    </div>
  );
}

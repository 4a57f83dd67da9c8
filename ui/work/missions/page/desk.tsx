import { IconButton, mergeClassNames, useKeptFocus, usePaneLayout } from "@core";
import { ArrowLeft } from "lucide-react";
import { type ReactNode, useEffect, useRef } from "react";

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

/** The page with its list at the side. What is open keeps the list as it was, also where it takes its place. */
export function Desk({ browse, browseLabel, mainLabel, isOpen, listName, onReturn, children }: DeskProps) {
  const desk = useKeptFocus<HTMLDivElement>();
  const isTight = usePaneLayout(desk) === "replace";
  const [list, main] = [useRef<HTMLElement>(null), useRef<HTMLElement>(null)];
  const wasOpen = useRef(isOpen);
  useEffect(() => {
    const hasTurned = wasOpen.current !== isOpen;
    wasOpen.current = isOpen;
    const shown = (isOpen ? main : list).current;
    // What held the focus is out of sight now.
    if (hasTurned && isTight && !shown?.contains(document.activeElement)) shown?.focus({ preventScroll: true });
  }, [isOpen, isTight, list, main]);
  return (
    <div ref={desk} className={mergeClassNames("desk", isTight && "tight", isOpen && "open")}>
      <aside ref={list} tabIndex={-1} className="sidebar narrow browse" aria-label={browseLabel}>
        {browse}
      </aside>
      <main ref={main} tabIndex={-1} className="screen" aria-label={mainLabel}>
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

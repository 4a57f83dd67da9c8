/*
 * Provides the head and foot that frame a search pane, and the author filter that the head offers.
 * The parts keep no state: the pane that renders them owns the filter and the status, and hears of
 * each press through callbacks.
 */
import { Button, countText, Segmented } from "@core";
import type { ReactNode } from "react";

export const AUTHOR_FILTERS = [
  { value: "all", label: "All" },
  { value: "user", label: "People" },
  { value: "agent", label: "Agents" },
] as const;
/**
 * Derived from the options, so a new one there widens this type, and authorTypeOf would pass its
 * value on to the search.
 */
export type AuthorFilter = (typeof AUTHOR_FILTERS)[number]["value"];

/** What a search takes as the type of author; nothing for all. */
export const authorTypeOf = (filter: AuthorFilter) => (filter === "all" ? undefined : filter);

export const resultCount = (count: number): string => countText(count, "result");

export interface SearchPaneHeadProps {
  filter: AuthorFilter;
  onFilter: (filter: AuthorFilter) => void;
  /** How many there are, or that the search still runs. */
  status: ReactNode;
  /**
   * Further controls for the head's row, after the filter; the in-channel pane puts its sort order
   * here.
   */
  children?: ReactNode;
}

export const SearchPaneHead = ({ filter, onFilter, status, children }: SearchPaneHeadProps) => (
  <>
    <div className="search-head">
      <Segmented quiet label="Filter by author" options={AUTHOR_FILTERS} value={filter} onChange={onFilter} />
      <span className="grow" />
      {children}
    </div>
    <div className="search-count meta" role="status">
      {status}
    </div>
  </>
);

export interface SearchPaneFootProps {
  onAsk: () => void;
  /**
   * Left out, it counts as true and the button stays enabled.
   */
  canAsk?: boolean;
  onFullSearch: () => void;
}

export const SearchPaneFoot = ({ onAsk, canAsk = true, onFullSearch }: SearchPaneFootProps) => (
  <footer className="search-foot">
    <Button small disabled={!canAsk} onClick={onAsk}>
      Ask an agent about these results
    </Button>
    <Button kind="quiet" small onClick={onFullSearch}>
      View full search
    </Button>
  </footer>
);

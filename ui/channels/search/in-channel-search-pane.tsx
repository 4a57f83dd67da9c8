/*
 * Runs a given query over the channel on screen and shows the hits, which can be narrowed by
 * author and sorted. The hook sends a search on mount, and the pane sends again on a filter change
 * or a retry. The answer does not return from that call: it appears in the results and resultQuery
 * props and is taken over once it is a new array for the same query. Until then the pane shows
 * placeholders, and after eight seconds a retry.
 */
import { Bones, Button, EmptyState, Select } from "@core";
import { SearchX } from "lucide-react";
import { useEffect, useRef, useState } from "react";
import { timestampMs } from "../files/engine-dates";
import { useStableCallback } from "../list/use-stable-callback";
import { type InChannelSearchResult, parseInChannelResults } from "./in-channel-result";
import { highlightQueryTerms, snippetAround } from "./matched-text";
import { type AuthorFilter, authorTypeOf, resultCount, SearchPaneFoot, SearchPaneHead } from "./search-pane-parts";
import { SearchResult } from "./search-result";

const LIMIT = 30;
const SLOW_AFTER_MS = 8_000;

export const SEARCH_SORTS = [
  { value: "relevance", label: "Most relevant" },
  { value: "newest", label: "Newest first" },
  { value: "oldest", label: "Oldest first" },
] as const;
export type SearchSort = (typeof SEARCH_SORTS)[number]["value"];

/**
 * Gives a new array in each case, so the found list keeps the order of the answer and "relevance"
 * can go back to it. For "oldest" the direction 1 puts the smaller timestamp first; -1 turns that
 * round.
 */
function sortResults(results: readonly InChannelSearchResult[], order: SearchSort): InChannelSearchResult[] {
  if (order === "relevance") return [...results];
  const direction = order === "oldest" ? 1 : -1;
  return results.toSorted((a, b) => direction * (timestampMs(a.created_at) - timestampMs(b.created_at)));
}

/** Sends a search over the channel's socket, whose answer comes by way of the channel's view. */
export type SearchChannel = (query: string, limit: number, authorType?: "user" | "agent") => void;

export interface InChannelSearchPaneProps {
  query: string;
  /** The last answer, to whatever search it was. */
  results: readonly unknown[];
  resultQuery: string;
  onSearch: SearchChannel;
  onOpenHit: (result: InChannelSearchResult) => void;
  /**
   * Gets the hits as they are shown, filtered and sorted; while a search is waiting that is an
   * empty list.
   */
  onAsk: (results: InChannelSearchResult[]) => void;
  onFullSearch: () => void;
}

function useInChannelSearch({ query, results, resultQuery, onSearch }: InChannelSearchPaneProps) {
  const [found, setFound] = useState<InChannelSearchResult[]>([]);
  const [isWaiting, setWaiting] = useState(true);
  const [isSlow, setSlow] = useState(false);
  /** The answer that was there when the last search went out; it cannot be for that search. */
  const before = useRef(results);

  const send = useStableCallback((filter: AuthorFilter) => {
    // Has to be noted at each send: the effect below tells a new answer by the identity of its
    // array, not by its content.
    before.current = results;
    setWaiting(true);
    setSlow(false);
    onSearch(query, LIMIT, authorTypeOf(filter));
  });
  // The first search is over all authors, which matches the filter that the pane starts with.
  useEffect(() => send("all"), [send]);
  useEffect(() => {
    // Both must hold: the array has changed since the send, and its query is the same after
    // trimming. An answer for " frost " serves "frost", while one for "ice" leaves the pane
    // waiting.
    if (results === before.current || resultQuery.trim() !== query.trim()) return;
    setFound(parseInChannelResults(results));
    setWaiting(false);
  }, [results, resultQuery, query]);
  // An answer in time ends the waiting, and the cleanup then clears the timer before the notice
  // can show. Unmounting clears it too.
  useEffect(() => {
    if (!isWaiting) return;
    const timer = setTimeout(() => setSlow(true), SLOW_AFTER_MS);
    return () => clearTimeout(timer);
  }, [isWaiting]);
  return { found, isWaiting, isSlow, send };
}

/** What a search in the channel on screen has found. */
export function InChannelSearchPane(props: InChannelSearchPaneProps) {
  const { query, onOpenHit, onAsk, onFullSearch } = props;
  const { found, isWaiting, isSlow, send } = useInChannelSearch(props);
  const [filter, setFilter] = useState<AuthorFilter>("all");
  const [order, setOrder] = useState<SearchSort>("relevance");
  const choose = (next: AuthorFilter) => {
    // Without this, pressing the chosen filter again would hide the hits and repeat the same
    // search.
    if (next === filter) return;
    setFilter(next);
    send(next);
  };
  // An answer names its query but not its filter, so one that was sent for "all" can arrive after
  // "user" was chosen. Checking the type again keeps other authors out of the list.
  const isWanted = ({ author_type }: InChannelSearchResult) => filter === "all" || author_type === filter;
  const shown = isWaiting ? [] : sortResults(found.filter(isWanted), order);
  const slowNotice = (
    <>
      Search is taking longer than expected.{" "}
      <Button small onClick={() => send(filter)}>
        Retry
      </Button>
    </>
  );

  return (
    <>
      <SearchPaneHead
        filter={filter}
        onFilter={choose}
        status={isWaiting ? (isSlow ? slowNotice : "Searching...") : resultCount(shown.length)}
      >
        <span className="meta" aria-hidden>
          Sort
        </span>
        <Select fit aria-label="Sort results" options={SEARCH_SORTS} value={order} onChange={setOrder} />
      </SearchPaneHead>
      {isWaiting && <Bones shape="messages" label="Searching..." />}
      {!isWaiting && shown.length === 0 && (
        <EmptyState icon={SearchX}>{`No messages found for "${query}" in this channel.`}</EmptyState>
      )}
      {shown.map((result) => (
        <SearchResult
          key={result.id}
          authorName={result.author_name}
          isAgent={result.author_type === "agent"}
          createdAt={result.created_at}
          segments={highlightQueryTerms(snippetAround(result.content, query), query)}
          replyText={result.parent_id !== null && "Reply in thread"}
          onOpen={() => onOpenHit(result)}
        />
      ))}
      <SearchPaneFoot onAsk={() => onAsk(shown)} onFullSearch={onFullSearch} />
    </>
  );
}

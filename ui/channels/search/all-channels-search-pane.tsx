/*
 * Draws the results of a message search across channels, with an author filter, paging and a way
 * to ask about the hits. `useAllChannelsSearch` owns the search state; this component turns its
 * status into a header text, a placeholder or a message, and sends clicks back as `run` or
 * `loadMore`. Opening a hit, asking and the full search are left to the parent.
 */
import { Bones, Button, EmptyState } from "@core";
import { SearchX } from "lucide-react";
import { splitSnippetHits } from "./matched-text";
import { SEARCH_UNAVAILABLE_TEXT } from "./message-search";
import type { MessageSearchHit } from "./search-hit";
import { type AuthorFilter, resultCount, SearchPaneFoot, SearchPaneHead } from "./search-pane-parts";
import { SearchResult } from "./search-result";
import { useAllChannelsSearch } from "./use-all-channels-search";

/**
 * Holds the statuses other than "loading" and "ok". The lookup for `problem` depends on that, so a
 * new failure status needs a text here.
 */
const STATUS_TEXTS = {
  unavailable: SEARCH_UNAVAILABLE_TEXT,
  error: "Message search failed. Try again.",
  rejected: "That search could not be run. Try different words.",
};

export interface AllChannelsSearchPaneProps {
  /**
   * Quoted in the empty text as well as searched for.
   */
  query: string;
  /** The hit that could not be opened. */
  goneId: string | null;
  onOpenHit: (hit: MessageSearchHit) => void;
  /**
   * Gets the hits loaded so far, not those behind the cursor.
   */
  onAsk: (hits: MessageSearchHit[]) => void;
  onFullSearch: () => void;
}

/** What a search over all channels has found. */
export function AllChannelsSearchPane(props: AllChannelsSearchPaneProps) {
  const { query, goneId, onOpenHit, onAsk, onFullSearch } = props;
  const { filter, status, hits, cursor, isLoadingMore, hasMoreFailed, run, loadMore } = useAllChannelsSearch(query);
  // Picking the current filter again starts no new search. Retry calls `run` directly, because it
  // has to repeat the same filter.
  const choose = (next: AuthorFilter) => {
    if (next !== filter) void run(next);
  };
  // One entry for each status, picked by the index at the end. A cursor means that more can be
  // fetched, so the count is marked "so far". Of the failures, only "error" offers Retry; the
  // other two leave the header empty and are explained below it.
  const countText = {
    loading: "Searching...",
    ok: `${resultCount(hits.length)}${cursor ? " so far" : ""}`,
    unavailable: null,
    rejected: null,
    error: (
      <Button small onClick={() => void run(filter)}>
        Retry
      </Button>
    ),
  }[status];
  // False while loading and when there are hits, which draws nothing. "ok" without hits is worded
  // apart, as it names the query.
  const problem =
    status === "ok"
      ? hits.length === 0 && `No messages found for "${query}" in the channels you can read.`
      : status !== "loading" && STATUS_TEXTS[status];

  return (
    <>
      <SearchPaneHead filter={filter} onFilter={choose} status={countText} />
      {status === "loading" && <Bones shape="messages" label="Searching..." />}
      {problem && <EmptyState icon={SearchX}>{problem}</EmptyState>}
      {hits.map((hit) => (
        <SearchResult
          key={hit.messageId}
          authorName={hit.authorName}
          isAgent={hit.authorType === "agent"}
          channelName={hit.channelName}
          createdAt={hit.createdAt}
          segments={splitSnippetHits(hit.snippet)}
          replyText={hit.threadRootId !== null && "Reply in thread"}
          isGone={hit.messageId === goneId}
          onOpen={() => onOpenHit(hit)}
        />
      ))}
      {status === "ok" && cursor && (
        <div className="search-more">
          <Button small busy={isLoadingMore} busyLabel="Loading..." onClick={() => void loadMore()}>
            Load more
          </Button>
          {hasMoreFailed && (
            <span className="meta" role="status">
              Could not load more results.
            </span>
          )}
        </div>
      )}
      <SearchPaneFoot canAsk={hits.length > 0} onAsk={() => onAsk(hits)} onFullSearch={onFullSearch} />
    </>
  );
}

/*
 * Searches one channel's messages from a text field and an author filter, and lists the hits. The
 * panel itself holds just the typed text and the chosen filter; the results, their total and the
 * query they answer come in as props. A search leaves through onSearch and its answer arrives with
 * a later render, so highlights and the empty text follow the answered query while the field may
 * already hold other words.
 */
import { countText, EmptyState, IconButton, isComposingKeyEvent, SearchField, Segmented } from "@core";
import { Bot, Search, SearchX, User, X } from "lucide-react";
import { type KeyboardEvent, useEffect, useMemo, useRef, useState } from "react";
import { parseInChannelResults } from "./in-channel-result";
import type { SearchChannel } from "./in-channel-search-pane";
import { highlightQueryTerms, snippetAround } from "./matched-text";
import { SearchResult } from "./search-result";
import "./search.css";

const LIMIT = 30;

const FILTERS = [
  { value: "", label: "All" },
  { value: "user", label: "Users", icon: User },
  { value: "agent", label: "Agents", icon: Bot },
] as const;
type Filter = (typeof FILTERS)[number]["value"];

export interface ChannelSearchPanelProps {
  onSearch: SearchChannel;
  /** The last answer and the query that it is for. */
  results: readonly unknown[];
  total: number;
  query: string;
  onClose: () => void;
  onJumpToMessage: (messageId: string) => void;
}

/** The channel's tab in which its messages are searched. */
export function ChannelSearchPanel(props: ChannelSearchPanelProps) {
  const { onSearch, total, query, onClose, onJumpToMessage } = props;
  // An entry without a string id is dropped here, so the list can be shorter than total, which is
  // shown as it came.
  const results = useMemo(() => parseInChannelResults(props.results), [props.results]);
  // The prop only seeds the field on mount; a later answer does not overwrite what is being typed.
  const [text, setText] = useState(query);
  const [filter, setFilter] = useState<Filter>("");
  const input = useRef<HTMLInputElement>(null);
  useEffect(() => {
    // The arrow keys go on to the next tab.
    if (document.activeElement?.matches('[role="tab"]:focus-visible')) return;
    input.current?.focus();
    // The last search makes way for what is typed.
    input.current?.select();
  }, []);

  // The filter is an argument because the state set in choose changes only with the next render,
  // and reading it there would send the old one. Blank text sends nothing. "  ice " under "All"
  // goes out as ("ice", 30, undefined).
  const search = (authorType: Filter) => {
    if (text.trim()) onSearch(text.trim(), LIMIT, authorType || undefined);
  };
  const choose = (next: Filter) => {
    setFilter(next);
    search(next);
  };
  const onKeyDown = (event: KeyboardEvent) => {
    // While an input method composes, Enter and Escape belong to its candidates and must neither
    // search nor close.
    if (isComposingKeyEvent(event.nativeEvent)) return;
    if (event.key === "Enter") search(filter);
    if (event.key === "Escape") onClose();
  };

  return (
    <div className="scroll collection">
      <div className="collection-find">
        <SearchField
          ref={input}
          label="Search messages"
          placeholder="Search messages..."
          value={text}
          onChange={setText}
          onKeyDown={onKeyDown}
        />
        <Segmented quiet label="Filter by author" options={FILTERS} value={filter} onChange={choose} />
        {total > 0 && (
          <span className="meta" role="status">
            {countText(total, "result")}
          </span>
        )}
        <IconButton icon={X} label="Close search" onClick={onClose} />
      </div>
      {results.length === 0 && (
        <EmptyState icon={query ? SearchX : Search}>
          {query ? `No messages found for "${query}"` : "Type to search channel messages"}
        </EmptyState>
      )}
      {results.map((result) => (
        <SearchResult
          key={result.id}
          authorName={result.author_name}
          isAgent={result.author_type === "agent"}
          createdAt={result.created_at}
          segments={highlightQueryTerms(snippetAround(result.content, query), query)}
          replyText={result.parent_id !== null && "in thread"}
          onOpen={() => onJumpToMessage(result.id)}
        />
      ))}
    </div>
  );
}

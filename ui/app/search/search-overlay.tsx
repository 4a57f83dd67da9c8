/*
 * Draws the search palette and joins its parts. The search state holds the question and builds the
 * rows, the selection hook decides which of them is chosen, and a row that is run goes on to
 * runSearchRow together with that state. Buttons and chips change the question through ask, while
 * typing goes through search.type, which may turn a leading in:#channel into the scope. Either way
 * a choice made by hand is dropped, as the rows may be others afterwards.
 */
import { Button, Chip, Icon, isComposingKeyEvent, OverlayLayer, PickedChip, useImeComposition } from "@core";
import { File, Search } from "lucide-react";
import { type KeyboardEvent, useRef } from "react";
import type { PaletteProps } from "./classic-palette";
import { PaletteFoot } from "./palette-foot";
import { PaletteList } from "./palette-list";
import { runSearchRow } from "./run-search-row";
import { scopeToken, shouldClearScopeChip } from "./scoped-query";
import { SearchAppsResults } from "./search-apps-results";
import { SearchRow } from "./search-row";
import {
  findTyped,
  GROUP_LABELS,
  type PaletteSearchRow,
  paletteSearchNotice,
  placeName,
  SEARCH_PALETTE_CHIPS,
} from "./search-rows";
import { type SearchState, useSearchState } from "./use-search-state";
import { useSelectedRow } from "./use-selected-row";

/** One field that finds pages, commands, channels, people, agents, messages and what apps know. */
export function SearchOverlay({ items, onClose }: PaletteProps) {
  const input = useRef<HTMLInputElement>(null);
  const { composingRef, handlers } = useImeComposition();
  const search = useSearchState(items);
  const { query, scope, chip, rows, contextSlug, places } = search;

  const focusInput = () => input.current?.focus();
  // This uses selectBest before the line that declares it, which works because run is called from
  // events, after the render has finished. The reset matters for recent and scope rows: they keep
  // the palette open with new rows, where an old choice would outrank the best match.
  const run = (row: PaletteSearchRow) => {
    selectBest();
    runSearchRow(row, { search, items, onClose, focusInput });
  };
  const { selectBest, onKey, field, list } = useSelectedRow({
    rows,
    run,
    best: findTyped(rows, query),
    listId: "tq-search-list",
    rowId: "tq-search-opt-",
  });
  // A click on a chip or button takes the focus from the field, so it is given back here, and the
  // arrows and Enter go on working.
  const ask = (change: Parameters<SearchState["ask"]>[0]) => {
    search.ask(change);
    selectBest();
    focusInput();
  };

  const onKeyDown = (event: KeyboardEvent<HTMLInputElement>) => {
    // Composition is checked first, since Enter and the arrows then belong to the input method and
    // must not run or move a row. After that, onKey answers true for the keys it has used up.
    if (isComposingKeyEvent(event.nativeEvent, composingRef) || onKey(event)) return;
    const { selectionStart, selectionEnd } = event.currentTarget;
    // Both ends must be 0. With a caret before "pear" the scope goes and the word stays; with all
    // of "pear" selected the ends are 0 and 4, so Backspace deletes the text and the scope stays.
    if (event.key === "Backspace" && shouldClearScopeChip(scope, selectionStart, selectionEnd)) {
      event.preventDefault();
      ask({ scope: null });
    }
  };
  const iconOf = (row: PaletteSearchRow) => items.find(({ id }) => id === row.id)?.icon;
  // The ask row is there for nearly any words and is no match. With the files chip on it is the
  // only row left, and the blank text still shows.
  const hasResults = rows.some(({ kind }) => kind !== "ask");

  return (
    <OverlayLayer kind="modal" label="Search" className="palette" scrimClassName="palette-scrim" onClose={onClose}>
      <div className="palette-input">
        <Icon icon={Search} className="mark" />
        {scope !== null && (
          <PickedChip removeLabel={`Remove scope ${scopeToken(scope)}`} onRemove={() => ask({ scope: null })}>
            <span className="cut">{scopeToken(scope)}</span>
          </PickedChip>
        )}
        <input
          ref={input}
          {...field}
          value={query}
          placeholder="Search messages, agents and people, or ask an agent"
          aria-label="Search"
          onChange={(event) => {
            // During composition the text is kept just as typed, without looking for a channel in
            // it.
            search.type(event.target.value, composingRef.current);
            selectBest();
          }}
          onKeyDown={onKeyDown}
          {...handlers}
        />
        {scope === null && contextSlug !== null && (
          <Button kind="quiet" small onClick={() => ask({ scope: contextSlug })}>
            <span className="cut">{`In #${placeName(places, contextSlug)}`}</span>
          </Button>
        )}
        {(query !== "" || scope !== null) && (
          <Button kind="quiet" small onClick={() => ask({ query: "", scope: null })}>
            Clear
          </Button>
        )}
        <kbd>esc</kbd>
      </div>
      {/* biome-ignore lint/a11y/useSemanticElements: no form */}
      <div className="palette-chips" role="group" aria-label="Show only">
        {SEARCH_PALETTE_CHIPS.map(({ id, label }) => (
          <Chip key={id} pressed={chip === id} onChange={(pressed) => ask({ chip: pressed ? id : null })}>
            {label}
          </Chip>
        ))}
      </div>
      {!hasResults && (
        <p className="palette-blank">
          {chip === "files" && <Icon icon={File} className="mark" />}
          {scope === null ? "No matches" : `Type to search messages in #${placeName(places, scope)}.`}
        </p>
      )}
      <PaletteList lastGroup={GROUP_LABELS.ask} {...list}>
        {(row) => <SearchRow row={row} icon={iconOf(row)} faceIdOf={search.faceIdOf} />}
      </PaletteList>
      <SearchNotice search={search} />
      <SearchAppsResults query={query} onEscape={onClose} />
      <PaletteFoot
        keys={[
          ["↑↓", "Select"],
          ["↵", "Open"],
          ["Esc", "Close"],
          ["⌘/Ctrl K", "Toggle"],
        ]}
      >
        <span className="palette-status cut" role="status">
          {statusText(search)}
        </span>
      </PaletteFoot>
    </OverlayLayer>
  );
}

function SearchNotice({ search: { chip, scope, contextSlug, messages } }: { search: SearchState }) {
  // Until the engine has answered, nobody can say that it does not search.
  const availability = messages.availability === "unknown" ? "ok" : messages.availability;
  // The channel on screen counts as well as a chosen scope, since either gives the message search
  // one channel to look in.
  const text = paletteSearchNotice(chip, (scope ?? contextSlug) !== null, availability);
  return text && <p className="palette-notice meta">{text}</p>;
}

/**
 * The order matters: a running search without hits comes first, then a failure, and last the
 * notice, such as that of a message that is gone. Hits that are kept while the same words are
 * searched again suppress the loading text.
 */
function statusText({ messages, notice }: SearchState): string | null {
  if (messages.status === "loading" && messages.hits.length === 0) return "Searching messages in all channels...";
  return messages.status === "error" ? "Message search failed. Try again." : notice;
}

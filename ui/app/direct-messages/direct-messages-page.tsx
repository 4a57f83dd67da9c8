/*
 * Shows the list of direct messages and the chat of the selected one, side by side where there is
 * room and otherwise one in place of the other. The filter decides the rows, and the rows decide
 * which previews are asked for and what the arrow keys walk through. Two ids are kept apart: the
 * selected one names the open chat, the highlighted one is the keyboard's place in the list.
 * Opening a row sets both and moves the focus to the chat; going back returns the focus to the
 * list.
 */
import {
  createUserStore,
  EmptyState,
  IconButton,
  isComposingKeyEvent,
  isPaneEscape,
  mergeClassNames,
  moveSelectionByKey,
  SearchField,
  ShownPart,
  Switch,
  takeLostFocus,
  useLatest,
  useNow,
  usePaneLayout,
  useReloadedState,
} from "@core";
import { ArrowLeft, MessageSquare } from "lucide-react";
import { type KeyboardEvent, type ReactNode, useEffect, useLayoutEffect, useRef, useState } from "react";
import type { DirectMessage } from "../../channels";
import { DmRow } from "./dm-row";
import { type DmFilter, dmRowId, visibleDms } from "./dm-rows";
import { useDmPreviews } from "./use-dm-previews";
import "./direct-messages.css";

const NO_FILTER: DmFilter = { search: "", unreadOnly: false };

/** Outlives the page, so that the user finds it as they left it. */
const lastFilter = createUserStore(() => NO_FILTER);

export interface DirectMessagesPageProps {
  /**
   * The counts in `unreads` go by slug, not by id. `onOpen` is called when the user opens a
   * conversation, not when one is found open again after a reload.
   */
  dms: readonly DirectMessage[];
  unreads: Readonly<Record<string, number>>;
  userId: string | null;
  onOpen: (dm: DirectMessage) => void;
  renderChat: (dm: DirectMessage) => ReactNode;
}

/** All direct messages, and the chat of the one that is open. */
export function DirectMessagesPage({ dms, unreads, userId, onOpen, renderChat }: DirectMessagesPageProps) {
  // The state starts from the kept filter; from then on `changeFilter` writes to both.
  const [filter, setFilter] = useState(lastFilter.getState);
  const [selectedId, setSelectedId] = useReloadedState("qor:openDirectMessage", (kept) => kept ?? undefined);
  const [highlightedId, setHighlightedId] = useState<string | null>(null);
  const page = useRef<HTMLElement>(null);
  const list = useRef<HTMLDivElement>(null);
  const detail = useRef<HTMLElement>(null);
  const layout = usePaneLayout(page);
  // The clock ticks each minute, but this text changes only with the day, so the rows get an equal
  // value until midnight.
  const today = new Date(useNow(60_000)).toDateString();

  const rows = visibleDms(dms, unreads, filter);
  const previews = useDmPreviews(rows, userId);
  // Looked up among all conversations, not the filtered rows, so a search that hides the open
  // one's row leaves its chat open. When the conversation itself is gone, this is undefined and
  // the chat closes.
  const selected = dms.find(({ id }) => id === selectedId);
  // Looked up among the rows, so a highlight that the filter hides counts as none: Enter can't
  // open what isn't seen. The id stays, and the highlight returns with its row.
  const highlighted = rows.find(({ id }) => id === highlightedId);

  // Takes only what changes: a new search leaves the unread switch as it was.
  const changeFilter = (change: Partial<DmFilter>) => {
    lastFilter.setState(change);
    setFilter(lastFilter.getState());
  };
  // Takes a function because the element may not exist yet: with room for one pane, the list or
  // the chat is mounted only by the render that follows. The ref is therefore read in the next
  // frame.
  const focusSoon = (element: () => HTMLElement | null) =>
    requestAnimationFrame(() => element()?.focus({ preventScroll: true }));

  const open = (dm: DirectMessage) => {
    setSelectedId(dm.id);
    setHighlightedId(dm.id);
    onOpen(dm);
    focusSoon(() => detail.current);
  };
  // `open` is a new function at each render; the rows are given this one instead.
  const openLatest = useLatest(open);
  // With both panes in view the chat stays open and only the focus moves. With one, the selection
  // must go, or the list would not be rendered and could not take the focus.
  const goBack = () => {
    if (layout === "replace") setSelectedId(undefined);
    focusSoon(() => list.current);
  };

  useLayoutEffect(() => takeLostFocus(list.current), []);
  // Runs when the highlight changes, not when the rows do, so a list that reorders doesn't scroll
  // by itself.
  useEffect(() => {
    if (highlightedId) document.getElementById(dmRowId(highlightedId))?.scrollIntoView?.({ block: "nearest" });
  }, [highlightedId]);

  const onSearchKey = (event: KeyboardEvent) => {
    if (isComposingKeyEvent(event.nativeEvent)) return;
    // A highlight that is still visible is kept, otherwise the first row gets it. The focus then
    // moves to the list, so the next arrow key arrives in `onListKey`.
    if (event.key === "ArrowDown" && rows[0]) {
      event.preventDefault();
      setHighlightedId((highlighted ?? rows[0]).id);
      list.current?.focus();
    }
    // Clears the search and goes no further. With an empty search the key is left to whoever
    // listens above.
    if (event.key === "Escape" && filter.search) {
      event.preventDefault();
      event.stopPropagation();
      changeFilter({ search: "" });
    }
  };
  const onListKey = (event: KeyboardEvent) => {
    if (isComposingKeyEvent(event.nativeEvent)) return;
    const isOpening = event.key === "Enter" || event.key === " ";
    const target = moveSelectionByKey(
      rows.map(({ id }) => id),
      highlighted?.id ?? null,
      event.key,
    );
    // Other keys keep what they do by default, such as Tab.
    if (!isOpening && !target) return;
    event.preventDefault();
    // Moving comes before opening. Enter or Space without a visible highlight does nothing, though
    // Space is still kept from scrolling the list.
    if (target) setHighlightedId(target);
    else if (highlighted) open(highlighted);
  };
  const onDetailKey = (event: KeyboardEvent<HTMLElement>) => {
    const { nativeEvent, currentTarget } = event;
    // Keys from anything inside the chat bubble up to here, so one that was already handled there
    // must not close the pane as well.
    if (event.defaultPrevented || isComposingKeyEvent(nativeEvent) || !isPaneEscape(nativeEvent)) return;
    // They close first, each with its own Escape.
    const isCovered = document.querySelector('[role="menu"], [role="dialog"], [role="alertdialog"]') !== null;
    // Menus and dialogs are sought in the whole document, as they may be rendered outside this
    // pane; the thread panel only within it.
    if (isCovered || currentTarget.querySelector(".thread-panel")) return;
    event.preventDefault();
    goBack();
  };

  // Without room for both, `selected` alone decides: the chat if there is one, else the list. So
  // one pane is always there.
  const showsBoth = layout === "split";
  return (
    <main ref={page} className="screen dms" aria-label="Direct messages">
      <div className="panes">
        {(showsBoth || !selected) && (
          <section className={mergeClassNames("dms-list narrow", !showsBoth && "alone")} aria-label="Conversations">
            <header>
              <SearchField
                label="Search direct messages by name"
                placeholder="Search people"
                value={filter.search}
                onChange={(search) => changeFilter({ search })}
                onKeyDown={onSearchKey}
              />
              {/* biome-ignore lint/a11y/noLabelWithoutControl: the switch is in it */}
              <label className="check">
                <Switch
                  label="Unreads"
                  checked={filter.unreadOnly}
                  onChange={(unreadOnly) => changeFilter({ unreadOnly })}
                />
                Unreads
              </label>
            </header>
            {rows.length === 0 && <NoRows hasDms={dms.length > 0} filter={filter} />}
            <div
              ref={list}
              className="scroll"
              role="listbox"
              aria-label="Direct messages"
              tabIndex={0}
              aria-activedescendant={highlighted && dmRowId(highlighted.id)}
              onKeyDown={onListKey}
            >
              <ShownPart of={rows} least={highlighted && rows.indexOf(highlighted) + 1}>
                {(dm) => (
                  <DmRow
                    key={dm.id}
                    dm={dm}
                    unread={unreads[dm.slug] ?? 0}
                    selected={dm.id === selectedId}
                    highlighted={dm.id === highlightedId}
                    preview={previews.get(dm.slug)}
                    today={today}
                    open={openLatest}
                  />
                )}
              </ShownPart>
            </div>
          </section>
        )}
        {(showsBoth || selected) && (
          <section ref={detail} className="dms-chat" aria-label="Conversation" tabIndex={-1} onKeyDown={onDetailKey}>
            {selected ? (
              <>
                {!showsBoth && (
                  <IconButton
                    icon={ArrowLeft}
                    label="Back to direct messages"
                    tooltipPlacement="bottom-start"
                    className="dms-back"
                    onClick={goBack}
                  />
                )}
                {renderChat(selected)}
              </>
            ) : (
              <EmptyState icon={MessageSquare} title="Select a conversation">
                Pick a direct message from the list to read it and reply here.
              </EmptyState>
            )}
          </section>
        )}
      </div>
    </main>
  );
}

/**
 * Tells having no conversations at all from having them all filtered out.
 */
function NoRows({ hasDms, filter }: { hasDms: boolean; filter: DmFilter }) {
  if (!hasDms) {
    return (
      <EmptyState title="No direct messages yet">
        Start a conversation from a profile card or the Direct Messages header.
      </EmptyState>
    );
  }
  // Blanks alone don't count as a search. With the switch on, "  " still gives "No unread
  // messages", while "ines" gives "No matching conversations".
  const title = filter.unreadOnly && !filter.search.trim() ? "No unread messages" : "No matching conversations";
  return <EmptyState title={title}>Try a different name or turn off the Unreads filter.</EmptyState>;
}

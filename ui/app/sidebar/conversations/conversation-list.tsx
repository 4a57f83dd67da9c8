/*
 * Shows the conversations with an agent, with search, renaming in place, a row menu and a question
 * before deletion. `useConversations` loads them for the current query, `arrangeConversations`
 * puts them in order, `firstConversations` cuts them to the limit, and the rows report back
 * through the `actions` box. The list itself holds which row is renamed, which one is about to be
 * deleted and whether all are shown. Archiving and deleting pass a callback along that notes which
 * row gets the focus next.
 */
import {
  Bones,
  normaliseRenameTitle,
  pickNeighbourId,
  SearchField,
  type SidebarPrefs,
  useLatest,
  useRowMenu,
} from "@core";
import { type ReactNode, useEffect, useRef, useState } from "react";
import { DeleteConfirm } from "../rows/delete-confirm";
import { SidebarFailure } from "../rows/sidebar-failure";
import { useLatestIfShown } from "../rows/use-latest-if-shown";
import { arrangeConversations, type Conversation, firstConversations } from "./conversation";
import { ConversationMenu } from "./conversation-menu";
import { type ConversationActions, ConversationRow } from "./conversation-row";
import { useConversationSearch } from "./use-conversation-search";
import { useConversations } from "./use-conversations";

export interface ConversationListProps {
  agentId: string | null;
  projectId: string | null;
  activeConversationId: string | null;
  sidebarPrefs: SidebarPrefs;
  onNewConversation: () => void;
  onConversationSelect: (id: string) => void;
  onConversationDeleted?: (id: string) => void;
  /** Whether the search field is there before anything is searched for. */
  searchable: boolean;
  /** How many rows to begin with; the rest comes on request. */
  limit?: number;
  /** Rows that stand before the conversations. */
  before?: ReactNode;
  /** What the list says while it has no rows. */
  empty: string;
}

/** The conversations with an agent, to search and to keep in order. Another agent or project needs another list. */
export function ConversationList(props: ConversationListProps) {
  // Without a limit, Infinity makes the cut let everything through.
  const { agentId, projectId, activeConversationId: activeId, sidebarPrefs, limit = Infinity, before } = props;
  // Read when a deletion calls back, by which time `props` may be out of date. It can be empty,
  // hence the `?.` there.
  const latest = useLatestIfShown(props);
  const search = useConversationSearch();
  const conversations = useConversations({ agentId, projectId, query: search.query, activeId });
  const { loaded, writes } = conversations;
  const { menu, controls } = useRowMenu();
  const [renaming, setRenaming] = useState<string | null>(null);
  const [deleting, setDeleting] = useState<Conversation | null>(null);
  const [showsAll, setShowsAll] = useState(false);

  // The empty array only lets the steps below run before the first load; `ListNote` gets the raw
  // value and can tell "not loaded" from "none".
  const all = loaded.value ?? [];
  const rows = arrangeConversations(all, activeId, sidebarPrefs);
  // A search lifts the limit, so that no hit is held back behind the button.
  const shown = showsAll || search.query ? rows : firstConversations(rows, limit, activeId);
  const focusAfterRemoval = useFocusAfterRemoval(loaded.value);

  // biome-ignore lint/correctness/useExhaustiveDependencies: another search has other rows
  useEffect(() => {
    // The row that the menu or the title field belongs to may not be among the new results.
    controls.close();
    setRenaming(null);
  }, [search.query, controls]);

  // Picks from the rows on the page, not from all loaded ones: a neighbour held back by the limit
  // has no element to focus. `shown` is from the render that began the removal, so the row that
  // goes is still in it and its neighbour can be found.
  const focusBeside = (id: string) =>
    focusAfterRemoval(
      pickNeighbourId(
        shown.map((row) => row.id),
        id,
      ),
    );
  const archive = (conversation: Conversation) =>
    conversations.archive(conversation, () => focusBeside(conversation.id));
  const remove = (conversation: Conversation) =>
    conversations.remove(conversation, () => {
      // Noted before the parent is told, as the parent's handler may already change the rows.
      focusBeside(conversation.id);
      props.onConversationDeleted?.(conversation.id);
      // The user may have opened another one since.
      if (latest.current?.activeConversationId === conversation.id) latest.current.onNewConversation();
    });

  const now: ConversationActions = {
    select({ id }) {
      // A click on the conversation that is already open changes no id, so it is marked as read
      // here.
      if (id === activeId) conversations.markRead(id);
      props.onConversationSelect(id);
    },
    togglePin: conversations.togglePin,
    archive,
    askDelete: setDeleting,
    endRename(conversation, text) {
      setRenaming(null);
      // Null, from Escape, skips the clean-up, and an empty outcome of it sends nothing either.
      // The field is closed by then in each case.
      const title = text === null ? null : normaliseRenameTitle(text, conversation.title);
      if (title) void conversations.rename(conversation, title);
    },
  };
  const actions = useLatest(now);
  // Looked up in all loaded conversations, not just the shown ones, so the menu outlasts a row
  // that drops out of `shown`. It goes once the conversation itself is gone.
  const inMenu = all.find(({ id }) => id === menu?.id);
  // With 30 rows of which 10 are shown, the button says "Show 20 more"; at 0 there is no button.
  const held = rows.length - shown.length;
  // Looks at both the typed text and the query in force: the field stays while either holds
  // something, even where `searchable` is false.
  const isSearching = search.text !== "" || search.query !== "";
  return (
    <>
      {(props.searchable || isSearching) && (
        <SearchField
          className="side-search"
          label="Search conversations"
          placeholder="Search conversations…"
          value={search.text}
          onChange={search.change}
        />
      )}
      {writes.error && <SidebarFailure>{writes.error}</SidebarFailure>}
      {before}
      {shown.map((conversation) => (
        <ConversationRow
          key={conversation.id}
          conversation={conversation}
          active={conversation.id === activeId}
          isRenaming={conversation.id === renaming}
          isMenuOpen={conversation.id === menu?.id}
          busy={writes.running(conversation.id)}
          controls={controls}
          actions={actions}
        />
      ))}
      <ListNote
        loaded={loaded}
        text={search.query ? "No results" : all.length > 0 ? "No unread conversations" : props.empty}
        isEmpty={shown.length === 0 && !before}
      />
      {held > 0 && (
        <button type="button" className="more-row" onClick={() => setShowsAll(true)}>
          Show {held} more
        </button>
      )}
      {menu && inMenu && (
        <ConversationMenu
          key={inMenu.id}
          {...menu.anchor}
          returnFocusTo={menu.opener}
          pinned={inMenu.status === "pinned"}
          unread={inMenu.unread}
          onRename={() => setRenaming(inMenu.id)}
          onTogglePin={() => conversations.togglePin(inMenu)}
          onToggleRead={
            conversations.canMark
              ? () => (inMenu.unread ? conversations.markRead(inMenu.id) : void conversations.markUnread(inMenu.id))
              : undefined
          }
          onCopyId={() => void navigator.clipboard?.writeText(inMenu.id).catch(() => undefined)}
          onArchive={() => archive(inMenu)}
          onDelete={() => setDeleting(inMenu)}
          onClose={controls.close}
        />
      )}
      {deleting && (
        <DeleteConfirm
          message="Delete this conversation?"
          onCancel={() => setDeleting(null)}
          onConfirm={() => {
            // Closes the question first; `deleting` is the value of this render and still names
            // the conversation in the next line.
            setDeleting(null);
            remove(deleting);
          }}
        />
      )}
    </>
  );
}

interface ListNoteProps {
  /**
   * An undefined `value` means that nothing was loaded yet, which differs from an empty list.
   */
  loaded: { value: unknown; error: string | null; loading: boolean; reload: () => unknown };
  isEmpty: boolean;
  text: string;
}

/** What stands in a list that has no rows, and why it could not be loaded. */
function ListNote({ loaded, isEmpty, text }: ListNoteProps) {
  // Goes before the other cases, so a failed reload is told even while older rows are listed
  // above.
  if (loaded.error) return <SidebarFailure onRetry={() => void loaded.reload()}>{loaded.error}</SidebarFailure>;
  // For the first load only; during a reload the rows that are there stand without placeholders.
  if (loaded.loading && loaded.value === undefined) return <Bones count={3} label="Loading…" />;
  // Waits for a loaded value, so that the list does not call itself empty too early. A false
  // result is drawn as nothing.
  return isEmpty && loaded.value !== undefined && <p className="side-note">{text}</p>;
}

/** Gives the focus to the row beside one that goes, or to the head of the list, once the row is gone. */
function useFocusAfterRemoval(rows: unknown) {
  // The box keeps two cases apart: null means that no focus is due, `{ id: null }` that a row goes
  // and has no neighbour.
  const next = useRef<{ id: string | null } | null>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the rows have changed on the page
  useEffect(() => {
    if (!next.current) return;
    const { id } = next.current;
    // Emptied at once, so that later changes of the rows leave the focus where it is.
    next.current = null;
    const rowsNow = [...document.querySelectorAll<HTMLElement>("[data-convo-id]")];
    // Compares the value instead of building a selector from the id, which would need escaping.
    const row = rowsNow.find(({ dataset }) => dataset["convoId"] === id);
    (row ?? document.querySelector<HTMLElement>('[data-sec-key="conversations"]'))?.focus();
  }, [rows]);
  return (id: string | null) => {
    // Only notes the id. The focus moves in the effect, after `rows` has changed.
    next.current = { id };
  };
}

/*
 * Lets a user find, open and change a channel's conversations, as a list or a grid with a detail
 * pane. The source is handed to useConversations, which supplies the conversations and carries out
 * changes, while the status and the search text only sift what it gives. An error shows above the
 * list, or in the pane while a conversation is open. The tag bar is drawn in one place at a time:
 * below the list or, when the pane has replaced the list, within the pane.
 */
import {
  Banner,
  EmptyState,
  IconButton,
  ListStates,
  ListWithDetail,
  mergeClassNames,
  SearchField,
  Segmented,
  Select,
  useKeptFocus,
  usePaneLayout,
} from "@core";
import { LayoutGrid, List, MessagesSquare, SearchX } from "lucide-react";
import { useEffect, useRef, useState } from "react";
import type { ChannelConversation, ConversationSource } from "./conversation";
import { ConversationPane } from "./conversation-pane";
import { ConversationCard, ConversationRow } from "./conversation-row";
import { CONVERSATION_STATUSES, displayedConversations } from "./conversation-rules";
import { TagBar } from "./tag-bar";
import { useConversations } from "./use-conversations";
import "./conversations.css";

const SOURCES: { value: ConversationSource; label: string }[] = [
  { value: "all", label: "All sources" },
  { value: "slack", label: "Slack" },
  { value: "web", label: "Web" },
];
const VIEWS = [
  { key: "list", label: "List", icon: List },
  { key: "grid", label: "Grid", icon: LayoutGrid },
];

export interface ChannelConversationsInboxProps {
  channelSlug: string;
  /** Rises with each change of the topics. */
  changes?: number;
}

/** The threads of a channel as topics: to find, sort, name and close. */
export function ChannelConversationsInbox({ channelSlug: slug, changes = 0 }: ChannelConversationsInboxProps) {
  const [source, setSource] = useState<ConversationSource>("all");
  const [status, setStatus] = useState("all");
  const [search, setSearch] = useState("");
  const [view, setView] = useState("list");
  const conversations = useConversations(slug, source, changes);
  const { loaded, all, open, isChanging, error, clearError } = conversations;
  // Outlives the open conversation, so that its entry can still be marked after the pane is
  // closed.
  const [lastId, setLastId] = useState("");
  const [taggingId, setTaggingId] = useState<string | null>(null);
  /** What opened the tag bar takes the focus back from there. */
  const tagger = useRef<Element | null>(null);
  const page = useKeptFocus<HTMLDivElement>(() => {
    // Read and cleared in one go, so an opener serves for one return of the focus. One that has
    // left the page meanwhile, say because the list was replaced by the pane, can't take it and
    // gives null.
    const opener = tagger.current;
    tagger.current = null;
    return opener instanceof HTMLElement && opener.isConnected ? opener : null;
  });
  const pane = useRef<HTMLElement>(null);
  const layout = usePaneLayout(page);

  const shown = displayedConversations(all, status, search);
  // Only the id is kept and the conversation is looked up in each render, so addTag adds to its
  // present tags and not to those it had when the bar was opened. If it can't be found, there is
  // no bar.
  const tagging = taggingId === null ? undefined : conversations.find(taggingId);

  const openId = open?.id;
  // Hangs on the id alone. A change to the open conversation may bring a new object with the same
  // id, and must not pull the focus away from where the user is typing. preventScroll keeps the
  // page from jumping to the pane.
  useEffect(() => {
    if (openId) pane.current?.focus({ preventScroll: true });
  }, [openId]);

  const startTagging = (id: string) => {
    // Taken before the bar is drawn, while the control that was used can still have the focus.
    tagger.current = document.activeElement;
    setTaggingId(id);
  };
  const addTag = (conversation: ChannelConversation, name: string) => {
    // Trimmed and put in lower case before the comparison, so " Urgent " counts as a duplicate of
    // "urgent". An empty or duplicate tag sends nothing and leaves the bar open.
    const tag = name.trim().toLowerCase();
    if (!tag || conversation.tags.includes(tag)) return;
    // The whole list of tags is sent, not just the new one. The callback closes the bar only if it
    // still belongs to this conversation: if the user has opened it for another one meanwhile, now
    // holds that id and stays.
    void conversations.change(conversation, { tags: [...conversation.tags, tag] }, () =>
      setTaggingId((now) => (now === conversation.id ? null : now)),
    );
  };
  // The counts are taken from all and not from shown, so neither the search nor the chosen status
  // alters them. A count of 0 is passed as undefined.
  const statuses = [
    { value: "all", label: "All" },
    ...CONVERSATION_STATUSES.map(({ key, label }) => ({
      value: key,
      label,
      count: all.filter((one) => one.status === key).length || undefined,
    })),
  ];
  // What cards and rows have in common. wasOpen holds only while nothing is open: after a
  // conversation is opened and closed again its entry has it, and opening another takes it away.
  const entryOf = (conversation: ChannelConversation) => ({
    conversation,
    isOpen: conversation.id === open?.id,
    wasOpen: !open && conversation.id === lastId,
    onOpen: () => {
      conversations.show(conversation);
      setLastId(conversation.id);
    },
  });
  // In this layout the list is not drawn while a conversation is open, so whatever stands beside
  // the list has to find its place in the pane.
  const isAlone = layout === "replace";
  // The key is the conversation's id, so a bar opened for another one starts afresh and does not
  // take over a half-typed tag.
  const tagBar = tagging && (
    <TagBar
      key={tagging.id}
      title={tagging.title}
      disabled={isChanging(tagging.id)}
      onTag={(tag) => addTag(tagging, tag)}
      onClose={() => setTaggingId(null)}
    />
  );
  return (
    <ListWithDetail
      ref={page}
      layout={layout}
      className={mergeClassNames("topics", open && "open")}
      listLabel="Conversations"
      list={
        !(isAlone && open) && (
          <>
            <div className="topics-find">
              <Segmented quiet label="Status" options={statuses} value={status} onChange={setStatus} />
              <span className="acts">
                <Select fit aria-label="Source" options={SOURCES} value={source} onChange={setSource} />
                {VIEWS.map(({ key, ...button }) => (
                  <IconButton key={key} {...button} aria-pressed={view === key} onClick={() => setView(key)} />
                ))}
              </span>
              <SearchField
                label="Search conversations"
                placeholder="Search conversations..."
                value={search}
                onChange={setSearch}
              />
            </div>
            {error && !open && (
              <Banner tone="danger" onDismiss={clearError}>
                {error}
              </Banner>
            )}
            <ListStates
              loaded={loaded}
              isEmpty={shown.length === 0}
              empty={<NoConversations isSearch={search !== ""} status={status} />}
            >
              <ul className={mergeClassNames("list-rows scroll", view === "grid" && "topic-grid")}>
                {shown.map((conversation) =>
                  view === "grid" ? (
                    <ConversationCard key={conversation.id} {...entryOf(conversation)} />
                  ) : (
                    <ConversationRow
                      key={conversation.id}
                      {...entryOf(conversation)}
                      disabled={isChanging(conversation.id)}
                      onChange={(wanted) => void conversations.change(conversation, wanted)}
                      onTag={() => startTagging(conversation.id)}
                    />
                  ),
                )}
              </ul>
            </ListStates>
            {tagBar}
          </>
        )
      }
    >
      {open ? (
        <ConversationPane
          key={open.id}
          ref={pane}
          conversation={open}
          replies={conversations.replies}
          disabled={isChanging(open.id)}
          titling={conversations.isTitling}
          error={error}
          isAlone={isAlone}
          tagBar={isAlone && tagBar}
          onChange={(wanted) => void conversations.change(open, wanted)}
          onTag={() => startTagging(open.id)}
          onTitle={() => conversations.title(open)}
          onDismissError={clearError}
          onClose={() => conversations.show(null)}
        />
      ) : (
        !isAlone &&
        all.length > 0 && (
          <section className="detail-pane">
            <EmptyState icon={MessagesSquare} title="Select a conversation">
              {`${shown.length} conversations`}
            </EmptyState>
          </section>
        )
      )}
    </ListWithDetail>
  );
}

/**
 * A search text wins over a status: with both set and nothing found, it says "No matches". These
 * two texts follow from the user's own filtering and have the status role, so screen readers
 * announce them; the last one has not.
 */
function NoConversations({ isSearch, status }: { isSearch: boolean; status: string }) {
  if (isSearch) return <EmptyState icon={SearchX} title="No matches" role="status" />;
  if (status !== "all") return <EmptyState icon={MessagesSquare} title={`No ${status} conversations`} role="status" />;
  return (
    <EmptyState icon={MessagesSquare} title="No conversations yet">
      Conversations from Slack DMs and threads will appear here
    </EmptyState>
  );
}

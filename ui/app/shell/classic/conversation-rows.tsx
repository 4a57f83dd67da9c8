/*
 * Lists an agent's conversations in the sidebar, with a search box, a button for a new one, and
 * pin, archive and delete on each row. The typed text becomes a query, which useConversations
 * takes together with the agent and project to supply the rows and the writes. Opening, starting
 * and deleting are reported to the parent, which owns the selection. Loading errors show within
 * LoadedRows, and write errors stand above it.
 */
import { askConfirm, FieldNote, Icon, IconButton, Row } from "@core";
import { Archive, MessageSquare, Pin, PinOff, Search, Trash2, X } from "lucide-react";
import { type Conversation, conversationName } from "../../sidebar/conversations/conversation";
import { useConversationSearch } from "../../sidebar/conversations/use-conversation-search";
import { useConversations } from "../../sidebar/conversations/use-conversations";
import { LoadedRows } from "./loaded-rows";
import { SectionHead } from "./section-head";

export interface ConversationRowsProps {
  agentId: string | null;
  projectId: string | null;
  /** The project's name, in a project. */
  title?: string;
  activeConversationId: string | null;
  onNewConversation: () => void;
  onConversationSelect: (conversationId: string) => void;
  /** The conversation is gone for good. */
  onConversationDeleted: (conversationId: string) => void;
}

export function ConversationRows(props: ConversationRowsProps) {
  const { agentId, projectId, activeConversationId: activeId, onNewConversation, onConversationSelect } = props;
  // The input shows text, while the list is asked for query. The note for an empty list follows
  // query too, so it speaks of the search that was made and not of what is being typed.
  const { text, query, change } = useConversationSearch();
  // The rows give archive a callback that does nothing, so unlike a deletion, archiving makes no
  // change of selection from here.
  const { loaded, writes, togglePin, archive, remove } = useConversations({ agentId, projectId, query, activeId });

  const askAndRemove = async (conversation: Conversation) => {
    if (!(await askConfirm("Delete this conversation?"))) return;
    // The follow-up is handed to remove and not run after it, so remove decides when the
    // conversation counts as gone.
    remove(conversation, () => {
      props.onConversationDeleted(conversation.id);
      // Without this the main area would stay on a conversation that no longer exists. With "a"
      // open, deleting "b" is only reported, while deleting "a" also starts a new conversation.
      if (conversation.id === activeId) onNewConversation();
    });
  };

  return (
    <div className="side-group">
      <SectionHead
        label={props.title ?? "Conversations"}
        add={{ label: "New conversation", onClick: onNewConversation }}
      />
      <div className="find">
        <Icon icon={Search} size="sm" />
        <input
          type="search"
          aria-label="Search conversations"
          value={text}
          placeholder="Search conversations..."
          onChange={(event) => change(event.target.value)}
        />
        {text && <IconButton icon={X} size="sm" label="Clear search" onClick={() => change("")} />}
      </div>
      {writes.error && <FieldNote error>{writes.error}</FieldNote>}
      <LoadedRows
        loaded={loaded}
        isEmpty={loaded.value?.length === 0}
        empty={query ? "No results found" : "No conversations yet"}
      >
        {loaded.value?.map((conversation) => {
          // Chooses both the icon, which shows the present state, and the button, which offers the
          // opposite one.
          const isPinned = conversation.status === "pinned";
          return (
            <Row
              key={conversation.id}
              icon={isPinned ? Pin : MessageSquare}
              label={conversationName(conversation)}
              aria-label={conversationName(conversation)}
              active={conversation.id === activeId}
              onClick={() => onConversationSelect(conversation.id)}
              actions={
                <>
                  <IconButton
                    icon={isPinned ? PinOff : Pin}
                    size="sm"
                    label={isPinned ? "Unpin" : "Pin"}
                    onClick={() => togglePin(conversation)}
                  />
                  <IconButton
                    icon={Archive}
                    size="sm"
                    label="Archive"
                    onClick={() => archive(conversation, () => undefined)}
                  />
                  <IconButton icon={Trash2} size="sm" label="Delete" onClick={() => void askAndRemove(conversation)} />
                </>
              }
            />
          );
        })}
      </LoadedRows>
    </div>
  );
}

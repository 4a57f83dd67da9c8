import { Bones, takeAnswer, useLatest } from "@core";
import { useEffect, useState } from "react";
import { AgentChatHeader } from "../agent-header";
import { AssistantMessage } from "../chat-messages";
import { ChatThread } from "../chat-thread";
import { AgentChatView } from "./agent-chat-view";
import { type AgentConversationProps, headerSkin } from "./agent-conversation-props";
import { fetchConversationRows, threadMessages } from "./conversation-history";
import { runningThread } from "./live-threads";

/** What is on screen: a thread, and what it was begun with. */
interface OpenThread {
  /** The conversation that was asked for. */
  place: string | null;
  thread: ChatThread;
}

/**
 * The thread of a conversation; null while its history loads. One whose history cannot be had begins empty. A new chat that
 * adopts a conversation stays on screen as it is, and its history comes into it.
 */
function useOpenThread(place: string | null, isAdopted: boolean): ChatThread | undefined {
  const [open, setOpen] = useState<OpenThread | null>(() => (place ? null : { place, thread: new ChatThread([]) }));
  const adopting = isAdopted && open?.place === null ? open : null;
  const adoptingNow = useLatest(adopting);
  useEffect(() => {
    if (!place) {
      setOpen((before) => (before?.place === null ? before : { place, thread: new ChatThread([]) }));
      return;
    }
    const adopted = adoptingNow.current?.thread;
    const isUsed = adopted !== undefined && adopted.state.getState().messages.length > 0;
    const running = isUsed ? undefined : runningThread(place);
    if (running) {
      if (adopted) {
        running.draft.setState(adopted.draft.getState());
        adopted.successor = running;
      }
      return setOpen({ place, thread: running });
    }
    // The replies appear whole, once their code is there too; should that fail, each of them says so.
    const code = AssistantMessage.fetch().catch(() => undefined);
    return takeAnswer(Promise.all([fetchConversationRows(place), code]), ([rows]) => {
      const thread = adoptingNow.current?.thread ?? new ChatThread([]);
      thread.load(threadMessages(rows ?? []));
      thread.lacksPast = rows === null;
      setOpen({ place, thread });
    });
  }, [place]);
  return (open?.place === place ? open : adopting)?.thread;
}

/** A conversation with an agent, from its stored messages on. */
export function AgentConversation(props: AgentConversationProps) {
  const { config, conversationId, hideHeader, onToggleRightPanel, rightPanelOpen } = props;
  const thread = useOpenThread(conversationId, props.isAdopted === true);

  if (thread) return <AgentChatView key={thread.id} {...props} thread={thread} />;
  return (
    <main className="screen grow">
      {!hideHeader && (
        <AgentChatHeader
          agent={config}
          skin={headerSkin(props.skin)}
          onAgentUpdated={props.onAgentUpdated}
          conversationId={conversationId}
          onToggleRightPanel={onToggleRightPanel}
          rightPanelOpen={rightPanelOpen}
        />
      )}
      <Bones shape="messages" count={4} label="Loading conversation…" />
    </main>
  );
}

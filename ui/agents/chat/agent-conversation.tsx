import { Bones, takeAnswer, useLatest } from "@core";
import { useCallback, useEffect, useState } from "react";
import { AgentChatHeader } from "../agent-header";
import { AssistantMessage } from "../chat-messages";
import { ChatThread, NO_DRAFT } from "../chat-thread";
import { AgentChatView, type ChatChoices } from "./agent-chat-view";
import { type AgentConversationProps, headerSkin } from "./agent-conversation-props";
import { fetchConversationRows, threadMessages } from "./conversation-history";
import { runningThread } from "./live-threads";
import { unheardQuestions } from "./use-kept-draft";

/** What is on screen: a thread, and what it was begun with. */
interface OpenThread {
  /** The conversation that was asked for. */
  place: string | null;
  thread: ChatThread;
  /** Set once a reply from the owner's machine has made the thread anew. */
  conversationId?: string;
  choices?: ChatChoices;
}

/**
 * The thread of a conversation; null while its history loads. One whose history cannot be had begins empty. A new chat that
 * adopts a conversation stays on screen as it is, and its history comes into it.
 */
function useOpenThread(place: string | null, isAdopted: boolean) {
  const [open, setOpen] = useState<OpenThread | null>(() => (place ? null : { place, thread: new ChatThread([]) }));
  const adopting = isAdopted && open?.place === null ? open : null;
  const adoptingNow = useLatest(adopting);
  useEffect(() => {
    if (!place) {
      setOpen((before) => (before?.place === null ? before : { place, thread: new ChatThread([]) }));
      return;
    }
    const running = runningThread(place);
    if (running) return setOpen({ place, thread: running });
    // The replies appear whole, once their code is there too; should that fail, each of them says so.
    const code = AssistantMessage.fetch().catch(() => undefined);
    return takeAnswer(Promise.all([fetchConversationRows(place), code]), ([rows]) => {
      const thread = adoptingNow.current?.thread ?? new ChatThread([]);
      thread.load(threadMessages(rows ?? []));
      setOpen({ place, thread });
    });
  }, [place]);
  return [open?.place === place ? open : adopting, setOpen] as const;
}

/** A conversation with an agent, from its stored messages on. */
export function AgentConversation(props: AgentConversationProps) {
  const { config, conversationId, hideHeader, onToggleRightPanel, rightPanelOpen } = props;
  const [open, setOpen] = useOpenThread(conversationId, props.isAdopted === true);

  const onHostReplyArrived = useCallback(
    (id: string, rows: readonly unknown[], choices: ChatChoices) =>
      setOpen((before) => {
        const stored = threadMessages(rows);
        // What never got there stays below, and so does what the user has begun to write.
        const unheard = unheardQuestions(before?.thread.state.getState().messages ?? []);
        const left = unheard.filter(([question]) => !stored.some(({ id }) => id === question.id));
        const thread = new ChatThread([...stored, ...left.flat()]);
        if (before) {
          thread.draft.setState(before.thread.draft.getState());
          before.thread.draft.setState(NO_DRAFT);
          before.thread.successor = thread;
        }
        return { place: before?.place ?? null, thread, conversationId: id, choices };
      }),
    [setOpen],
  );

  if (open) {
    return (
      <AgentChatView
        key={open.thread.id}
        {...props}
        conversationId={conversationId ?? open.conversationId ?? null}
        thread={open.thread}
        choices={open.choices}
        onHostReplyArrived={onHostReplyArrived}
      />
    );
  }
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

import { Bones } from "@core";
import { useEffect, useState } from "react";
import { AgentChatHeader } from "../chat-header";
import type { ThreadMessage } from "../chat-thread";
import { AgentChatView } from "./agent-chat-view";
import type { AgentConversationProps } from "./agent-conversation-props";
import { fetchConversationRows, threadMessages } from "./conversation-history";

interface History {
  conversationId: string | null;
  messages: readonly ThreadMessage[];
}

/** What was said before; null while it loads. A conversation whose history cannot be had begins empty. */
function useHistory(conversationId: string | null): History | null {
  const [history, setHistory] = useState<History | null>(null);
  useEffect(() => {
    if (!conversationId) return;
    let isOpen = true;
    void fetchConversationRows(conversationId).then((rows) => {
      if (isOpen) setHistory({ conversationId, messages: threadMessages(rows ?? []) });
    });
    return () => {
      isOpen = false;
    };
  }, [conversationId]);
  if (!conversationId) return { conversationId, messages: [] };
  return history?.conversationId === conversationId ? history : null;
}

/** A conversation with an agent, from its stored messages on. */
export function AgentConversation(props: AgentConversationProps) {
  const { config, conversationId, hideHeader, onToggleRightPanel, rightPanelOpen } = props;
  const history = useHistory(conversationId);
  if (history) {
    return <AgentChatView key={conversationId ?? "__new__"} {...props} initialMessages={history.messages} />;
  }
  return (
    <main className="screen grow">
      {!hideHeader && (
        <AgentChatHeader agent={config} onToggleRightPanel={onToggleRightPanel} rightPanelOpen={rightPanelOpen} />
      )}
      <Bones shape="messages" count={4} label="Loading conversation…" />
    </main>
  );
}

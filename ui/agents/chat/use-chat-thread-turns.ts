import { API_BASE, userHeaders } from "@core";
import { useRef, useState } from "react";
import { notifyAgentReplyFinished } from "../agent-replies";
import { ChatThread, type ThreadMessage, type Turn } from "../chat-thread";
import { getViewContextIds, useViewContextFetch } from "../view-context";
import type { AgentConversationProps } from "./agent-conversation-props";
import { chatRequestBody } from "./chat-request";
import { newConversationId } from "./new-conversation-id";

/** What a command may change in the same moment in which it sends a message. */
export interface TurnModes {
  planMode: boolean;
  goal: string | null;
}

/** The thread of a conversation, joined to the engine. */
export function useChatThreadTurns(
  props: AgentConversationProps,
  initialMessages: readonly ThreadMessage[],
  model: string,
) {
  const { config, projectId, conversationId, allAgents, agenticMode = "chat", onConversationStarted } = props;
  const [thread] = useState(() => new ChatThread(initialMessages));
  const { outcome, noteSent, fetchImpl } = useViewContextFetch();
  const modes = useRef<TurnModes>({ planMode: false, goal: null });
  const minted = useRef<string | null>(null);
  const [startedId, setStartedId] = useState<string | null>(null);

  const conversationOfTurn = (): string | null => {
    if (conversationId) return conversationId;
    if (!minted.current && onConversationStarted) {
      minted.current = newConversationId();
      setStartedId(minted.current);
      onConversationStarted(minted.current);
    }
    return minted.current;
  };

  const send = (turn: Turn): Promise<Response> => {
    const viewContext = getViewContextIds();
    const body = chatRequestBody(turn, {
      model,
      projectId,
      conversationId: conversationOfTurn(),
      mode: agenticMode,
      ...modes.current,
      viewContext,
      agents: allAgents,
      threadId: thread.id,
    });
    noteSent(viewContext);
    return fetchImpl(`${API_BASE}/api/chat/${encodeURIComponent(config.slug)}`, {
      method: "POST",
      headers: { ...userHeaders(), "Content-Type": "application/json" },
      body: JSON.stringify(body),
      signal: turn.signal,
    });
  };

  thread.connect({
    send,
    onRunEnd: () => {
      const id = conversationId ?? minted.current;
      if (id) notifyAgentReplyFinished(id);
    },
  });

  return { thread, outcome, modes, conversationId: conversationId ?? startedId };
}

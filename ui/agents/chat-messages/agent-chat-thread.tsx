import type { AgentConfig } from "@core";
import { Button } from "@core";
import { ArrowDown } from "lucide-react";
import { useMemo, useState } from "react";
import { ArtifactPanel, isCrewlineConfigured, TaskLayer, useFollowEnd } from "../../channels";
import type { Artifact } from "../artifacts";
import { AgentChatComposer, type AgentChatComposerProps } from "../chat-composer";
import { messageText, useThreadState } from "../chat-thread";
import { AssistantMessage } from "./assistant-message";
import {
  ChatAgentContext,
  ChatConversationIdContext,
  ChatOpenArtifactContext,
  ChatOpenTaskContext,
} from "./chat-contexts";
import { FollowUps } from "./follow-ups";
import { HostProgressLine } from "./host-progress-line";
import { LiveTurnLine } from "./live-turn-line";
import { groupMessagesByTaskKey } from "./task-groups";
import { TaskRail } from "./task-rail";
import { usePendingChatScroll } from "./use-pending-chat-scroll";
import { UserMessage } from "./user-message";
import { WelcomeHero } from "./welcome-hero";
import "./chat-messages.css";

export interface AgentChatThreadProps extends AgentChatComposerProps {
  conversationId: string | null;
}

/** The messages of a conversation with an agent, and the box to write the next one. */
export function AgentChatThread({ conversationId, ...composer }: AgentChatThreadProps) {
  const { currentAgent, isOssen = false } = composer;
  const { id, slug, name } = currentAgent;
  const agent = useMemo(() => ({ id, slug, name }), [id, slug, name]);
  const [task, setTask] = useState<string | null>(null);
  const [artifact, setArtifact] = useState<Artifact>();
  return (
    <ChatAgentContext value={agent}>
      <ChatConversationIdContext value={conversationId}>
        <ChatOpenTaskContext value={isCrewlineConfigured() ? setTask : null}>
          <ChatOpenArtifactContext value={setArtifact}>
            <div className="panes">
              <section className="col" aria-label={`Conversation with ${name}`}>
                <Messages agent={currentAgent} conversationId={conversationId} isOssen={isOssen} />
                <AgentChatComposer {...composer} />
              </section>
              {artifact && <ArtifactPanel artifact={artifact} onClose={() => setArtifact(undefined)} />}
            </div>
            {task && <TaskLayer task={task} onClose={() => setTask(null)} />}
          </ChatOpenArtifactContext>
        </ChatOpenTaskContext>
      </ChatConversationIdContext>
    </ChatAgentContext>
  );
}

interface MessagesProps {
  agent: AgentConfig;
  conversationId: string | null;
  isOssen: boolean;
}

const nothing = () => undefined;

function Messages({ agent, conversationId, isOssen }: MessagesProps) {
  const messages = useThreadState((state) => state.messages);
  const running = useThreadState((state) => state.running);
  const follow = useFollowEnd(messages.length, Number(running), nothing);
  const groups = useMemo(
    () => groupMessagesByTaskKey(messages.map((message) => ({ ...message, text: messageText(message) }))),
    [messages],
  );
  usePendingChatScroll(conversationId, follow.release);
  return (
    <div className="message-list">
      <div ref={follow.scroller} className="scroll" onScroll={follow.onScroll} onScrollEnd={follow.onScrollEnd}>
        <div ref={follow.content} role="log" aria-label="Messages">
          {messages.length === 0 && <WelcomeHero agent={agent} />}
          {messages.map((message, index) => (
            <TaskRail key={message.key} group={groups.get(message.key)}>
              {message.role === "user" ? (
                <UserMessage message={message} />
              ) : (
                <AssistantMessage message={message} isLast={index === messages.length - 1} />
              )}
            </TaskRail>
          ))}
          <HostProgressLine />
          <LiveTurnLine />
          <FollowUps isOssen={isOssen} />
        </div>
      </div>
      <Button className="latest" icon={ArrowDown} disabled={!follow.away} onClick={follow.scrollToEnd}>
        Scroll down
      </Button>
    </div>
  );
}

/*
 * Lays out one conversation: the messages scroll in a column with the composer, and an opened
 * artifact gets a pane of its own. AgentChatThread hands the agent, the conversation id and the
 * openers for tasks and artifacts down through contexts, so that a message deep in the tree
 * reaches them without props. Messages reads the thread's state, groups the messages by task key
 * and draws each one by its role. What a reply and an artifact need is imported on demand.
 */
import { type AgentConfig, Button, type FocusHeir, latePart, useFollowEnd, useKeptFocus, usePaneLayout } from "@core";
import { ArrowDown } from "lucide-react";
import { startTransition, useEffect, useMemo, useRef, useState } from "react";
import { isCrewlineConfigured, showTask } from "../../crewline";
import type { Artifact } from "../artifacts";
import { AgentChatComposer, type AgentChatComposerProps } from "../chat-composer";
import { messageText, useThreadState } from "../chat-thread";
import type { ChatMode } from "../models";
import { AwaitedReply } from "./awaited-reply";
import {
  ChatAgentContext,
  ChatConversationIdContext,
  ChatOpenArtifactContext,
  ChatOpenTaskContext,
} from "./chat-contexts";
import { DedicatedHostProgress } from "./dedicated-host-progress";
import { FollowUps } from "./follow-ups";
import { LiveTurnLine } from "./live-turn-line";
import { groupMessagesByTaskKey } from "./task-groups";
import { TaskRail } from "./task-rail";
import { useWordsFromElsewhere } from "./use-host-reply";
import { usePendingChatScroll } from "./use-pending-chat-scroll";
import { UserMessage } from "./user-message";
import { WelcomeHero } from "./welcome-hero";
import "./chat-messages.css";

/** An empty chat does without all that a reply can hold. */
export const AssistantMessage = latePart(() => import("./assistant-message").then((module) => module.AssistantMessage));
/**
 * Rendered only while an artifact is open, so a chat without one does not need this module.
 */
const ArtifactPanel = latePart(() => import("../artifact-panel").then((module) => module.ArtifactPanel));

/** A chat stands beside an artifact in less room than a channel. */
const SPLIT_FROM = 720;
/**
 * How many of the latest messages the first render draws.
 */
const SHOWN_AT_ONCE = 20;

/** Whoever has changed a message, or asked for another answer, goes on with the next one. */
const messageBox: FocusHeir = (around) => around.at(-1)?.querySelector<HTMLElement>(".agent-composer textarea");

export interface AgentChatThreadProps extends AgentChatComposerProps {
  conversationId: string | null;
}

/** The messages of a conversation with an agent, and the box to write the next one. */
export function AgentChatThread({ conversationId, ...composer }: AgentChatThreadProps) {
  // These are read without being taken out of composer, so AgentChatComposer still gets them as
  // the caller passed them.
  const { currentAgent, isOssen = false } = composer;
  const { id, slug, name } = currentAgent;
  // The context value keeps its identity while these three fields stay equal, even if currentAgent
  // is a new object. Otherwise each such change would render all readers of the context again.
  const agent = useMemo(() => ({ id, slug, name }), [id, slug, name]);
  // Undefined means that no artifact is open. The setter itself is the opener in the context, and
  // its identity stays the same between renders.
  const [artifact, setArtifact] = useState<Artifact>();
  const panes = useRef<HTMLDivElement>(null);
  const layout = usePaneLayout(panes, SPLIT_FROM);
  const conversation = useKeptFocus<HTMLElement>(messageBox);
  return (
    <ChatAgentContext value={agent}>
      <ChatConversationIdContext value={conversationId}>
        <ChatOpenTaskContext value={isCrewlineConfigured() ? showTask : null}>
          <ChatOpenArtifactContext value={setArtifact}>
            <div ref={panes} className="panes">
              <section ref={conversation} className="col" aria-label={`Conversation with ${name}`}>
                <Messages
                  agent={currentAgent}
                  mode={composer.agenticMode}
                  conversationId={conversationId}
                  isOssen={isOssen}
                />
                <AgentChatComposer {...composer} />
              </section>
              {artifact && (
                <ArtifactPanel
                  artifact={artifact}
                  mode={layout}
                  backLabel="Back to chat"
                  onClose={() => setArtifact(undefined)}
                />
              )}
            </div>
          </ChatOpenArtifactContext>
        </ChatOpenTaskContext>
      </ChatConversationIdContext>
    </ChatAgentContext>
  );
}

interface MessagesProps {
  agent: AgentConfig;
  mode: ChatMode;
  conversationId: string | null;
  isOssen: boolean;
}

/**
 * One function outside the component, so the hook gets the same callback on each render.
 */
const nothing = () => undefined;

/**
 * The role decides between UserMessage and AssistantMessage. The last message is found by identity
 * in the full list, so isLast is right even while only the tail is drawn.
 */
function Messages({ agent, mode, conversationId, isOssen }: MessagesProps) {
  const messages = useThreadState((state) => state.messages);
  const running = useThreadState((state) => state.running);
  // The running flag goes in as 0 or 1 beside the number of messages. What comes back drives the
  // scroll area and the button below, which is disabled unless the list is away from its end.
  const follow = useFollowEnd(messages.length, Number(running), nothing);
  useWordsFromElsewhere();
  // Grouping covers all messages, not just the drawn ones, so a task group that begins before the
  // visible tail is already right in the first render. The result is looked up by message key.
  const groups = useMemo(
    () => groupMessagesByTaskKey(messages.map((message) => ({ ...message, text: messageText(message) }))),
    [messages],
  );
  // A long conversation shows its end at once; what was said before follows without holding up the page.
  const [isWhole, setWhole] = useState(false);
  // Runs once after the first commit. As a transition, React may interrupt the long render for
  // something more urgent, such as typing.
  useEffect(() => startTransition(() => setWhole(true)), []);
  // Of 50 messages, the first render draws those at index 30 to 49. A list of 20 or fewer is drawn
  // whole both times.
  const drawn = isWhole ? messages : messages.slice(-SHOWN_AT_ONCE);
  usePendingChatScroll(conversationId, follow.release);
  const last = messages.at(-1);
  // The same element goes to one of two places: into AwaitedReply, which decides when to show it,
  // if the last message is a stored one of the user's; otherwise straight into the log, as in an
  // empty chat.
  const followUps = <FollowUps isOssen={isOssen} />;
  return (
    <div className="message-list">
      <div ref={follow.scroller} className="scroll" onScroll={follow.onScroll} onScrollEnd={follow.onScrollEnd}>
        <div ref={follow.content} role="log" aria-label="Messages">
          {messages.length === 0 && <WelcomeHero agent={agent} mode={mode} />}
          {drawn.map((message) => (
            <TaskRail key={message.key} group={groups.get(message.key)}>
              {message.role === "user" ? (
                <UserMessage message={message} />
              ) : (
                <AssistantMessage message={message} isLast={message === messages.at(-1)} />
              )}
            </TaskRail>
          ))}
          <DedicatedHostProgress />
          <LiveTurnLine />
          {last?.role === "user" && last.stored === true ? (
            <AwaitedReply key={last.key} message={last}>
              {followUps}
            </AwaitedReply>
          ) : (
            followUps
          )}
        </div>
      </div>
      <Button className="latest" icon={ArrowDown} disabled={!follow.away} onClick={follow.scrollToEnd}>
        Scroll down
      </Button>
    </div>
  );
}

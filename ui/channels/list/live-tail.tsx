/*
 * Draws what is still going on in a channel under its last message: text that agents stream,
 * questions, permission requests, notices, agents at work and people typing. The live maps and
 * callbacks come in as props, while connection cards and stopped effects are looked up by the
 * channel's slug. From the turns and the pending permissions it first works out which members are
 * agents at work and which agents wait for somebody other than the viewer. The lines below use
 * these sets, so that a working agent is not also shown as typing and its line can say who has to
 * decide.
 */
import { thenWriteOn } from "@core";
import { type AgentTurnView, ApprovalCard, type AskUserAnswer, AskUserCard, ConnectionNeededCard } from "../../agents";
import { StopEffectsNotice } from "../reactions";
import {
  type ChannelSocketState,
  dismissConnectionCard,
  dismissStoppedEffects,
  type PendingClaudePermission,
  putInBox,
  useConnectionCards,
  useStoppedEffectCards,
} from "../realtime";
import { LiveTurns } from "./live-turns";
import type { MessageRowContext } from "./message-list-row";
import { ParkedApprovalCards } from "./parked-approval-cards";
import { StreamingAgents } from "./streaming-agent";
import { TypingLine } from "./typing-line";

/** How much of a tool's result shows beside the agent that called it. */
const TOOL_RESULT_LENGTH = 100;

export type LiveMaps = Pick<ChannelSocketState, "streamingAgents" | "typingUsers" | "activeToolCalls">;
/**
 * A decision on a permission goes back with the key of its map entry, not with a field of the
 * record.
 */
export type PromptMaps = Pick<ChannelSocketState, "pendingAskUsers" | "pendingPermissions">;

export interface LiveTailProps extends LiveMaps, PromptMaps {
  context: MessageRowContext;
  /** That of the message that stands above. */
  lastMessageId?: string;
  /**
   * Turns in threads may be among them. They get no line here, yet they keep their agent out of
   * the typing line.
   */
  workingTurns: readonly AgentTurnView[];
  onStopAgent?: (agentSlug: string, parentId: string | null) => void;
  onRespondToAskUser?: (requestId: string, answer: AskUserAnswer) => void;
  /**
   * Without it no permission request gets a card here, not even one to read.
   */
  onRespondToClaudePermission?: (key: string, behavior: "allow" | "deny") => void;
}

/** What goes on in a channel below its messages. Threads show their own part of it. */
export function LiveTail(props: LiveTailProps) {
  const { context, workingTurns, onStopAgent, onRespondToAskUser, onRespondToClaudePermission } = props;
  const { skin, channelSlug: slug, handlers } = context;
  const connections = useConnectionCards(slug);
  const stopped = useStoppedEffectCards(slug);
  const ownTurns = workingTurns.filter((turn) => !turn.parentId);
  // An agent at work has a line of its own, which says more than that it types.
  const atWork = new Set(
    context.members?.flatMap(({ member_id, slug: agent }) =>
      workingTurns.some((turn) => turn.agentSlug === agent) ? member_id : [],
    ),
  );
  /** The engine refuses everybody else. */
  const mayAnswer = ({ startedBy }: PendingClaudePermission) =>
    startedBy === undefined || startedBy === context.currentUserId || context.canModerate;
  // Only pending records count. For a viewer who cannot moderate, a request with another user's
  // startedBy lands here, while one without startedBy is open to anybody.
  const forOthers = [...props.pendingPermissions.values()].filter(
    (record) => record.status === "pending" && !mayAnswer(record),
  );
  // This goes by agent, not by request: one request for others is enough for LiveTurns to show
  // that agent's permission wait as somebody else's to decide. Records without an agentSlug drop
  // out.
  const askingOthers = new Set(forOthers.flatMap(({ agentSlug }) => agentSlug ?? []));
  // Requests that the viewer may not answer are still shown, as copies without an expiry and with
  // canAct off. The slug as key gives ParkedApprovalCards fresh state in another channel.
  return (
    <>
      <StreamingAgents
        parentId={null}
        streamingAgents={props.streamingAgents}
        activeToolCalls={props.activeToolCalls}
        turns={workingTurns}
        skin={skin}
        resultLength={TOOL_RESULT_LENGTH}
        onOpenArtifact={handlers.onOpenArtifact}
      />
      {Array.from(props.pendingAskUsers.values(), ({ agentSlug, ...ask }) => (
        <AskUserCard
          key={ask.requestId}
          agentSlug={agentSlug || "agent"}
          {...ask}
          onRespond={onRespondToAskUser}
          onOvertaken={(text) => putInBox(slug, "The question was answered.", text)}
        />
      ))}
      {connections.map(({ key, agentSlug, view }) => (
        <ConnectionNeededCard
          key={key}
          agentSlug={agentSlug}
          view={view}
          onDismiss={thenWriteOn(() => dismissConnectionCard(slug, key))}
        />
      ))}
      {onRespondToClaudePermission &&
        Array.from(props.pendingPermissions, ([key, record]) => (
          <ApprovalCard
            key={key}
            record={mayAnswer(record) ? record : { ...record, expiresAt: null }}
            canAct={mayAnswer(record)}
            compact
            onDecision={(action) => onRespondToClaudePermission(key, action === "approve" ? "allow" : "deny")}
          />
        ))}
      <ParkedApprovalCards
        key={slug}
        slug={slug}
        lastMessageId={props.lastMessageId}
        atWork={ownTurns.map(({ agentSlug }) => agentSlug)}
      />
      <LiveTurns slug={slug} turns={ownTurns} skin={skin} askingOthers={askingOthers} onStopAgent={onStopAgent} />
      {stopped
        .filter((card) => card.parentId === null)
        .map((card) => (
          <StopEffectsNotice
            key={`${card.traceId} ${card.agentSlug}`}
            state={card}
            onDismiss={thenWriteOn((key) => dismissStoppedEffects(slug, key))}
          />
        ))}
      <TypingLine
        users={Array.from(props.typingUsers).flatMap(([id, user]) => (user.parentId || atWork.has(id) ? [] : user))}
        does={skin === "new" ? " is typing…" : " is typing..."}
      />
    </>
  );
}

import { AgentRing, type AgentState, Button, EmptyState, StateLabel, useAgentRecords } from "@core";
import { Bot, MessageSquare, MessagesSquare } from "lucide-react";
import { listenModeText } from "../members/listen-mode";
import type { RosterAgent } from "../members/roster-agent";
import { rosterIn } from "../members/user-agents";
import type { ChannelMember } from "../record";

export interface ChannelAgentsTabProps {
  members: readonly ChannelMember[];
  isMember: boolean;
  workingAgentSlugs: ReadonlySet<string>;
  waitingAgentSlugs: ReadonlySet<string>;
  onAskAgent: (member: ChannelMember) => void;
  onOpenAgentChat?: (member: ChannelMember) => void;
}

/** The agents of a channel: what they are for, when they answer, and how to reach them. */
export function ChannelAgentsTab(props: ChannelAgentsTabProps) {
  const { members, isMember, workingAgentSlugs, waitingAgentSlugs, onAskAgent, onOpenAgentChat } = props;
  // Without the user's own list, only descriptions and the marks of apps are missing.
  const [known] = useAgentRecords(rosterIn);

  const agents = members.filter((member) => member.member_type === "agent");
  if (agents.length === 0) {
    return (
      <EmptyState icon={Bot} title="No agents in this channel">
        Channel admins can add agents from the Members tab.
      </EmptyState>
    );
  }
  return (
    <ul aria-label="Agents and apps in this channel">
      {agents.map((member) => (
        <li key={member.member_id} className="item details-agent">
          <AgentOfChannel
            member={member}
            agent={known.get(member.slug)}
            state={
              waitingAgentSlugs.has(member.slug) ? "waits" : workingAgentSlugs.has(member.slug) ? "working" : "idle"
            }
            onAsk={isMember ? () => onAskAgent(member) : undefined}
            onOpenChat={onOpenAgentChat && (() => onOpenAgentChat(member))}
          />
        </li>
      ))}
    </ul>
  );
}

interface AgentOfChannelProps {
  member: ChannelMember;
  agent: RosterAgent | undefined;
  state: AgentState;
  onAsk?: () => void;
  onOpenChat?: () => void;
}

function AgentOfChannel({ member, agent, state, onAsk, onOpenChat }: AgentOfChannelProps) {
  const { member_id: id, name, listen_mode } = member;
  const isApp = agent?.source === "app";
  return (
    <>
      <AgentRing id={id} name={name} state={state} />
      <div className="item-body">
        <div className="item-line">
          <span className="bot cut">{name}</span>
          {isApp && <span className="meta">App</span>}
          {state === "waits" && <StateLabel tone="attention">Waiting for your input</StateLabel>}
          {state === "working" && <StateLabel tone="working">Working</StateLabel>}
        </div>
        {agent?.description && <p>{agent.description}</p>}
        <p className="meta">
          {isApp && "Runs only when you mention it or message it directly. "}
          {listenModeText(listen_mode)}
        </p>
        <div className="acts details-agent-acts">
          {onAsk && (
            <Button small icon={MessageSquare} aria-label={`Ask ${name} in channel`} onClick={onAsk}>
              Ask in channel
            </Button>
          )}
          {onOpenChat && (
            <Button small icon={MessagesSquare} aria-label={`Open chat with ${name}`} onClick={onOpenChat}>
              Open chat
            </Button>
          )}
        </div>
      </div>
    </>
  );
}

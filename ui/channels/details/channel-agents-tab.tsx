/*
 * Lists the agent members of a channel, each with its state, its description and the actions open
 * to this user. Three sources meet here: the member list decides which rows exist, the user's own
 * agent records add description and app mark, and the external agent rows add badges, a connection
 * link and revoking. The tab component joins them by slug and decides what is allowed; the row
 * component only draws an action whose callback it was given.
 */
import {
  AgentRing,
  type AgentState,
  Button,
  EmptyState,
  mergeClassNames,
  StateLabel,
  safePath,
  useAgentRecords,
  useKeptFocus,
} from "@core";
import { Bot, MessageSquare, MessagesSquare } from "lucide-react";
import { listenModeText } from "../members/listen-mode";
import type { RosterAgent } from "../members/roster-agent";
import { rosterIn } from "../members/user-agents";
import type { ChannelMember } from "../record";
import { ExternalAgentBadges, LastRunLabel } from "../tools/external-agents/agent-badges";
import { type ExternalAgentRow, isRevoked } from "../tools/external-agents/external-agent";
import { ExternalAgentRevokeButton } from "../tools/external-agents/external-agent-revoke-button";
import { useExternalAgents } from "../tools/external-agents/use-external-agents";

export interface ChannelAgentsTabProps {
  channelSlug: string;
  /** The user may end agents that live outside. */
  mayEdit: boolean;
  members: readonly ChannelMember[];
  isMember: boolean;
  workingAgentSlugs: ReadonlySet<string>;
  /**
   * Wins over workingAgentSlugs: an agent in both sets is shown as waiting.
   */
  waitingAgentSlugs: ReadonlySet<string>;
  onAskAgent: (member: ChannelMember) => void;
  onOpenAgentChat?: (member: ChannelMember) => void;
}

/** The agents of a channel: what they are for, when they answer, and how to reach them. */
export function ChannelAgentsTab(props: ChannelAgentsTabProps) {
  const { channelSlug, mayEdit, members, isMember, workingAgentSlugs, waitingAgentSlugs, onAskAgent, onOpenAgentChat } =
    props;
  // Without the user's own list, only descriptions and the marks of apps are missing.
  const [known] = useAgentRecords(rosterIn);

  // Members of other types are dropped here, so the empty state also appears in a channel that has
  // only people.
  const agents = members.filter((member) => member.member_type === "agent");
  // Hooks must run in the same order on every render, so this one stands before the early return
  // and gets an empty slug when there are no agents.
  const external = useExternalAgents(agents.length ? channelSlug : "");
  const region = useKeptFocus<HTMLUListElement>();
  if (agents.length === 0) {
    return (
      <EmptyState icon={Bot} title="No agents in this channel">
        Channel admins can add agents from the Members tab.
      </EmptyState>
    );
  }
  // Keyed by member_id, while all lookups go by slug. What a row offers follows from who looks and
  // what the agent is: a member who may edit sees Ask, Revoke and Connection on an external agent,
  // but never Open chat.
  return (
    <ul ref={region} aria-label="Agents and apps in this channel">
      {agents.map((member) => {
        // Undefined for an agent without an external row, which turns off badges, connection link
        // and revoking in one go.
        const outside = external.bySlug.get(member.slug);
        // A revoked agent stays in the list with its own class, but can no longer be asked or
        // revoked again.
        const revoked = outside !== undefined && isRevoked(outside);
        return (
          <li key={member.member_id} className={mergeClassNames("item details-agent", revoked && "member-revoked")}>
            <AgentOfChannel
              member={member}
              agent={known.get(member.slug)}
              outside={outside}
              connection={outside && cockpitAddress(outside, channelSlug)}
              onRevoke={mayEdit && outside && !revoked ? () => external.revoke(outside.agentId) : undefined}
              state={
                waitingAgentSlugs.has(member.slug) ? "waits" : workingAgentSlugs.has(member.slug) ? "working" : "idle"
              }
              onAsk={isMember && !revoked ? () => onAskAgent(member) : undefined}
              // Nobody can chat with an agent that hears only what is said here.
              onOpenChat={onOpenAgentChat && !outside ? () => onOpenAgentChat(member) : undefined}
            />
          </li>
        );
      })}
    </ul>
  );
}

/**
 * What one row needs, already decided by the tab: a missing callback means that its button is not
 * drawn.
 */
interface AgentOfChannelProps {
  member: ChannelMember;
  agent: RosterAgent | undefined;
  state: AgentState;
  /** It lives outside. */
  outside?: ExternalAgentRow;
  /** Where its connection is looked after. */
  connection?: string;
  /**
   * Given only for an external agent that is not yet revoked, and only to those who may edit.
   */
  onRevoke?: () => Promise<string | undefined>;
  onAsk?: () => void;
  onOpenChat?: () => void;
}

/**
 * The agent goes into the path and the channel into the query: agent "a1" in channel "lab" gives
 * "#/console/agents/a1/cockpit?channel=lab".
 */
const cockpitAddress = ({ agentId }: ExternalAgentRow, slug: string): string =>
  safePath`#/console/agents/${agentId}/cockpit?channel=${slug}`;

function AgentOfChannel(props: AgentOfChannelProps) {
  const { member, agent, state, outside, connection, onRevoke, onAsk, onOpenChat } = props;
  const { member_id: id, name, listen_mode } = member;
  // False as well when the user's records don't hold this agent. An external agent gets its own
  // badges in place of the "App" mark, yet the sentence about mentions still appears if its record
  // says app.
  const isApp = agent?.source === "app";
  return (
    <>
      <AgentRing id={id} name={name} state={state} />
      <div className="item-body">
        <div className="item-line">
          <span className="bot cut">{name}</span>
          {isApp && !outside && <span className="meta">App</span>}
          {outside && <ExternalAgentBadges row={outside} />}
          {state === "waits" && <StateLabel tone="attention">Waiting for your input</StateLabel>}
          {state === "working" && <StateLabel tone="working">Working</StateLabel>}
        </div>
        {agent?.description && <p>{agent.description}</p>}
        <p className="meta">
          {outside && (
            <>
              <LastRunLabel row={outside} /> ·{" "}
            </>
          )}
          {isApp && "Runs only when you mention it or message it directly. "}
          {listenModeText(listen_mode)}
        </p>
        <div className="acts details-agent-acts">
          {connection && <a href={connection}>Connection</a>}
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
          {onRevoke && <ExternalAgentRevokeButton name={name} onRevoke={onRevoke} />}
        </div>
      </div>
    </>
  );
}

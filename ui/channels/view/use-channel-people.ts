import { useDeferredValue, useMemo } from "react";
import type { AgentTurnView } from "../../agents";
import type { ChannelRealtime } from "../realtime";
import type { ChannelMember } from "../record";
import { isRevoked } from "../tools/external-agents/external-agent";
import { useExternalAgents } from "../tools/external-agents/use-external-agents";

/** Who is in a channel, read in the ways that its screens need. */
export function useChannelPeople(
  slug: string,
  members: ChannelMember[],
  userId: string,
  { connected, onlineUsers, pendingAskUsers }: Pick<ChannelRealtime, "connected" | "onlineUsers" | "pendingAskUsers">,
  turns: readonly AgentTurnView[],
) {
  // Many come and go in a large room; what else is drawn goes first.
  const online = useDeferredValue(onlineUsers);
  const agentMembers = useMemo(() => members.filter((member) => member.member_type === "agent"), [members]);
  const { bySlug: outside } = useExternalAgents(agentMembers.length ? slug : "");
  return {
    agentMembers,
    /** A revoked agent stays a member, often beside its successor of the same name, and hears nothing. */
    mentionableMembers: useMemo(() => {
      const revoked = new Set([...outside.values()].filter(isRevoked).map((agent) => agent.slug));
      return members.filter(({ name, slug }) => name && slug && !revoked.has(slug));
    }, [members, outside]),
    canModerate: members.some((member) => member.member_id === userId && member.role === "admin"),
    onlineUserIds: useMemo(
      () => new Set([...online.keys(), ...(connected ? [userId] : [])]),
      [online, connected, userId],
    ),
    workingAgentSlugs: useMemo(() => new Set(turns.map((turn) => turn.agentSlug)), [turns]),
    waitingAgentSlugs: useMemo(
      () => new Set([...pendingAskUsers.values()].filter((ask) => !ask.resolved).map((ask) => ask.agentSlug)),
      [pendingAskUsers],
    ),
  };
}

import { useDeferredValue, useMemo } from "react";
import type { AgentTurnView } from "../../agents";
import type { ChannelRealtime } from "../realtime";
import type { ChannelMember } from "../record";

/** Who is in a channel, read in the ways that its screens need. */
export function useChannelPeople(
  members: ChannelMember[],
  userId: string,
  { connected, onlineUsers, pendingAskUsers }: Pick<ChannelRealtime, "connected" | "onlineUsers" | "pendingAskUsers">,
  turns: readonly AgentTurnView[],
) {
  // Many come and go in a large room; what else is drawn goes first.
  const online = useDeferredValue(onlineUsers);
  return {
    agentMembers: useMemo(() => members.filter((member) => member.member_type === "agent"), [members]),
    mentionableMembers: useMemo(() => members.filter((member) => member.name && member.slug), [members]),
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

export type ChannelPeople = ReturnType<typeof useChannelPeople>;

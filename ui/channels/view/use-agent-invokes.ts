import { useEffect, useRef } from "react";
import { noteAgentInvoke } from "../../agents";
import type { TypingUser } from "../realtime";
import type { ChannelMember } from "../record";

/** An agent that begins to type has begun a turn: it shows as working from then on. */
export function useAgentInvokes(
  slug: string,
  typingUsers: ReadonlyMap<string, TypingUser>,
  agentMembers: ChannelMember[],
): void {
  const announced = useRef<ReadonlySet<string>>(new Set());
  useEffect(() => {
    const typing = new Set<string>();
    for (const [userId, { parentId }] of typingUsers) {
      const agent = agentMembers.find((member) => member.member_id === userId);
      if (!agent?.slug) continue;
      const pair = `${userId} ${parentId ?? ""}`;
      typing.add(pair);
      if (!announced.current.has(pair)) noteAgentInvoke(slug, agent.slug, parentId);
    }
    announced.current = typing;
  }, [slug, typingUsers, agentMembers]);
}

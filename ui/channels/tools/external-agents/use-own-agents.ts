import { useMemo } from "react";
import type { ChannelMember } from "../../record";
import { useExternalAgents } from "./use-external-agents";

/** The agents of a channel that can be set to work by themselves: those from outside hear only who mentions them. */
export function useOwnAgents(slug: string, members: readonly ChannelMember[]): ChannelMember[] {
  const agents = useMemo(() => members.filter((member) => member.member_type === "agent"), [members]);
  const { bySlug: outside } = useExternalAgents(agents.length ? slug : "");
  return useMemo(() => agents.filter((agent) => !outside.has(agent.slug)), [agents, outside]);
}

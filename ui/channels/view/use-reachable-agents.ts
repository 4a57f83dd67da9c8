import { AGENT_RECORDS, type AgentRecord, fetchShared, textOf, useAgentRecords } from "@core";
import { useEffect, useMemo } from "react";
import type { ChannelMember } from "../record";

interface OwnAgent {
  id: string;
  slug: string;
  name: string | undefined;
  description: string | undefined;
  locked: boolean;
}

const ownAgents = (records: readonly AgentRecord[]): OwnAgent[] =>
  records.flatMap((record) => {
    const [id, slug] = [textOf(record["id"]), textOf(record["slug"])];
    if (!id || !slug) return [];
    const [name, description] = [textOf(record["name"]), textOf(record["description"])];
    return [{ id, slug, name, description, locked: Boolean(record["locked"]) }];
  });

/** An agent that answers where it is mentioned, though it is no member. */
const asGuest = ({ id, slug, name }: OwnAgent): ChannelMember => ({
  id,
  member_id: id,
  member_type: "agent",
  role: "guest",
  listen_mode: "mention",
  name: name ?? "",
  slug,
  email: "",
  joined_at: "",
});

/** The user's own agents: what they do, and which of them a channel may call in. */
export function useReachableAgents(reachabilityEnabled: boolean, members: ChannelMember[]) {
  const [agents] = useAgentRecords(ownAgents);
  // biome-ignore lint/correctness/useExhaustiveDependencies: who joins or leaves may have changed the agents
  useEffect(() => {
    fetchShared(AGENT_RECORDS, "all").catch(() => undefined);
  }, [reachabilityEnabled, members]);

  return useMemo(() => {
    const present = new Set(members.filter((member) => member.member_type === "agent").map((member) => member.slug));
    const canCome = ({ slug, name, locked }: OwnAgent) => name && !locked && !present.has(slug);
    return {
      reachableAgents: reachabilityEnabled ? agents.filter(canCome).map(asGuest) : [],
      agentDescriptions: new Map(
        agents.flatMap(({ slug, description, locked }) => (description && !locked ? [[slug, description]] : [])),
      ),
    };
  }, [agents, members, reachabilityEnabled]);
}

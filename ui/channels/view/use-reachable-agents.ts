import { requestJson } from "@core";
import { useEffect, useMemo, useState } from "react";
import type { ChannelMember } from "../record";

interface OwnAgent {
  id: string;
  slug?: string | null;
  name?: string | null;
  description?: string | null;
  locked?: boolean;
}

const NONE: OwnAgent[] = [];

const isAgentList = (answer: unknown): answer is { agents: OwnAgent[] } =>
  typeof answer === "object" && answer !== null && "agents" in answer && Array.isArray(answer.agents);

/** An agent that answers where it is mentioned, though it is no member. */
const asGuest = ({ id, slug, name }: OwnAgent): ChannelMember => ({
  id,
  member_id: id,
  member_type: "agent",
  role: "guest",
  listen_mode: "mention",
  name: name ?? "",
  slug: slug ?? "",
  email: "",
  joined_at: "",
});

/** The user's own agents: what they do, and which of them a channel may call in. */
export function useReachableAgents(reachabilityEnabled: boolean, members: ChannelMember[]) {
  const [agents, setAgents] = useState(NONE);
  // biome-ignore lint/correctness/useExhaustiveDependencies: who joins or leaves may have changed the agents
  useEffect(() => {
    const leave = new AbortController();
    requestJson("/api/user/agents", { signal: leave.signal }).then(
      (answer) => setAgents(isAgentList(answer) ? answer.agents : NONE),
      () => {
        if (!leave.signal.aborted) setAgents(NONE);
      },
    );
    return () => leave.abort();
  }, [reachabilityEnabled, members]);

  return useMemo(() => {
    const present = new Set(members.filter((member) => member.member_type === "agent").map((member) => member.slug));
    const canCome = ({ slug, name, locked }: OwnAgent) => slug && name && !locked && !present.has(slug);
    const described = agents.filter((agent) => agent.slug && agent.description);
    return {
      reachableAgents: reachabilityEnabled ? agents.filter(canCome).map(asGuest) : [],
      agentDescriptions: new Map(described.map(({ slug, description }) => [slug ?? "", description ?? ""])),
    };
  }, [agents, members, reachabilityEnabled]);
}

/*
 * Reads a member of the boards from an answer of the service and works out two things that it may
 * not say outright: whether tasks can be given to that member, and where it comes from. The parser
 * takes the service's own word where there is one and otherwise decides by kind, status and
 * dispatchable. It holds no state.
 */
import { Fields } from "./fields";

const ORIGINS: ReadonlyMap<string, string> = new Map([
  ["qor", "QOR Studio"],
  ["claude-code", "Claude Code"],
  ["openclaw", "OpenClaw"],
  ["anthropic-managed", "Anthropic Managed"],
  ["slack_handle", "Slack"],
]);

/** Where an agent comes from. */
export function agentOriginLabel(value: unknown): string {
  const agent = new Fields(value);
  const source = agent.text("externalSource");
  // A source that the map does not know is shown as it was sent.
  if (source) return ORIGINS.get(source) ?? source;
  const metadata = new Fields(agent.object("metadata"));
  const platform = metadata.text("platform");
  if (metadata.text("qorAgentId") || platform === "qor") return "QOR Studio";
  return platform === "claude-code" ? "Claude Code" : "Manual";
}

/** A member of the boards: an agent, a person or a team. */
export type CrewlineAgent = ReturnType<typeof parseCrewlineAgent>;

export function parseCrewlineAgent(value: unknown) {
  const agent = new Fields(value);
  const metadata = agent.object("metadata") ?? {};
  const more = new Fields(metadata);
  const status = agent.text("status");
  const agentType = agent.text("agentType");
  // Read as raw values, since an absent answer must stay distinct from false.
  const [dispatchable, told] = [agent.value("dispatchable"), agent.value("assignable")];
  // People and teams can be given tasks even while offline. An agent needs to be online, but only
  // an explicit false for dispatchable rules it out.
  const canWork = agentType === "human" || agentType === "team" || (dispatchable !== false && status !== "offline");
  const assignable = typeof told === "boolean" ? told : canWork;
  // Only a fallback, as a reason from the service comes first below. An agent that is "idle" but
  // not dispatchable gets "no_runtime".
  const reason = assignable ? null : status === "offline" ? "offline" : "no_runtime";
  // Looks at the agent itself first, then at its metadata.
  const known = (name: string) => agent.text(name) ?? more.text(name) ?? null;
  return {
    id: agent.text("id") ?? "",
    name: agent.text("name", "agentKey") ?? "Agent",
    status,
    agentKey: agent.text("agentKey"),
    capabilities: agent.list("capabilities")?.filter(Boolean) ?? [],
    currentTasks: agent.labels("currentTasks", "id") ?? [],
    maxConcurrentTasks: agent.number("maxConcurrentTasks", "capacity") ?? 5,
    /** "human", "team" or a kind of agent. */
    agentType,
    runtime: agent.text("runtime") ?? null,
    dispatchable: typeof dispatchable === "boolean" ? dispatchable : undefined,
    assignable,
    nonAssignableReason: agent.text("nonAssignableReason") ?? reason,
    lifecycleStatus: known("lifecycleStatus"),
    presenceStatus: known("presenceStatus"),
    presenceObservedAt: known("presenceObservedAt"),
    model: agent.text("model"),
    provider: agent.text("provider"),
    externalSource: agent.text("externalSource"),
    externalId: agent.text("externalId"),
    updatedAt: agent.text("updatedAt"),
    metadata,
    origin: agentOriginLabel(value),
  };
}

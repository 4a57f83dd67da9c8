import { listOf, numberOf, recordOf, textOf } from "../session";

/** An agent as the chat and the screens around it hold it. Records made here have only `id`, `slug` and `name`. */
export interface AgentConfig {
  id: string;
  slug: string;
  name: string;
  description?: string;
  welcomeMessage?: string;
  suggestedPrompts?: string[];
  /** A role such as "vantel-llm/coding", or a model's own id. */
  model?: string;
  provider?: string;
  thinkingEnabled?: boolean;
  toolCount?: number;
  mcpCount?: number;
  /** "app" for an agent that came with an app. */
  source?: string;
  /** The user must ask for access first. */
  locked?: boolean;
}

export const ORCHESTRATOR_SLUG = "ossen-orchestrator";

/** Stands in where the engine does not list the orchestrator. */
export const BUILT_IN_ORCHESTRATOR: AgentConfig = {
  id: ORCHESTRATOR_SLUG,
  slug: ORCHESTRATOR_SLUG,
  name: "Ossen",
  welcomeMessage: "How can I help you today?",
  suggestedPrompts: ["Code", "Write", "Strategize", "Learn", "Life stuff"],
};

/** What people call an agent whose slug alone is at hand. */
export const agentCallName = (slug: string): string => (slug === ORCHESTRATOR_SLUG ? BUILT_IN_ORCHESTRATOR.name : slug);

/** One agent's unreadable prompts must not cost the user all agents. */
function parsePrompts(value: unknown): string[] {
  try {
    const prompts: unknown = typeof value === "string" ? JSON.parse(value) : value;
    return Array.isArray(prompts) && prompts.every((prompt) => typeof prompt === "string") ? prompts : [];
  } catch {
    return [];
  }
}

function parseAgent(entry: unknown): AgentConfig[] {
  const agent = recordOf(entry);
  const id = textOf(agent["id"]);
  const slug = textOf(agent["slug"]);
  if (!id || !slug) return [];
  return [
    {
      id,
      slug,
      name: textOf(agent["name"]) ?? slug,
      description: textOf(agent["description"]),
      welcomeMessage: textOf(agent["welcome_message"]),
      suggestedPrompts: parsePrompts(agent["suggested_prompts"]),
      model: textOf(agent["model"]),
      provider: textOf(agent["provider"]),
      thinkingEnabled: Boolean(agent["thinking_enabled"]),
      toolCount: numberOf(agent["tool_count"]),
      mcpCount: numberOf(agent["mcp_count"]),
      source: textOf(agent["source"]),
      locked: Boolean(agent["locked"]),
    },
  ];
}

/** The agents of the engine's answer. */
export const parseAgents = (answer: unknown): AgentConfig[] => listOf(recordOf(answer)["agents"]).flatMap(parseAgent);

/** The engine's record, with what has been changed here. */
export const withAgentChanges = (record: Record<string, unknown>, agent: AgentConfig): Record<string, unknown> => ({
  ...record,
  name: agent.name,
  description: agent.description,
  welcome_message: agent.welcomeMessage,
  suggested_prompts: agent.suggestedPrompts,
  model: agent.model,
  provider: agent.provider,
  thinking_enabled: agent.thinkingEnabled,
});

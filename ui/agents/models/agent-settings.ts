import { type AgentConfig, adminOrUserHeaders, fetchWithTimeout, safePath } from "@core";
import { asFields, type Fields, isFilled, isText } from "../wire-values";

/** What the dialog lets the user change of an agent. */
export interface AgentEdits {
  name: string;
  description: string;
  provider: string | undefined;
  model: string;
  systemPrompt: string;
  thinkingEnabled: boolean;
}

const textIn = (value: unknown): string => (isText(value) ? value : "");

export const editsOf = (record: Fields): AgentEdits => ({
  name: textIn(record["name"]),
  description: textIn(record["description"]),
  provider: isText(record["provider"]) ? record["provider"] : undefined,
  model: textIn(record["model"]),
  systemPrompt: textIn(record["system_prompt"]),
  thinkingEnabled: Boolean(record["thinking_enabled"]),
});

const pathOf = (id: unknown): string => safePath`/api/admin/agents/${String(id)}`;

/** The engine's whole record of an agent. */
export async function fetchAgentRecord(id: string): Promise<Fields> {
  const response = await fetchWithTimeout(pathOf(id), { headers: adminOrUserHeaders() }).catch(() => null);
  const record = response?.ok ? asFields(asFields(await response.json().catch(() => null))?.["agent"]) : null;
  if (!record) throw new Error("Failed to load agent settings");
  return record;
}

const storedJson = (text: unknown): unknown => (isFilled(text) ? JSON.parse(text) : undefined);

/** Settings that the dialog does not show go back as they came. What is undefined is not sent. */
function formOf(record: Fields, edits: AgentEdits) {
  return {
    name: edits.name.trim(),
    slug: record["slug"],
    description: edits.description.trim() || undefined,
    provider: edits.provider,
    model: edits.model,
    max_tokens: record["max_tokens"],
    temperature: record["temperature"],
    thinking_enabled: edits.thinkingEnabled,
    thinking_type: record["thinking_type"],
    thinking_budget: record["thinking_budget"],
    system_prompt: edits.systemPrompt,
    welcome_message: record["welcome_message"] || undefined,
    suggested_prompts: storedJson(record["suggested_prompts"]),
    max_history: record["max_history"],
    compaction_enabled: Boolean(record["compaction_enabled"]),
    compaction_threshold: record["compaction_threshold"],
    compaction_strategy: record["compaction_strategy"],
    compaction_prompt: record["compaction_prompt"] || undefined,
    adapter_type: record["adapter_type"],
    adapter_config: storedJson(record["adapter_config"]),
    status: record["status"],
  };
}

async function refusalText(response: Response): Promise<string> {
  const error = asFields(await response.json().catch(() => null))?.["error"];
  return isFilled(error) ? error : `Failed to save (HTTP ${response.status})`;
}

/** Stores the edits and gives the agent as the chat holds it from now on. */
export async function saveAgent(config: AgentConfig, record: Fields, edits: AgentEdits): Promise<AgentConfig> {
  if (!edits.name.trim()) throw new Error("Agent name is required");
  if (!edits.systemPrompt.trim()) throw new Error("System prompt is required");
  let response: Response;
  try {
    response = await fetchWithTimeout(pathOf(record["id"]), {
      method: "PUT",
      headers: { ...adminOrUserHeaders(), "Content-Type": "application/json" },
      body: JSON.stringify(formOf(record, edits)),
    });
  } catch {
    throw new Error("Network error");
  }
  if (!response.ok) throw new Error(await refusalText(response));
  const { provider, model, thinkingEnabled } = edits;
  const description = edits.description.trim() || undefined;
  return { ...config, name: edits.name.trim(), description, provider, model, thinkingEnabled };
}

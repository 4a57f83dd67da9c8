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

/** As the dialog names them. The provider goes with the model. */
export const EDIT_LABELS = {
  name: "Name",
  description: "Description",
  model: "Model role",
  systemPrompt: "System prompt",
  thinkingEnabled: "Extended thinking",
};

const EDITED = ["name", "description", "model", "systemPrompt", "thinkingEnabled"] as const;

function changedEdits(from: AgentEdits, to: AgentEdits): Partial<AgentEdits> {
  const changed: Partial<AgentEdits> = { ...to };
  for (const name of EDITED) if (to[name] === from[name]) delete changed[name];
  if (changed.model === undefined) delete changed.provider;
  return changed;
}

/** Somebody else has changed what was edited here, too. */
export class EditClash extends Error {
  constructor(readonly theirs: Partial<AgentEdits>) {
    const labels = EDITED.filter((name) => name in theirs).map((name) => EDIT_LABELS[name]);
    super(`Somebody has changed this meanwhile: ${labels.join(", ")}. Saving again replaces what they wrote.`);
  }
}

const pathOf = (id: unknown): string => safePath`/api/admin/agents/${String(id)}`;

async function refusalText(response: Response): Promise<string> {
  const error = asFields(await response.json().catch(() => null))?.["error"];
  return isFilled(error) ? error : `Failed to save (HTTP ${response.status})`;
}

async function answerTo(send: () => Promise<Response>): Promise<Response> {
  let response: Response;
  try {
    response = await send();
  } catch {
    throw new Error("Network error");
  }
  if (!response.ok) throw new Error(await refusalText(response));
  return response;
}

const LOAD_FAILED = "Failed to load agent settings";

async function readRecord(id: unknown): Promise<Fields> {
  const response = await answerTo(() => fetchWithTimeout(pathOf(id), { headers: adminOrUserHeaders() }));
  const record = asFields(asFields(await response.json().catch(() => null))?.["agent"]);
  if (!record) throw new Error(LOAD_FAILED);
  return record;
}

/** The engine's whole record of an agent. */
export const fetchAgentRecord = (id: string): Promise<Fields> =>
  readRecord(id).catch(() => {
    throw new Error(LOAD_FAILED);
  });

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

/**
 * Stores what was edited since the dialog opened with `record`, and gives the agent as the chat holds it from now on.
 * All else stays as others have saved it meanwhile. `told` is what the user knows of their changes.
 */
export async function saveAgent(
  config: AgentConfig,
  record: Fields,
  edits: AgentEdits,
  told: Partial<AgentEdits>,
): Promise<AgentConfig> {
  if (!edits.name.trim()) throw new Error("Agent name is required");
  if (!edits.systemPrompt.trim()) throw new Error("System prompt is required");
  const opened = editsOf(record);
  const mine = changedEdits(opened, edits);
  const now = await readRecord(record["id"]);
  const theirs = changedEdits({ ...opened, ...told }, editsOf(now));
  // Only a field that both have changed, each in another way, is for the user to decide.
  for (const name of EDITED) if (!(name in mine) || mine[name] === theirs[name]) delete theirs[name];
  if (EDITED.some((name) => name in theirs)) throw new EditClash(theirs);

  const saved = { ...editsOf(now), ...mine };
  await answerTo(() =>
    fetchWithTimeout(pathOf(record["id"]), {
      method: "PUT",
      headers: { ...adminOrUserHeaders(), "Content-Type": "application/json" },
      body: JSON.stringify(formOf(now, saved)),
    }),
  );
  const { provider, model, thinkingEnabled } = saved;
  const description = saved.description.trim() || undefined;
  return { ...config, name: saved.name.trim(), description, provider, model, thinkingEnabled };
}

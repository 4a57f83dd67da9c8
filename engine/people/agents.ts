import { noRoom } from "../core/records";
import type { Store } from "../core/store";
import type { Rename } from "./names";

/** An agent as the console keeps it. The texts of JSON are kept as texts: the console reads and writes them so. */
export interface Agent {
  id: string;
  slug: string;
  name: string;
  description: string | null;
  avatar: string | null;
  status: "active" | "paused" | "draft" | "archived";
  source: "app" | null;
  /** The id of the app that brought it. */
  app?: string;
  /** Set for an agent that runs outside and is reached by `engine.externalAgents` alone. */
  llm_loop?: "webhook";
  welcome_message: string | null;
  suggested_prompts: string;
  adapter_type: "direct_llm" | "python_sdk" | "proxy_api" | "worker_script";
  provider: "anthropic" | "openai" | "custom";
  model: string;
  temperature: number;
  max_tokens: number;
  thinking_enabled: boolean;
  thinking_type: "enabled" | "adaptive";
  thinking_budget: number;
  turn_host: "engine" | "local";
  turn_host_fallback: boolean;
  restricted: boolean;
  system_prompt: string;
  max_history: number;
  compaction_enabled: boolean;
  compaction_threshold: number;
  compaction_strategy: "simple" | "summary" | "custom";
  compaction_prompt: string | null;
  adapter_config: string | null;
  guardrails: string | null;
  monthly_spend_limit_usd: number | null;
  attestation: Attestation | null;
  tool_count: number;
  mcp_count: number;
}

/** What an agent has unless its record says otherwise. */
export const usualAgent = {
  description: null,
  avatar: null,
  status: "active",
  source: null,
  welcome_message: null,
  suggested_prompts: "[]",
  adapter_type: "direct_llm",
  provider: "custom",
  model: "vantel-llm/default",
  temperature: 1,
  max_tokens: 8192,
  thinking_enabled: false,
  thinking_type: "adaptive",
  thinking_budget: 10_000,
  turn_host: "engine",
  turn_host_fallback: false,
  restricted: false,
  max_history: 50,
  compaction_enabled: true,
  compaction_threshold: 40,
  compaction_strategy: "summary",
  compaction_prompt: null,
  adapter_config: null,
  guardrails: null,
  monthly_spend_limit_usd: null,
  attestation: null,
  tool_count: 0,
  mcp_count: 0,
} satisfies Partial<Agent>;

export interface Attestation {
  state: "active" | "expired" | "revoked" | "invalid";
  active: boolean;
  attestation_type: "owner";
  attested_by_user_id: string;
  signature: string;
  expires_at: string | null;
}

type Row = { record: string };
const read = (row: Row): Agent => ({ ...usualAgent, ...JSON.parse(row.record) });

/** Bytes that the records of these can hold: each message in a channel reads them all, to find who answers. */
const mostHere = 4 * 1024 * 1024;
const here = `agents INDEXED BY agents_here
  WHERE record ->> 'llm_loop' IS NOT 'webhook' AND record ->> 'status' IS NOT 'archived'`;

const isUsable = ({ status, llm_loop }: Agent): boolean =>
  (status === "active" || status === "draft") && llm_loop !== "webhook";

export class Agents {
  constructor(
    private readonly store: Store,
    private readonly rename: Rename,
  ) {}

  /** Paths name an agent by its id or by its slug. Finds those that run outside as well, as members of channels. */
  find(idOrSlug: string): Agent | undefined {
    const row = this.store.get<Row>("SELECT record FROM agents WHERE id = ? OR slug = ?", idOrSlug, idOrSlug);
    return row && read(row);
  }

  /** Without archived ones, and without those that run outside: nobody can chat with them or give them tasks. */
  all(): Agent[] {
    return this.store.all<Row>(`SELECT record FROM ${here} ORDER BY position, id`).map(read);
  }

  private size(): number {
    return (
      this.store.get<{ bytes: number | null }>(`SELECT sum(octet_length(record)) AS bytes FROM ${here}`)?.bytes ?? 0
    );
  }

  /** Those that people can talk to. */
  usable(): Agent[] {
    return this.all().filter(isUsable);
  }

  findUsable(idOrSlug: string): Agent | undefined {
    const agent = this.find(idOrSlug);
    return agent && isUsable(agent) ? agent : undefined;
  }

  save(agent: Agent): void {
    this.store.write(() => {
      const sizeBefore = this.size();
      const before = this.find(agent.id);
      if (before && before.name !== agent.name) this.rename(agent.id, agent.name);
      this.store.run(
        `INSERT INTO agents (id, slug, name, position, record)
         VALUES (:id, :slug, :name, (SELECT count(*) FROM agents), :record)
         ON CONFLICT (id) DO UPDATE SET slug = :slug, name = :name, record = :record`,
        { id: agent.id, slug: agent.slug, name: agent.name, record: JSON.stringify(agent) },
      );
      const size = this.size();
      if (size > sizeBefore && size > mostHere) throw noRoom();
    });
  }
}

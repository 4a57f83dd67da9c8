import type { Store } from "../core/store";

/** An agent as the console keeps it. The texts of JSON are kept as texts: the console reads and writes them so. */
export interface Agent {
  id: string;
  slug: string;
  name: string;
  description: string | null;
  avatar: string | null;
  status: "active" | "paused" | "draft" | "archived";
  source: "app" | null;
  welcome_message: string | null;
  suggested_prompts: string;
  adapter_type: "direct_llm" | "python_sdk" | "proxy_api" | "worker_script";
  provider: "anthropic" | "openai" | "custom";
  model: string;
  thinking_enabled: boolean;
  turn_host: "engine" | "local";
  restricted: boolean;
  system_prompt: string;
  attestation: Attestation | null;
  tool_count: number;
  mcp_count: number;
}

export interface Attestation {
  state: "active" | "expired" | "revoked" | "invalid";
  active: boolean;
  attestation_type: "owner";
  attested_by_user_id: string;
  signature: string;
  expires_at: string | null;
}

type Row = { record: string };
const read = (row: Row): Agent => JSON.parse(row.record);

export class Agents {
  constructor(private readonly store: Store) {}

  /** Paths name an agent by its id or by its slug. */
  find(idOrSlug: string): Agent | undefined {
    const row = this.store.get<Row>("SELECT record FROM agents WHERE id = ? OR slug = ?", idOrSlug, idOrSlug);
    return row && read(row);
  }

  all(): Agent[] {
    return this.store.all<Row>("SELECT record FROM agents ORDER BY position, id").map(read);
  }

  /** Those that people can talk to. */
  usable(): Agent[] {
    return this.all().filter((agent) => agent.status === "active" || agent.status === "draft");
  }

  save(agent: Agent): void {
    this.store.run(
      `INSERT INTO agents (id, slug, name, position, record)
       VALUES (:id, :slug, :name, (SELECT count(*) FROM agents), :record)
       ON CONFLICT (id) DO UPDATE SET slug = :slug, name = :name, record = :record`,
      { id: agent.id, slug: agent.slug, name: agent.name, record: JSON.stringify(agent) },
    );
  }
}

import { newId } from "../core/ids";
import { recordsOf } from "../core/records";
import { Refusal } from "../core/refusal";
import type { Engine } from "../engine";
import { type Agent, usualAgent } from "../people/agents";
import { type AppInstall, appAgentSlug, appsIn } from "./apps";

/** An agent that some system knows; it works here once it is materialised. */
export interface RegistryEntry {
  id: string;
  source: string;
  external_id: string;
  name: string;
  description: string | null;
  capabilities: string[];
  owner: string | null;
  status: "active" | "deprecated" | "experimental";
  last_synced_at: string | null;
  created_at: string;
  /** An app without an agent has an entry for its screen, by which it is enabled and disabled like the others. */
  invocation: { kind: "agent" | "screen" };
  /** Where its tools are. */
  mcp_servers: { id: string; url: string; tool_filter: string[] }[];
  /** Taken out to be registered anew; its end leaves the app and the agent as they are. */
  is_reconnecting?: boolean;
  /** Of the catalogue's manifest that its administrator has read. */
  manifest_hash?: string;
}

export type NewEntry = Pick<RegistryEntry, "source" | "external_id" | "name"> & Partial<RegistryEntry>;

/** In bytes, of all entries together: each look at the register reads them. */
const mostHeld = 4 * 1024 * 1024;

const SOURCE = "app:";
export const sourceOf = (appId: string): string => SOURCE + appId;
const appOf = ({ source }: RegistryEntry): string | null =>
  source.startsWith(SOURCE) ? source.slice(SOURCE.length) : null;

/** The agents that apps bring, from their registration to their end. */
export function appRegistry({ store, agents }: Engine) {
  const entries = recordsOf<RegistryEntry>(store, "registry_entry");
  const { catalog, installs } = appsIn(store);

  const setInstall = (appId: string, change: Partial<AppInstall>) => {
    const known: AppInstall = installs.get(appId) ?? { id: appId, version: "1.0.0", status: "enabled", updatedAt: "" };
    const { version } = catalog.get(appId) ?? known;
    installs.put("", { ...known, version, ...change, updatedAt: new Date().toISOString() });
  };
  /** Different names can give one slug, and then the slug is whose it was first. Older agents don't say whose they are. */
  const isOf = (appId: string, { source, app = appId }: Agent) => source === "app" && app === appId;
  const refuseTaken = (appId: string, externalId: string) => {
    const agent = agents.find(appAgentSlug(appId, externalId));
    if (agent && !isOf(appId, agent))
      throw new Refusal(
        409,
        `This app can't be added: its agent would pass for ${agent.name}, which is there already.`,
      );
  };

  return {
    entries,
    refuseTaken,
    /** The same one again where it is known: whoever got no answer registers a second time. */
    add(entry: NewEntry): RegistryEntry {
      const known = entries.list(entry.source).find(({ external_id }) => external_id === entry.external_id);
      if (known) return known;
      const held = store.get<{ bytes: number | null }>(
        "SELECT sum(octet_length(data)) AS bytes FROM records WHERE kind = 'registry_entry'",
      );
      if ((held?.bytes ?? 0) > mostHeld) throw new Refusal(413, "The register can hold no more.");
      const made: RegistryEntry = {
        ...{ description: null, capabilities: [], owner: null, status: "active", last_synced_at: null },
        ...{
          invocation: { kind: "agent" },
          mcp_servers: [],
          ...entry,
          id: newId("reg"),
          created_at: new Date().toISOString(),
        },
      };
      entries.put(entry.source, made);
      return made;
    },
    /** The same slug is the same agent, with its conversations: it comes back as it was. */
    materialize(entry: RegistryEntry): void {
      const appId = appOf(entry);
      if (appId === null) throw new Refusal(409, "Only apps bring agents of their own.");
      if (installs.get(appId)?.status === "revoked") throw new Refusal(409, "This app was revoked for the workspace.");
      if (entry.invocation.kind === "agent") {
        refuseTaken(appId, entry.external_id);
        const slug = appAgentSlug(appId, entry.external_id);
        const known = agents.find(slug);
        const { name, description } = entry;
        const fresh = {
          ...usualAgent,
          id: `agt_${slug}`,
          slug,
          name,
          description,
          source: "app" as const,
          app: appId,
          mcp_count: 1,
        };
        const system_prompt = `You are {{agent_name}}. ${description ?? ""}`.trim();
        agents.save({ ...(known ?? { ...fresh, system_prompt }), status: "active" });
      }
      setInstall(appId, { status: "enabled", manifestHash: entry.manifest_hash });
    },
    /** The agent ends, unless its app is only registered anew. */
    dematerialize(entry: RegistryEntry, isReconnect: boolean): void {
      const appId = appOf(entry);
      const isAgent = appId !== null && entry.invocation.kind === "agent";
      const agent = isAgent ? agents.find(appAgentSlug(appId, entry.external_id)) : undefined;
      if (agent && isOf(appId ?? "", agent) && !isReconnect) agents.save({ ...agent, status: "archived" });
      if (isReconnect) entries.put(entry.source, { ...entry, is_reconnecting: true });
    },
    remove(entry: RegistryEntry): void {
      entries.remove(entry.id);
      const appId = appOf(entry);
      if (appId === null || entry.is_reconnecting || entries.list(entry.source).length > 0) return;
      if (installs.get(appId)) setInstall(appId, { status: "disabled" });
    },
  };
}

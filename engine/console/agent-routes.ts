/*
 * Registers the console's routes for agents: their records, who may use them, their tools and
 * connectors, and the requests for access. What a form sends is checked against one table of
 * fields and merged over the stored agent, so a save can carry a single field or a whole form.
 * Handlers look the agent up first, which turns an unknown one into a "not found" answer before
 * anything is written. Changes of access also leave an event in the agent's history, which the
 * audit log route reads back.
 */
import { z } from "zod";
import { leaveAllChannels } from "../channels/membership";
import { type Api, isAdmin, parse } from "../core/api";
import { newId, slugOf } from "../core/ids";
import { nameUpTo } from "../core/names";
import { limit } from "../core/paging";
import { recordsOf } from "../core/records";
import { notFound, Refusal } from "../core/refusal";
import type { Store } from "../core/store";
import type { Engine } from "../engine";
import { type Agent, usualAgent } from "../people/agents";
import type { Person } from "../people/people";

export interface AgentTool {
  id: string;
  name: string;
  description: string;
  input_schema: object;
  handler_type: "api_call" | "d1_query" | "custom" | "agent_delegation";
  /**
   * Sent to administrators only; the tools route takes it out for other callers.
   */
  handler_config: object | null;
  enabled: boolean;
  approval_required: boolean;
  risk_class: "read-only" | "write" | "destructive" | "external";
  sort_order: number;
}

export interface AgentConnector {
  id: string;
  agent_id: string;
  name: string;
  server_url: string;
  transport: "streamable_http" | "sse";
  auth_type: string;
  tool_filter: string[] | null;
  enabled: boolean;
  tools_cache_ttl: number;
  status: string;
  tool_count: number;
  tools: { name: string; description: string }[];
}

/** What has happened to an agent, for those who look after it. */
interface AgentEvent {
  id: string;
  action: "agent_access_set" | "agent_access_grant" | "agent_access_denied";
  /**
   * The number of people allowed when the list was set, or the name of the person whose request
   * was decided.
   */
  detail?: string;
  created_at: string;
}

/**
 * Tools and connectors are kept in lists by agent, so the agent's id is the key for reading them.
 */
export const agentTools = (store: Store) => recordsOf<AgentTool>(store, "agent_tool");
export const agentConnectors = (store: Store) => recordsOf<AgentConnector>(store, "agent_connector");

const optionalText = z.string().max(100_000).nullable();

/** A text of JSON, whether it arrives as that or as the value itself. */
const jsonText = z
  .unknown()
  .transform((value, context) => {
    // An emptied input arrives as "" and is stored as null, not refused as broken JSON.
    if (value === null || value === undefined || value === "") return null;
    if (typeof value !== "string") return JSON.stringify(value);
    try {
      // Parsing and writing again drops the spacing, so the length limit that follows counts the
      // compact text.
      return JSON.stringify(JSON.parse(value));
    } catch {
      context.addIssue("not valid JSON");
      // The issue added above makes the check fail; this value only satisfies the types.
      return z.NEVER;
    }
  })
  .pipe(optionalText);

const fields = {
  name: nameUpTo(200, "An agent needs a name."),
  slug: z.string().regex(/^[a-z0-9][a-z0-9-]{0,99}$/),
  description: optionalText,
  avatar: z.string().max(8192).nullable(),
  status: z.enum(["active", "paused", "draft", "archived"]),
  welcome_message: optionalText,
  suggested_prompts: jsonText,
  adapter_type: z.enum(["direct_llm", "python_sdk", "proxy_api", "worker_script"]),
  adapter_config: jsonText,
  provider: z.enum(["anthropic", "openai", "custom"]),
  model: z.string().max(200),
  temperature: z.number().min(0).max(2),
  max_tokens: z.number().int().min(1),
  thinking_enabled: z.coerce.boolean(),
  thinking_type: z.enum(["enabled", "adaptive"]),
  thinking_budget: z.number().int().min(0),
  turn_host: z.enum(["engine", "local"]),
  turn_host_fallback: z.coerce.boolean(),
  system_prompt: z.string().max(1_000_000),
  max_history: z.number().int().min(1).max(200),
  compaction_enabled: z.coerce.boolean(),
  compaction_threshold: z.number().int().min(0),
  compaction_strategy: z.enum(["simple", "summary", "custom"]),
  compaction_prompt: optionalText,
  restricted: z.coerce.boolean(),
  monthly_spend_limit_usd: z.number().min(0).nullable(),
  guardrails: jsonText,
};
/**
 * With each field optional, the same table serves for creating and for changing. That a new agent
 * has a name is therefore checked in the POST handler.
 */
const changes = z.object(fields).partial().shape;

/** What a whole form empties when it leaves it out. */
const emptied = {
  description: null,
  welcome_message: null,
  suggested_prompts: "[]",
  compaction_prompt: null,
  adapter_config: null,
};

/** The changes that a body asks for; what it leaves out stays, but for the texts of a whole form. */
function changesFrom(body: unknown): Partial<Agent> {
  // Taken out of the rest because a null here has to become "[]" and not overwrite the list with
  // null.
  const { suggested_prompts, ...given } = parse(changes, body);
  // A field that is there without a value would overwrite the old one.
  for (const [name, value] of Object.entries(given)) if (value === undefined) Reflect.deleteProperty(given, name);
  // A slug in the body marks a whole form. The defaults come first so that given fields win: a
  // slug with the description "x" keeps "x" but empties the welcome message, while a body with
  // only a status leaves both as they are.
  return {
    ...(given.slug !== undefined && emptied),
    ...given,
    ...(suggested_prompts !== undefined && { suggested_prompts: suggested_prompts ?? "[]" }),
  };
}

/** An agent's whole record, for those who look after it. */
export function registerAgentStudio(api: Api, engine: Engine): void {
  const { agents, access, people, store } = engine;
  const tools = agentTools(store);
  const connectors = agentConnectors(store);

  // Leaves out the attestation, which only the route for a single agent sends, as a field of its
  // own.
  const shown = ({ attestation: _, ...agent }: Agent) => agent;
  // Takes an id or a slug, as agents.find does, so handlers go on with agent.id from the result
  // and not with the parameter.
  const find = (id: string): Agent => {
    const agent = agents.find(id);
    if (!agent) throw notFound("agent");
    return agent;
  };
  /** One that runs outside is only shown here; what is kept of it belongs to its connection. */
  const changeable = (id: string): Agent => {
    const agent = find(id);
    if (agent.llm_loop === "webhook")
      throw new Refusal(409, "This agent runs outside and is managed as an external bot.");
    return agent;
  };
  // A person has to pass the access check, which also receives undefined for an unknown agent. For
  // a caller that is not a person, the agent only has to exist.
  const usable = (person: Person | null, id: string): Agent =>
    person ? access.admitted(person, agents.find(id)) : find(id);

  api.admin("GET /api/admin/agents", () => ({ agents: agents.all().map(shown) }));

  api.admin("GET /api/admin/agents/:agent", ({ params }) => {
    const agent = find(params.agent);
    return { agent: shown(agent), tools: tools.list(agent.id), blocks: [], attestation: agent.attestation };
  });

  api.admin("POST /api/admin/agents", ({ request }) => {
    const given = changesFrom(request.body);
    if (!given.name) throw new Refusal(400, "An agent needs a name.");
    const slug = given.slug ?? slugOf(given.name, "agent");
    if (agents.find(slug)) throw new Refusal(409, `The slug ${slug} is taken.`);
    // The order matters: given fields override the usual ones, and the id comes last so that it is
    // always a new one.
    const agent: Agent = { ...usualAgent, system_prompt: "", ...given, name: given.name, slug, id: newId("agt") };
    agents.save(agent);
    return { agent: shown(agent) };
  });

  api.admin("PUT /api/admin/agents/:agent", ({ params, request }) => {
    const agent = changeable(params.agent);
    const changed = { ...agent, ...changesFrom(request.body) };
    const other = agents.find(changed.slug);
    // An agent that keeps its slug finds itself here, so only a different id counts as a conflict.
    if (other && other.id !== agent.id) throw new Refusal(409, `The slug ${changed.slug} is taken.`);
    agents.save(changed);
    return {};
  });

  api.admin("DELETE /api/admin/agents/:agent", ({ params }) => {
    const agent = changeable(params.agent);
    store.write(() => {
      // The record stays, as archived, and can still be found by its id; only its places in
      // channels are given up.
      agents.save({ ...agent, status: "archived" });
      leaveAllChannels(engine, agent.id);
    });
    return {};
  });

  const history = recordsOf<AgentEvent>(store, "agent_event");
  const note = (agentId: string, action: AgentEvent["action"], detail?: string) => {
    // Cuts the ISO time to whole seconds in UTC and puts a space for the "T", giving YYYY-MM-DD
    // HH:MM:SS.
    const created_at = new Date().toISOString().slice(0, 19).replace("T", " ");
    history.put(agentId, { id: newId("aev"), action, detail, created_at });
  };

  api.admin("GET /api/admin/agents/:agent/users", ({ params }) => ({
    users: access.usersOf(find(params.agent).id).map((id) => ({ id })),
  }));
  api.admin("PUT /api/admin/agents/:agent/users", ({ params, body }) => {
    const { id } = find(params.agent);
    const { userIds } = body({ userIds: z.array(z.string()).max(10_000) });
    // Has to be read before setUsersOf replaces the list, or there would be nothing to compare
    // with.
    const before = new Set(access.usersOf(id));
    // Somebody whose account has gone since the form was opened.
    const known = userIds.filter((userId) => people.byId(userId));
    access.setUsersOf(id, known);
    // Saving the same people again leaves no event. From {a, b} to [b, a] nothing is noted; from
    // {a, b} to [a, c] the sizes match, but c is new, so it is.
    if (known.length !== before.size || known.some((userId) => !before.has(userId)))
      note(id, "agent_access_set", `${known.length} allowed`);
    return {};
  });

  // Nobody can make any yet.
  api.admin("GET /api/admin/groups", () => ({ groups: [] }));
  // The lookup is there for its refusal: an unknown agent gives "not found", a known one the empty
  // list.
  api.admin("GET /api/admin/agents/:agent/groups", ({ params }) => ({ groups: find(params.agent) && [] }));
  api.admin("PUT /api/admin/agents/:agent/groups", ({ params, body }) => {
    find(params.agent);
    // With a maximum of 0, only an empty list is accepted.
    body({ groupIds: z.array(z.string()).max(0, "There is no such group.") });
    return {};
  });

  api.admin("GET /api/admin/audit-log", ({ query }) => {
    const wanted = query({ entityType: z.literal("agent"), entityId: z.string(), limit: limit(12, 100) });
    // Reversed before it is cut, so that the newest events are the ones that remain.
    return { events: history.list(wanted.entityId).reverse().slice(0, wanted.limit) };
  });

  // Who may use an agent may see what it can do, but not where its calls go.
  api.anyCaller("GET /api/admin/agents/:agent/tools", ({ person, params }) => ({
    tools: tools
      .list(usable(person, params.agent).id)
      .map(({ handler_config, ...tool }) => (isAdmin(person) ? { ...tool, handler_config } : tool)),
  }));

  api.anyCaller("GET /api/admin/agents/:agent/mcp-servers", ({ person, params }) => ({
    servers: connectors.list(usable(person, params.agent).id),
  }));

  // Nobody can attach any yet.
  api.admin("GET /api/admin/agents/:agent/skills", ({ params }) => ({ skills: find(params.agent) && [] }));
  api.admin("GET /api/admin/agents/:agent/webhooks", ({ params }) => ({ webhooks: find(params.agent) && [] }));

  api.admin("GET /api/admin/agent-access-requests", ({ query }) => {
    const { status } = query({ status: z.string().optional() });
    return {
      requests: access.requests
        .list()
        .filter((request) => !status || request.status === status)
        .flatMap(({ id, agent_id, user_id, note }) => {
          // A request whose account has gone is left out, since there is no name or address to
          // show.
          const person = people.byId(user_id);
          return person ? [{ id, agent_id, user_id, user_name: person.name, user_email: person.email, note }] : [];
        }),
    };
  });

  // Decides first and then reads the request for the event. If the account has gone, the event is
  // written without a name.
  const decide = (id: string, status: "approved" | "denied") => {
    access.decide(id, status);
    const request = access.requests.get(id);
    const name = request && people.byId(request.user_id)?.name;
    if (request) note(request.agent_id, status === "approved" ? "agent_access_grant" : "agent_access_denied", name);
    return {};
  };
  api.admin("POST /api/admin/agent-access-requests/:id/approve", ({ params }) => decide(params.id, "approved"));
  api.admin("POST /api/admin/agent-access-requests/:id/deny", ({ params }) => decide(params.id, "denied"));
}

/*
 * Serves the dashboard's numbers to administrators and changes nothing. The sums come from the
 * daily counts that Figures keeps; the handlers join them with the list of agents and with row
 * counts from the store.
 */
import type { Api } from "../core/api";
import { limit } from "../core/paging";
import type { Engine } from "../engine";

/** The numbers of the console's dashboard. */
export function registerFigures(api: Api, { figures, agents, store }: Engine): void {
  api.admin("GET /api/admin/analytics/overview", () => ({ agents: agents.all().length, ...figures.overview() }));

  api.admin("GET /api/admin/analytics/daily", ({ query }) => ({
    data: figures.daily(query({ days: limit(14, 90) }).days),
  }));

  api.admin("GET /api/admin/analytics/agents", () => {
    const known = figures.byAgent();
    // Stands in for an agent without any counts, so that it is still listed. Agents with equal
    // messages, such as all the unused ones, are ordered by name.
    const none = { conversations: 0, messages: 0, totalTokens: 0, avgLatencyMs: 0 };
    return {
      agents: agents
        .all()
        .map(({ id, name, model }) => ({ id, name, model, ...(known.get(id) ?? none) }))
        .sort((one, other) => other.messages - one.messages || one.name.localeCompare(other.name)),
    };
  });

  api.admin("GET /api/admin/metrics", () => {
    const day = figures.lastDay();
    // The argument goes into the SQL as it is, so it may only be a fixed text from this handler,
    // never anything from a request.
    const count = (from: string) => store.get<{ count: number }>(`SELECT count(*) AS count FROM ${from}`)?.count ?? 0;
    return {
      last_24h: {
        conversations: day.conversations,
        messages: day.messages,
        tokens_input: day.tokens_input,
        tokens_output: day.tokens_output,
        avg_latency_ms: day.replies ? Math.round(day.latency_ms / day.replies) : 0,
      },
      totals: {
        memories: count("records WHERE kind = 'channel_memory'"),
        traces: count("runs"),
        tools: count("records WHERE kind = 'agent_tool'"),
        audit_logs: 0,
      },
    };
  });
}

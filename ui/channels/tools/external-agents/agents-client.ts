import { fetchWithTimeout, safePath, sharedQuery, userHeaders } from "@core";
import { parseExternalAgents } from "./external-agent";

/** The way to a channel's external agents, to one of them, or to what can be done with it. */
export function externalAgentsPath(slug: string, agentId?: string, action?: string): string {
  const all = safePath`/api/channels/${slug}/external-agents`;
  if (!agentId) return all;
  return `${all}/${encodeURIComponent(agentId)}${action ? `/${action}` : ""}`;
}

export interface AgentsAnswer {
  ok: boolean;
  /** 0 when no answer came. */
  status: number;
  /** Undefined when it can't be read. */
  body: unknown;
}

/** Every failure of this family has words of its own, so nothing is raised: the status and the body decide. */
export async function askExternalAgents(
  method: "GET" | "POST" | "PUT" | "DELETE",
  path: string,
  json?: object,
): Promise<AgentsAnswer> {
  try {
    const response = await fetchWithTimeout(path, {
      method,
      headers: { ...userHeaders(), ...(json && { "Content-Type": "application/json" }) },
      ...(json && { body: JSON.stringify(json) }),
    });
    const body: unknown = await response.json().catch(() => undefined);
    return { ok: response.ok, status: response.status, body };
  } catch {
    return { ok: false, status: 0, body: undefined };
  }
}

/** By the channel's slug. All screens that show a channel's agents show the same; a failed load leaves them. */
export const EXTERNAL_AGENTS = sharedQuery("external-agents", async (slug: string) => {
  const { ok, body } = await askExternalAgents("GET", `${externalAgentsPath(slug)}?includeRevoked=1`);
  if (!ok || body === undefined) throw new Error("The external agents could not be loaded.");
  return parseExternalAgents(body);
});

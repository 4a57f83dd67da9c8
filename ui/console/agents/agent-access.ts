/*
 * Talks to the admin API about who may use an agent: its users, its groups, its monthly limit, the
 * open requests and the audit trail. Each list answer goes through a zod schema before a caller
 * gets it. The ticks read here travel to a form and come back to saveAccess, which compares the
 * form with the agent, reads a changed list again and writes only then.
 */
import { type AdminAgent, agentPath, recordOf, requestAsAdmin, safePath, type Ticks, withTicks } from "@core";
import { z } from "zod";

/**
 * Rows become a set of ids: `[{ id: "bo" }]` gives a set holding "bo". Duplicates fall together,
 * and one row without a string id fails the whole list.
 */
const ids = z.array(z.object({ id: z.string() })).transform((rows) => new Set(rows.map(({ id }) => id)));
/**
 * Fields with `catch` fall back to null or "" when they are missing or of the wrong type. The
 * three ids have no fallback, because deciding on a request and matching it to an agent depend on
 * them.
 */
const accessRequest = z.object({
  id: z.string(),
  agent_id: z.string(),
  user_id: z.string(),
  user_name: z.string().nullish().catch(null),
  user_email: z.string().catch(""),
  note: z.string().nullish().catch(null),
});
const accessEvent = z.object({
  id: z.string(),
  action: z.string(),
  detail: z.string().nullish().catch(null),
  created_at: z.string().nullish().catch(null),
});
const group = z.object({ id: z.string(), name: z.string().catch("") });

export type AgentAccessRequest = z.infer<typeof accessRequest>;
export type AccessAuditEvent = z.infer<typeof accessEvent>;
export type UserGroup = z.infer<typeof group>;

/**
 * Takes the list's name and schema first and the answer later, so that the result can be handed
 * over as a `parse` function.
 */
const listIn =
  <T>(name: string, list: z.ZodType<T>) =>
  (answer: unknown): T =>
    list.parse(recordOf(answer)[name]);

const fetchTicks = async (agent: AdminAgent, list: "users" | "groups"): Promise<Ticks> => {
  const stored = await requestAsAdmin(`${agentPath(agent)}/${list}`, { parse: listIn(list, ids) });
  // Both fields hold the same Set object on purpose: saveAccess takes that identity as the sign
  // that nobody touched the list.
  return { stored, chosen: stored };
};

export const fetchAllowedUsers = (agent: AdminAgent): Promise<Ticks> => fetchTicks(agent, "users");

export const fetchGrantedGroups = (agent: AdminAgent): Promise<Ticks> => fetchTicks(agent, "groups");

export const fetchGroups = (): Promise<UserGroup[]> =>
  requestAsAdmin("/api/admin/groups", { parse: listIn("groups", z.array(group)) });

export const fetchAccessEvents = ({ id }: AdminAgent): Promise<AccessAuditEvent[]> =>
  requestAsAdmin(safePath`/api/admin/audit-log?entityType=agent&entityId=${id}&limit=12`, {
    parse: listIn("events", z.array(accessEvent)),
  });

export async function fetchOpenRequests({ id }: AdminAgent): Promise<AgentAccessRequest[]> {
  const requests = await requestAsAdmin("/api/admin/agent-access-requests?status=pending", {
    parse: listIn("requests", z.array(accessRequest)),
  });
  // The query asks by status only, so requests for other agents come along and are dropped here.
  return requests.filter(({ agent_id }) => agent_id === id);
}

export const decideRequest = ({ id }: AgentAccessRequest, decision: "approve" | "deny"): Promise<unknown> =>
  requestAsAdmin(safePath`/api/admin/agent-access-requests/${id}/${decision}`, { method: "POST" });

export interface AgentAccessForm {
  restricted: boolean;
  /**
   * Null means no limit, which is not the same as a limit of 0.
   */
  monthlyLimit: number | null;
  /** Absent where nobody knows who is on it: then it stays as it is. */
  users?: Ticks;
  groups?: Ticks;
}

/**
 * Sends only what was changed, so that nothing comes back that somebody else has changed meanwhile. One after another:
 * what was taken stays when a later part is refused.
 */
export async function saveAccess(agent: AdminAgent, form: AgentAccessForm): Promise<void> {
  const path = agentPath(agent);
  const put = (to: string, json: object, what: string) =>
    requestAsAdmin(to, { method: "PUT", json, refusal: (status) => `${what} failed (HTTP ${status})` });
  // Spreading `false` adds no key, so an unchanged field is absent from the body. A missing limit
  // counts as null and therefore equals an empty one.
  const changes = {
    ...(form.restricted !== agent.restricted && { restricted: form.restricted }),
    ...(form.monthlyLimit !== (agent.monthly_spend_limit_usd ?? null) && {
      monthly_spend_limit_usd: form.monthlyLimit,
    }),
  };
  if (Object.keys(changes).length > 0) await put(path, changes, "Update");
  const putTicks = async (list: "users" | "groups", name: string, ticks: Ticks | undefined, what: string) => {
    // Compares the sets by identity, not by content. A list that could not be loaded is undefined
    // and is skipped too.
    if (!ticks || ticks.chosen === ticks.stored) return;
    // The PUT carries the whole list, so the choice is applied to a fresh copy. With "bo" stored,
    // "cy" added and the engine now holding only "dee", it sends "dee" and "cy".
    const { stored } = await fetchTicks(agent, list);
    await put(`${path}/${list}`, { [name]: [...withTicks(stored, ticks)] }, what);
  };
  await putTicks("users", "userIds", form.users, "Allowlist save");
  await putTicks("groups", "groupIds", form.groups, "Groups save");
}

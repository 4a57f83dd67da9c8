/*
 * Reads and changes accounts through the admin API. Answers whose content is used are checked with
 * zod, while those of the writes are passed on as unknown or dropped. Ids are encoded before they
 * enter a path.
 */
import { requestAsAdmin, sharedQuery, type Ticks, withTicks } from "@core";
import { z } from "zod";

/**
 * A missing or malformed field falls back, so a row without a role reads as "user". Only id has no
 * fallback: one row without it fails the whole list.
 */
const adminUser = z.object({
  id: z.string(),
  name: z.string().catch(""),
  email: z.string().catch(""),
  role: z.string().catch("user"),
  status: z.string().catch(""),
  last_login_at: z.string().nullish().catch(null),
  agent_count: z.number().catch(0),
});

export type AdminUser = z.infer<typeof adminUser>;

const usersAnswer = z.object({ users: z.array(adminUser) });
const agentIdsAnswer = z.object({ agents: z.array(z.object({ id: z.string() })) });

const USERS = "/api/admin/users";
const pathOf = (id: string) => `${USERS}/${encodeURIComponent(id)}`;

/** The accounts that a search finds; "" finds all. */
export const ADMIN_USERS = sharedQuery("admin users", (search: string, signal) =>
  requestAsAdmin(search ? `${USERS}?search=${encodeURIComponent(search)}` : USERS, {
    signal,
    parse: (answer) => usersAnswer.parse(answer).users,
  }),
);

export const fetchAgentIdsOf = (userId: string): Promise<ReadonlySet<string>> =>
  requestAsAdmin(`${pathOf(userId)}/agents`, {
    parse: (answer) => new Set(agentIdsAnswer.parse(answer).agents.map(({ id }) => id)),
  });

export async function saveAgentIdsOf(userId: string, ticks: Ticks): Promise<void> {
  // The PUT carries the complete list, so the ticks are applied to the set as the server has it
  // now, not as the dialog once loaded it. If this fetch fails, nothing is written.
  const agentIds = [...withTicks(await fetchAgentIdsOf(userId), ticks)];
  await requestAsAdmin(`${pathOf(userId)}/agents`, { method: "PUT", json: { agentIds } });
}

/** What the form of an account holds. */
export interface UserForm {
  email: string;
  name: string;
  password: string;
  role: string;
}

export const createUser = (form: UserForm): Promise<unknown> =>
  requestAsAdmin(USERS, { method: "POST", json: form, otherwise: "Create failed" });

/** Sends only what was changed; a password that was left blank stays as it is. */
export function updateUser(user: AdminUser, form: UserForm): Promise<unknown> {
  const { name, email, role, password } = form;
  // Emptying the name "Ann" sends { name: "" }, since it differs from the stored one.
  const changes = {
    ...(name !== user.name && { name }),
    ...(email !== user.email && { email }),
    ...(role !== user.role && { role }),
    ...(password && { password }),
  };
  return requestAsAdmin(pathOf(user.id), { method: "PUT", json: changes, otherwise: "Update failed" });
}

/**
 * Any status other than "active" becomes "active", including the "" of a missing one.
 */
export const flipStatus = ({ id, status }: AdminUser): Promise<unknown> =>
  requestAsAdmin(pathOf(id), { method: "PUT", json: { status: status === "active" ? "disabled" : "active" } });

export const deleteUser = ({ id }: AdminUser): Promise<unknown> => requestAsAdmin(pathOf(id), { method: "DELETE" });

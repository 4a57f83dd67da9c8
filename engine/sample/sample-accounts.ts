import type { Engine } from "../engine";

const dayMs = 24 * 60 * 60 * 1000;

/** When people were here last, and the agents that they were given; a few have done neither yet. */
export function fillAccounts({ people, agents, access, store }: Engine, now: number): void {
  const open = agents.all().filter(({ restricted, status }) => !restricted && status === "active");
  for (const [index, { id, role, status }] of people.all().entries()) {
    if (index % 6 === 3) continue;
    const days = status === "active" ? (index * 5) % 9 : 48;
    const lastLogin = new Date(now - days * dayMs - index * 7 * 60_000).toISOString();
    store.run("UPDATE users SET last_login_at = coalesce(last_login_at, ?) WHERE id = ?", lastLogin, id);
    const some = open.slice(0, 1 + ((index * 3) % 7)).map((agent) => agent.id);
    if (role === "user" && access.agentsOf(id).length === 0) access.setAgentsOf(id, some);
  }
}

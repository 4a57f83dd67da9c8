import { z } from "zod";
import type { Api } from "../core/api";
import type { Engine } from "../engine";

export function registerAccounts(api: Api, { people, access }: Engine): void {
  api.admin("GET /api/admin/users", ({ query }) => {
    const wanted = query({ search: z.string().default("") })
      .search.trim()
      .toLowerCase();
    return {
      users: people
        .all()
        .filter(({ name, email }) => `${name} ${email}`.toLowerCase().includes(wanted))
        .map(({ id, name, email, role, status, last_login_at }) => ({
          id,
          name,
          email,
          role,
          status,
          last_login_at,
          agent_count: access.agentsOf(id).length,
        })),
    };
  });
}

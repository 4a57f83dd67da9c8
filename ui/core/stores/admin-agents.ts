import { z } from "zod";
import { sharedQuery } from "../data";
import { requestAsAdmin, safePath } from "../session";

const adminAgent = z.object({
  id: z.string(),
  name: z.string().catch(""),
  slug: z.string().catch(""),
  description: z.string().nullish().catch(null),
  model: z.string().catch(""),
  avatar: z.string().nullish().catch(null),
  status: z.string().nullish().catch(null),
  adapter_type: z.string().nullish().catch(null),
  /** "app": it came with one. */
  source: z.string().nullish().catch(null),
  restricted: z.unknown().optional().transform(Boolean),
  /** "local": its turns run on the computer that hosts it. */
  turn_host: z.string().nullish().catch(null),
  monthly_spend_limit_usd: z.number().nullish().catch(null),
});

export type AdminAgent = z.infer<typeof adminAgent>;

const agentsAnswer = z.object({ agents: z.array(adminAgent) });

/** Every agent that is not archived, for administrators. */
export const ADMIN_AGENTS = sharedQuery("admin agents", (_: "all", signal) =>
  requestAsAdmin("/api/admin/agents", { signal, parse: (answer) => agentsAnswer.parse(answer).agents }),
);

export const agentPath = ({ id }: Pick<AdminAgent, "id">): string => safePath`/api/admin/agents/${id}`;

/** It stays for those who look back, but nobody can talk to it any more. */
export const archiveAgent = (agent: AdminAgent): Promise<unknown> =>
  requestAsAdmin(agentPath(agent), { method: "DELETE" });

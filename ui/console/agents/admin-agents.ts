/*
 * Loads the agents for administrators as a shared query and checks the answer with zod.
 */
import { requestAsAdmin, sharedQuery } from "@core";
import { z } from "zod";

/**
 * A bad id fails the whole parse, while a bad value in another field falls back to an empty string
 * or null.
 */
const adminAgent = z.object({
  id: z.string(),
  name: z.string().catch(""),
  slug: z.string().catch(""),
  description: z.string().nullish().catch(null),
  model: z.string().catch(""),
});

export type AdminAgent = z.infer<typeof adminAgent>;

const agentsAnswer = z.object({ agents: z.array(adminAgent) });

/** Every agent that is not archived, for administrators. */
export const ADMIN_AGENTS = sharedQuery("admin agents", (_: "all", signal) =>
  requestAsAdmin("/api/admin/agents", { signal, parse: (answer) => agentsAnswer.parse(answer).agents }),
);

/*
 * Turns admin requests about workflows into calls on the engine's flows. Handlers look up the
 * agent or the flow named in the path and pass it on; the rules of drawing and activating are kept
 * behind those calls. Bodies are read against zod schemas first. Lists and a newly created flow
 * carry their nodes as JSON text, while the other answers hand the flow on as it comes.
 */
import { z } from "zod";
import type { Api } from "../core/api";
import { nameUpTo } from "../core/names";
import { makesOne } from "../core/once";
import { notFound } from "../core/refusal";
import type { Engine } from "../engine";
import { type Flow, flowBody } from "./flow";

const name = nameUpTo(200);
/**
 * Empty, null and missing text end up as null, so that one value stands for no description.
 */
const description = z
  .string()
  .max(5000)
  .nullish()
  .transform((text) => text || null);

/** In lists, the nodes are the text of their JSON. */
const listed = (flow: Flow) => ({ ...flow, nodes: JSON.stringify(flow.nodes) });

/** Drawing, checking and activating workflows. */
export function registerFlows(api: Api, engine: Engine): void {
  const { agents, flows } = engine;

  const agentId = (idOrSlug: string): string => {
    const agent = agents.find(idOrSlug);
    if (!agent) throw notFound("agent");
    return agent.id;
  };

  api.admin("GET /api/admin/agents/:agent/flows", ({ params }) => ({
    flows: flows.of(agentId(params.agent)).map(listed),
  }));

  api.admin(
    "POST /api/admin/agents/:agent/flows",
    makesOne(engine.keys, ({ params, body }) => ({
      flow: listed(flows.create(agentId(params.agent), body({ name, description }))),
    })),
  );

  // The flow is spread last, so the 0 shows just where a flow has no version of its own.
  api.admin("GET /api/admin/flows/:id", ({ params }) => ({ flow: { version: 0, ...flows.find(params.id) } }));

  api.admin("PUT /api/admin/flows/:id", ({ params, body }) => {
    const flow = flows.find(params.id);
    // "active" is no status to set here; a flow becomes active through its own route below.
    const { status, nodes, baseVersion } = body({
      status: z.enum(["draft", "archived"]).optional(),
      nodes: z.unknown().optional(),
      baseVersion: z.number().int().optional(),
    });
    // Without nodes the request changes the status alone, and a name sent along is not read. With
    // nodes the body is read again, in full.
    const content = nodes === undefined ? {} : body({ name, description, ...flowBody });
    return { flow: flows.change(flow, content, status, baseVersion) };
  });

  api.admin("DELETE /api/admin/flows/:id", ({ params }) => {
    flows.remove(flows.find(params.id));
    return {};
  });

  api.admin("POST /api/admin/flows/:id/validate", ({ params }) => {
    flows.check(flows.find(params.id));
    return {};
  });

  api.admin("POST /api/admin/flows/:id/dry-run", ({ params }) => {
    flows.dryRun(flows.find(params.id));
    return {};
  });

  api.admin("POST /api/admin/flows/:id/activate", ({ params }) => ({
    flow: flows.activate(flows.find(params.id)),
  }));
}

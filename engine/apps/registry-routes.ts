/*
 * Lets administrators list, add, materialise and delete the register's entries, and prepare an app
 * of the catalogue for installing. An app goes through two steps: preparing checks the manifest's
 * hash and adds the entries, and materialising an entry makes its agent active and enables the
 * app. Taking it away runs the other way round, dematerialising before deleting. The routes check
 * the input and wrap changes in `store.write`; the rules themselves are in the register.
 */
import { z } from "zod";
import type { Api } from "../core/api";
import { notFound, Refusal } from "../core/refusal";
import type { Engine } from "../engine";
import { appsIn, hashOf } from "./apps";
import { appRegistry, type RegistryEntry, sourceOf } from "./registry";

/**
 * Trims before it measures, so with `min(1)` a text of spaces is refused.
 */
const text = (max: number) => z.string().trim().max(max);
const entryFields = {
  source: text(140).min(1),
  external_id: text(200).min(1),
  name: text(200).min(1),
  description: text(1000).nullish().default(null),
  capabilities: z.array(text(100)).max(50).default([]),
  owner: text(200).nullish().default(null),
  status: z.enum(["active", "deprecated", "experimental"]).default("active"),
  mcp_servers: z
    .array(z.object({ id: text(200), url: z.url().max(2000), tool_filter: z.array(text(200)).max(200) }))
    .max(20)
    .default([]),
};

/**
 * Takes off the two fields that serve the register's own bookkeeping, so that no answer carries
 * them.
 */
const shown = ({ is_reconnecting: _, manifest_hash: __, ...entry }: RegistryEntry) => entry;

/** How administrators add apps to the workspace and take them away. */
export function registerAppRegistry(api: Api, engine: Engine): void {
  const { store } = engine;
  const registry = appRegistry(engine);
  const { entries } = registry;
  const { catalog } = appsIn(store);
  const find = (id: string): RegistryEntry => {
    const entry = entries.get(id);
    if (!entry) throw notFound("entry");
    return entry;
  };

  api.admin("GET /api/admin/registry", ({ query }) => {
    const { source, status } = query({ source: z.string().optional(), status: z.string().optional() });
    const all = entries.list();
    const found = all.filter((entry) => (!source || entry.source === source) && (!status || entry.status === status));
    // Counted over all entries, whatever the filter, while `total` counts those found.
    const bySource: Record<string, number> = {};
    for (const entry of all) bySource[entry.source] = (bySource[entry.source] ?? 0) + 1;
    return { entries: found.map(shown), total: found.length, bySource };
  });

  api.admin("GET /api/admin/registry/:id", ({ params }) => {
    const entry = shown(find(params.id));
    return { entry, mcp_servers: entry.mcp_servers };
  });

  api.admin("POST /api/admin/registry/manual", ({ body }) => {
    const entry = shown(store.write(() => registry.add(body(entryFields))));
    return { id: entry.id, entry };
  });

  api.admin("DELETE /api/admin/registry/:id", ({ params }) => {
    // When the last entry of an app goes, its install is disabled too, unless the entry is marked
    // as reconnecting.
    store.write(() => registry.remove(find(params.id)));
    return {};
  });

  // The tokens are for the tools that an agent's servers would offer; the agents here call none, so none is kept.
  api.admin("POST /api/admin/registry/:id/materialize", ({ params, body }) => {
    body({ mcpSecrets: z.record(z.string(), z.string().max(10_000)) });
    store.write(() => registry.materialize(find(params.id)));
    return {};
  });

  api.admin("DELETE /api/admin/registry/:id/materialize", ({ params, query }) => {
    const { intent } = query({ intent: z.string().optional() });
    // Any other intent, or none, ends the agent.
    store.write(() => registry.dematerialize(find(params.id), intent === "reconnect"));
    return {};
  });

  // An app of the catalogue is registered by its manifest, and only by the one that its administrator has read.
  api.admin("POST /api/admin/registry/app-installs/:app/prepare", ({ params, body }) => {
    const { manifestHash } = body({ manifestHash: z.string() });
    const manifest = catalog.get(params.app);
    if (!manifest) throw notFound("app");
    // The hash covers the manifest's whole JSON, so even a changed description asks for a new
    // look.
    if (hashOf(manifest) !== manifestHash)
      throw new Refusal(409, "This app has changed since you read what it brings. Look at it again.");
    // All of them before the first: half an app would be none.
    for (const { externalId } of manifest.agents) registry.refuseTaken(manifest.id, externalId);
    const { id, name, description } = manifest;
    // Spread before the agent's own fields, which win: an agent named "Note keeper" without a
    // description keeps that name and takes the app's description.
    const usual = { source: sourceOf(id), name, description, manifest_hash: manifestHash };
    return store.write(() => {
      // An app without agents gets a single entry for its screen, so that it too can be enabled
      // and disabled.
      const added = manifest.agents.length
        ? manifest.agents.map(({ externalId, ...agent }) =>
            registry.add({ ...usual, ...agent, external_id: externalId }),
          )
        : [registry.add({ ...usual, external_id: "screen", invocation: { kind: "screen" } })];
      // Some ids may be of entries that were there before, since `add` returns a known one
      // unchanged.
      return { entryIds: added.map((entry) => entry.id) };
    });
  });
}

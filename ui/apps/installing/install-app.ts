import { bridge, failureText, listOf, recordOf, requestAsAdmin, textOf, wasAnswered } from "@core";
import type { OkOrError } from "@shared/bridge";
import type { AppManifest } from "../registry/app-manifest";
import { markMcpRegistered, mcpAddress } from "./mcp-registration";

const REGISTRY = "/api/admin/registry";
const sourceOf = (appId: string) => `app:${appId}`;
const entryPath = (id: string) => `${REGISTRY}/${encodeURIComponent(id)}`;
const failed = (error: unknown): OkOrError => ({ ok: false, error: failureText(error) });

/** As the engine has them, whoever registered them and on whichever computer. */
const entryIdsOf = (appId: string): Promise<string[]> =>
  requestAsAdmin(`${REGISTRY}?source=${encodeURIComponent(sourceOf(appId))}`, {
    parse: (answer) => listOf(recordOf(answer)["entries"]).flatMap((entry) => textOf(recordOf(entry)["id"]) ?? []),
  });

const statusOf = (error: unknown) => (wasAnswered(error) ? `HTTP ${error.status}` : "no answer");

/** Makes the app's agents known to the engine. They begin to work once they are materialised. */
export async function installAppAgents(app: AppManifest): Promise<OkOrError> {
  if (app.source === "catalog") {
    const path = `${REGISTRY}/app-installs/${encodeURIComponent(app.id)}/prepare`;
    return requestAsAdmin(path, { method: "POST", json: { manifestHash: app.manifestHash } }).then(
      () => ({ ok: true }),
      failed,
    );
  }
  const mcp_servers = app.mcpServers.flatMap(({ id, toolFilter }) => {
    const url = mcpAddress(app.id, id);
    return url ? [{ id, url, tool_filter: toolFilter }] : [];
  });
  for (const { externalId, name = app.name, description = app.description } of app.agents) {
    const json = { source: sourceOf(app.id), external_id: externalId, name, description, mcp_servers };
    try {
      await requestAsAdmin(`${REGISTRY}/manual`, { method: "POST", json });
    } catch (error) {
      return { ok: false, error: `${failureText(error)} (${externalId}, ${statusOf(error)})` };
    }
  }
  return { ok: true };
}

/** Has the host give the agents their tokens, which no page ever holds; from then on they work. */
export async function materializeApp({ id }: { id: string }): Promise<OkOrError> {
  const materialize = bridge()?.appMaterialize;
  if (!materialize) return { ok: false, error: "App materialize requires the desktop app" };
  try {
    const answer = (await materialize(id)) ?? { ok: false, error: "Materialize bridge unavailable" };
    if (answer.ok) markMcpRegistered(id);
    return answer;
  } catch (error) {
    return failed(error);
  }
}

/** Asks the same for each of the app's agents, and stops at the first that is refused. */
async function deleteEach(appId: string, pathOf: (id: string) => string): Promise<OkOrError> {
  try {
    for (const id of await entryIdsOf(appId)) await requestAsAdmin(pathOf(id), { method: "DELETE" });
    return { ok: true };
  } catch (error) {
    return failed(error);
  }
}

/** Ends the app's agents, or only takes their tools away until they are registered anew. */
export const dematerializeApp = (appId: string, { intent }: { intent?: "reconnect" } = {}): Promise<OkOrError> =>
  deleteEach(appId, (id) => `${entryPath(id)}/materialize${intent ? `?intent=${intent}` : ""}`);

export const deleteAppRegistryEntries = (appId: string): Promise<OkOrError> => deleteEach(appId, entryPath);

async function inTurn(...steps: (() => Promise<OkOrError>)[]): Promise<OkOrError> {
  for (const step of steps) {
    const outcome = await step();
    if (!outcome.ok) return outcome;
  }
  return { ok: true };
}

export const enableApp = (app: AppManifest): Promise<OkOrError> =>
  inTurn(
    () => installAppAgents(app),
    () => materializeApp(app),
  );

export const disableApp = (appId: string): Promise<OkOrError> =>
  inTurn(
    () => dematerializeApp(appId),
    () => deleteAppRegistryEntries(appId),
  );

/** After an address of its tools has changed: the agents keep their names and their conversations. */
export const reconnectApp = (app: AppManifest): Promise<OkOrError> =>
  inTurn(
    () => dematerializeApp(app.id, { intent: "reconnect" }),
    () => deleteAppRegistryEntries(app.id),
    () => enableApp(app),
  );

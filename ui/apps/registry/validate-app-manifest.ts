import { listOf, recordOf } from "@core";
import { type AppManifest, isAppId, parseAppManifest } from "./app-manifest";

const VERSION = /^\d+\.\d+\.\d+$/;
const AGENT = /^[a-z0-9][a-z0-9._-]{0,99}$/i;

export type ManifestCheck = { ok: true; app: AppManifest } | { ok: false; errors: string[] };

/** What the engine would refuse anyway, said before anything is sent. */
export function validateAppManifest(value: unknown): ManifestCheck {
  const { id, name, version, agentCapabilities } = recordOf(value);
  const agents = listOf(recordOf(agentCapabilities)["agents"]).map((agent) => recordOf(agent)["externalId"]);
  const errors = [
    !isAppId(id) && "id: letters and digits, in groups parted by a dot or a hyphen",
    !(typeof name === "string" && name.trim()) && "name: is missing",
    !(typeof version === "string" && VERSION.test(version)) && "version: three numbers, such as 1.0.0",
    agents.some((agent) => !(typeof agent === "string" && AGENT.test(agent))) && "agents: each needs an externalId",
    new Set(agents).size < agents.length && "agents: two have the same externalId",
  ].filter((error) => error !== false);
  const app = parseAppManifest(value);
  return app && errors.length === 0 ? { ok: true, app } : { ok: false, errors };
}

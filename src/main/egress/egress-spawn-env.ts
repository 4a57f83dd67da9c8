import { type Environment, envKeyMatchesReserved, sanitizeSpawnEnv } from "../../shared/reserved-env-keys";

/**
 * What a child process may be handed beside its cleaned environment. A caller names a row; it can never bring keys of
 * its own, so a change here changes what credentials leave the host.
 */
export const SPAWN_ENV_GRANTS = Object.freeze({
  "hestomar-tunnel": Object.freeze(["TUNNEL_TOKEN"]),
  "agent-launch": Object.freeze(["QOR_AGENT_IDENTITY_CREDENTIAL", "QOR_ENGINE_URL", "QOR_AGENT_ID"]),
});

export type SpawnCapability = keyof typeof SPAWN_ENV_GRANTS;

function isCapability(name: unknown): name is SpawnCapability {
  return typeof name === "string" && Object.hasOwn(SPAWN_ENV_GRANTS, name);
}

/** The inherited credentials go first, the granted ones are added after, so that no forged entry stands beside them. */
export function buildSpawnEnv(
  env?: Environment | null,
  extraEnv?: Environment | null,
  capability?: unknown,
): Record<string, string | undefined> {
  const childEnv = sanitizeSpawnEnv(env ?? process.env);
  const extras = Object.entries(extraEnv ?? {});
  if (extras.length === 0) return childEnv;
  if (!isCapability(capability))
    throw new Error(`spawn extraEnv: unknown or missing capability ${JSON.stringify(capability)} — refused`);
  const granted: readonly string[] = SPAWN_ENV_GRANTS[capability];
  for (const [key, value] of extras) {
    if (key.includes("=")) throw new Error(`spawn extraEnv: forged/invalid key ${JSON.stringify(key)} refused`);
    if (!granted.includes(key))
      throw new Error(`spawn extraEnv: key "${key}" is not granted to capability "${capability}" — refused`);
    if (envKeyMatchesReserved(key) && !(typeof value === "string" && value.trim()))
      throw new Error(`spawn extraEnv: reserved credential "${key}" is empty — refused`);
    childEnv[key] = value;
  }
  return childEnv;
}

/** Environment variables that hold credentials. No child process inherits one, and no page build may expose one. */
export const RESERVED_ENV_KEYS: readonly string[] = Object.freeze([
  "QOR_ADMIN_TOKEN",
  "QOR_ADMIN_SECRET",
  "ADMIN_TOKEN",
  "ADMIN_SECRET",
  "QOR_ENGINE_ADMIN_SECRET",
  "QOR_JWT_TOKEN",
  "QOR_JWT_SECRET",
  "JWT_SECRET",
  "QOR_AGENT_IDENTITY_CREDENTIAL",
  "TUNNEL_TOKEN",
]);

export type Environment = Readonly<Record<string, string | undefined>>;

/** Variables with this prefix are visible to the pages' code. */
const PAGE_ENV_PREFIX = "VITE_";

/**
 * Windows compares variable names without regard to case and hands a child one "name=value" text per variable, so a key
 * such as "ADMIN_TOKEN=x" defines ADMIN_TOKEN.
 */
export function envKeyMatchesReserved(name: unknown): boolean {
  if (typeof name !== "string") return false;
  const effective = (name.split("=", 1)[0] ?? "").trim().toUpperCase();
  return RESERVED_ENV_KEYS.includes(effective);
}

export function sanitizeSpawnEnv(env: Environment | null | undefined): Record<string, string | undefined> {
  return Object.fromEntries(Object.entries(env ?? {}).filter(([key]) => !envKeyMatchesReserved(key)));
}

/** The keys of a page build's merged environment that would put a credential into the pages' code. */
export function findReservedPageEnvKeys(env: Environment | null | undefined): string[] {
  return Object.keys(env ?? {}).filter(
    (key) =>
      key.toUpperCase().startsWith(PAGE_ENV_PREFIX) &&
      (envKeyMatchesReserved(key) || envKeyMatchesReserved(key.slice(PAGE_ENV_PREFIX.length))),
  );
}

import { sanitizeSpawnEnv } from "../../shared/reserved-env-keys";

/** What the browser and the system's own tools inherit of the host's surroundings: all but its credentials. */
export const childEnvironment = (additions: Record<string, string> = {}): NodeJS.ProcessEnv =>
  sanitizeSpawnEnv({ ...process.env, ...additions });

export type Environment = Record<string, string | undefined>;

/**
 * Puts the environment's values in place of `${NAME}`, through lists and records. A name that the environment lacks
 * stays as written, so that a missing variable can be told from an empty one.
 */
export function resolvePlaceholders(value: string, env: Environment): string;
export function resolvePlaceholders(value: unknown, env: Environment): unknown;
export function resolvePlaceholders(value: unknown, env: Environment): unknown {
  if (typeof value === "string") {
    return value.replace(/\$\{([A-Za-z_][A-Za-z0-9_]*)\}/g, (placeholder, name: string) =>
      Object.hasOwn(env, name) ? (env[name] ?? placeholder) : placeholder,
    );
  }
  if (Array.isArray(value)) return value.map((item: unknown) => resolvePlaceholders(item, env));
  if (typeof value === "object" && value !== null) {
    return Object.fromEntries(Object.entries(value).map(([key, item]) => [key, resolvePlaceholders(item, env)]));
  }
  return value;
}

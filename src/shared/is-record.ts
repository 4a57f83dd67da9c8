export type UnknownRecord = Record<string, unknown>;

/** True for what JSON writes in braces: an object, and neither a list nor null. */
export function isRecord(value: unknown): value is UnknownRecord {
  return typeof value === "object" && value !== null && !Array.isArray(value);
}

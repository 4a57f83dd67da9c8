/** An outside value as a record to read from; what is none has no fields. */
export const recordOf = (value: unknown): Record<string, unknown> =>
  typeof value === "object" && value !== null ? { ...value } : {};

export const textOf = (value: unknown): string | undefined =>
  typeof value === "string" && value !== "" ? value : undefined;

export const numberOf = (value: unknown): number | undefined => (typeof value === "number" ? value : undefined);

export const listOf = (value: unknown): unknown[] => (Array.isArray(value) ? value : []);

/** Any value as words; a list of them with commas. `String` raises for a record from outside that names its own `toString`. */
export function plainText(value: unknown): string {
  if (value === undefined || value === null) return "";
  if (typeof value !== "object") return String(value);
  return Array.isArray(value) ? value.map(plainText).join(",") : JSON.stringify(value);
}

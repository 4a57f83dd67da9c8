/** An outside value as a record to read from; what is none has no fields. */
export const recordOf = (value: unknown): Record<string, unknown> =>
  typeof value === "object" && value !== null ? { ...value } : {};

export const textOf = (value: unknown): string | undefined =>
  typeof value === "string" && value !== "" ? value : undefined;

export const numberOf = (value: unknown): number | undefined => (typeof value === "number" ? value : undefined);

export const listOf = (value: unknown): unknown[] => (Array.isArray(value) ? value : []);

import { recordOf } from "@core";

const snakeNames = new Map<string, string>();

function snakeOf(name: string): string {
  const known = snakeNames.get(name) ?? name.replace(/[A-Z]/g, (letter) => `_${letter.toLowerCase()}`);
  snakeNames.set(name, known);
  return known;
}

/**
 * Reads the members of an answer. Services write a name now as `taskKey`, now as `task_key`: the first form that is
 * there holds, for each of the names that are given.
 */
export class Fields {
  private readonly record: Record<string, unknown>;

  constructor(value: unknown) {
    this.record = recordOf(value);
  }

  private find<T>(names: readonly string[], read: (value: unknown) => T | undefined): T | undefined {
    for (const name of names) {
      for (const form of [name, snakeOf(name)]) {
        const value = this.record[form];
        const found = value === null || value === undefined ? undefined : read(value);
        if (found !== undefined) return found;
      }
    }
    return undefined;
  }

  value = (...names: string[]): unknown => this.find(names, (value) => value);

  /** A number, such as an id, as text; nothing for an empty one. */
  text = (...names: string[]): string | undefined => this.find(names, filledText);

  number = (...names: string[]): number | undefined => this.find(names, finiteNumber);

  flag = (...names: string[]): boolean => Boolean(this.value(...names));

  list = (...names: string[]): unknown[] | undefined =>
    this.find(names, (value) => (Array.isArray(value) ? value : undefined));

  object = (...names: string[]): Record<string, unknown> | undefined =>
    this.find(names, (value) => (typeof value === "object" && !Array.isArray(value) ? recordOf(value) : undefined));

  /** Ids, each as text. */
  ids = (...names: string[]): string[] | undefined => this.list(...names)?.flatMap((entry) => filledText(entry) ?? []);

  /** Texts; of an object entry the first of `names` that it has. */
  labels = (name: string, ...names: string[]): string[] | undefined =>
    this.list(name)?.flatMap((entry) => filledText(entry) ?? new Fields(entry).text(...names) ?? []);
}

export const filledText = (value: unknown): string | undefined =>
  typeof value === "number" || (typeof value === "string" && value !== "") ? String(value) : undefined;

function finiteNumber(value: unknown): number | undefined {
  const isNumeric = typeof value === "number" || (typeof value === "string" && value.trim() !== "");
  return isNumeric && Number.isFinite(Number(value)) ? Number(value) : undefined;
}

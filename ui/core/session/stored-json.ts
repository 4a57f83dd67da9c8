import { localStore } from "./page-storage";

/** A stored value as it is, for the caller to check; undefined when there is none that can be read. */
export function readStoredJson(key: string): unknown {
  try {
    return JSON.parse(localStore.get(key) ?? "");
  } catch {
    return undefined;
  }
}

export const writeStoredJson = (key: string, value: unknown): boolean => localStore.set(key, JSON.stringify(value));

export function readStoredTexts(key: string): string[] {
  const stored = readStoredJson(key);
  return Array.isArray(stored) ? stored.filter((entry) => typeof entry === "string") : [];
}

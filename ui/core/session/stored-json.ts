import { localStore } from "./page-storage";

/** A stored value as it is, for the caller to check; undefined when there is none that can be read. */
export function readStoredJson(key: string): unknown {
  const text = localStore.get(key);
  if (!text) return undefined;
  try {
    return JSON.parse(text);
  } catch {
    return undefined;
  }
}

export const writeStoredJson = (key: string, value: unknown): boolean => localStore.set(key, JSON.stringify(value));

export function readStoredTexts(key: string): string[] {
  const stored = readStoredJson(key);
  return Array.isArray(stored) ? stored.filter((entry) => typeof entry === "string") : [];
}

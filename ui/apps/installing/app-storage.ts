import { localStore, userStorage } from "@core";

const prefixOf = (appId: string) => `qor.app.${appId}.kv.`;

/** What is kept for an app on this computer. */
export const appStorage = (appId: string) => ({
  get: (key: string): string | null => localStore.get(prefixOf(appId) + key),
  /** Null removes it. */
  set: (key: string, text: string | null): boolean => localStore.set(prefixOf(appId) + key, text),
});

export interface AppEntry {
  appId: string;
  key: string;
}

/** All that is kept for apps; nothing where the storage cannot be read. */
export function appEntries(): readonly AppEntry[] {
  try {
    const storage = userStorage();
    const names = Array.from({ length: storage.length }, (_, index) => storage.key(index) ?? "");
    return names.flatMap((name) => {
      const [, appId, key] = /^qor\.app\.(.+?)\.kv\.(.+)$/.exec(name) ?? [];
      return appId && key ? [{ appId, key }] : [];
    });
  } catch {
    return [];
  }
}

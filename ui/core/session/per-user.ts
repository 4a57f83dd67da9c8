import { createStore, type StoreApi } from "zustand/vanilla";
import { localStore } from "./page-storage";
import { onUserAuthCleared } from "./user-auth";

/**
 * Something that is filled for one user, as a Map, and emptied with their session; `tell` is then told. What the engine
 * has answered belongs in the cache instead (`sharedQuery`).
 */
export function perUser<T extends { clear(): void }>(kept: T, tell?: () => void): T {
  onUserAuthCleared(() => {
    kept.clear();
    tell?.();
  });
  return kept;
}

/** A store that each user finds as it began. */
export function createUserStore<T>(begin: () => T): StoreApi<T> {
  const store = createStore(begin);
  onUserAuthCleared(() => store.setState(begin(), true));
  return store;
}

/** The key of something on this computer that goes with the session of its user. */
export function userKey(key: string): string {
  onUserAuthCleared(() => void localStore.set(key, null));
  return key;
}

import { createStore, type StoreApi } from "zustand/vanilla";
import { onUserStorageOpened } from "./kept-texts";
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
  const beginAnew = () => store.setState(begin(), true);
  onUserAuthCleared(beginAnew);
  onUserStorageOpened(beginAnew);
  return store;
}

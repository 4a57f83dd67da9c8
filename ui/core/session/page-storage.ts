/** Storage that is blocked or full must not stop a page: a read then finds nothing, a write is lost. */
function guarded(storage: () => Storage) {
  return {
    get(key: string): string | null {
      try {
        return storage().getItem(key);
      } catch {
        return null;
      }
    },
    /** Null or nothing removes the key. False when the storage refused. */
    set(key: string, value: string | null | undefined): boolean {
      try {
        if (value == null) storage().removeItem(key);
        else storage().setItem(key, value);
        return true;
      } catch {
        return false;
      }
    },
  };
}

/** Kept on this machine, shared by all windows. */
export const localStore = guarded(() => localStorage);
/** Kept as long as this window; also the way to hand something to a screen that opens later. */
export const windowStore = guarded(() => sessionStorage);

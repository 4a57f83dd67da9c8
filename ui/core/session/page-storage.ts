import { LAUNCH_GLOBAL } from "@shared/origins";
import { askForKeptTexts, openUserStorage, type TextStorage, userStorage } from "./kept-texts";

/** How the program looks is this machine's: it shows before anybody has signed in. */
const SHARED_KEYS = [
  "theme-mode",
  "theme-color",
  "qor:ui-mode",
  "qor:newlook-tweaks",
  "qor-admin-token",
  // Read before it is known who is signed in; it goes with the session.
  "qor:auth-verified-at",
];

const isPersonal = (key: string) => !SHARED_KEYS.includes(key);

/** Storage that is blocked or full must not stop a page: a read then finds nothing, a write is lost. */
function guarded(storageOf: (key: string) => TextStorage) {
  return {
    get(key: string): string | null {
      try {
        return storageOf(key).getItem(key);
      } catch {
        return null;
      }
    },
    /** Null or nothing removes the key. False when the storage refused. */
    set(key: string, value: string | null | undefined): boolean {
      try {
        if (value == null) storageOf(key).removeItem(key);
        else storageOf(key).setItem(key, value);
        return true;
      } catch {
        return false;
      }
    },
  };
}

/** Kept on this machine, shared by all windows: what is no matter of the whole machine is kept for the signed-in user. */
export const localStore = guarded((key) => (isPersonal(key) ? userStorage() : localStorage));
/** Kept as long as this window's session; also the way to hand something to a screen that opens later. */
export const windowStore = guarded(() => sessionStorage);

const launch = () => `${Reflect.get(globalThis, LAUNCH_GLOBAL)} `;
/** Kept for the signed-in user until the program ends. A browser that dies takes the window's own storage along. */
export const launchStore = {
  get(key: string): string | null {
    const kept = localStore.get(key);
    return kept?.startsWith(launch()) ? kept.slice(launch().length) : null;
  },
  set: (key: string, value: string) => localStore.set(key, launch() + value),
};

/** The window outlasts the session: the next user's page finds nothing that was left for a screen of the last one. */
export function emptyWindowStore(): void {
  try {
    sessionStorage.clear();
  } catch {
    // Storage that is blocked holds nothing.
  }
}

/** True when the page has shown somebody else's things and is to begin anew. */
export const openStorageOf = (userId: string, asked = askForKeptTexts()): Promise<boolean> =>
  openUserStorage(userId, isPersonal, asked);

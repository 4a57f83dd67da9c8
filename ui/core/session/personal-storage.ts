import { localStore } from "./page-storage";

const OWNER_KEY = "qor:storage-of";
const KEPT_KEY_PREFIX = "qor:kept-for:";
/** How the program looks is this machine's: it shows before anybody has signed in. */
const SHARED_KEYS = ["theme-mode", "theme-color", "qor:ui-mode", "qor:newlook-tweaks", OWNER_KEY];

const isPersonal = (key: string) => !SHARED_KEYS.includes(key) && !key.startsWith(KEPT_KEY_PREFIX);

function personalEntries(): [string, string][] {
  try {
    return Object.entries(localStorage).filter(([key]) => isPersonal(key));
  } catch {
    return [];
  }
}

function keptEntries(userId: string): [string, unknown][] {
  try {
    return Object.entries(JSON.parse(localStore.get(KEPT_KEY_PREFIX + userId) ?? "{}"));
  } catch {
    return [];
  }
}

/**
 * Puts away what the pages have stored for the user before (drafts, searches, pins), and brings back what this one left
 * here. True when somebody else's things had to go: what a page has read of them is then out of date.
 */
export function openStorageOf(userId: string): boolean {
  const before = localStore.get(OWNER_KEY);
  if (before === userId) return false;
  localStore.set(OWNER_KEY, userId);
  if (before === null) return false;
  const entries = personalEntries();
  for (const [key] of entries) localStore.set(key, null);
  if (entries.length) localStore.set(KEPT_KEY_PREFIX + before, JSON.stringify(Object.fromEntries(entries)));
  for (const [key, value] of keptEntries(userId)) if (typeof value === "string") localStore.set(key, value);
  localStore.set(KEPT_KEY_PREFIX + userId, null);
  return true;
}

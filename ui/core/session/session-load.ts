import { initAdminSession } from "./admin-session";
import { initAuth } from "./user-auth";

let begun: Promise<void> | null = null;
let isLoading = false;
const waiting: (() => void)[] = [];

async function load(): Promise<void> {
  isLoading = true;
  await Promise.allSettled([initAdminSession(), initAuth()]);
  isLoading = false;
  for (const action of waiting.splice(0)) action();
}

/** For a page that has something else to do before its screens load the session: the host answers meanwhile. */
export function beginSession(): void {
  begun = load();
}

/** Fetches the admin session and the user's session from the host, and goes on whatever comes of it. */
export function loadSession(): Promise<void> {
  const loading = begun ?? load();
  begun = null;
  return loading;
}

/** For what depends on who is signed in: at once, or in the order of arrival when the session is there. */
export function afterSessionLoad(action: () => void): void {
  if (isLoading) waiting.push(action);
  else action();
}

import { initAdminSession, initAuth } from "@core";

let loaded = false;
const waiting: (() => void)[] = [];

/** Fetches the admin session and the user's session from the host, and goes on whatever comes of it. */
export async function loadSession(): Promise<void> {
  await Promise.allSettled([initAdminSession(), initAuth()]);
  loaded = true;
  for (const action of waiting.splice(0)) action();
}

/** For what depends on who is signed in: at once, or in the order of arrival when the session is there. */
export function afterSessionLoad(action: () => void): void {
  if (loaded) action();
  else waiting.push(action);
}

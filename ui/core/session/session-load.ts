import { initAdminSession } from "./admin-session";
import { initAuth } from "./user-auth";

let loading: Promise<void> | null = null;
let isLoading = false;
const waiting: (() => void)[] = [];

async function load(): Promise<void> {
  isLoading = true;
  await Promise.allSettled([initAdminSession(), initAuth()]);
  isLoading = false;
  for (const action of waiting.splice(0)) action();
}

/** Fetches the admin session and the user's session from the host, once, and goes on whatever comes of it. */
export function loadSession(): Promise<void> {
  loading ??= load();
  return loading;
}

/** For what depends on who is signed in: at once, or in the order of arrival when the session is there. */
export function afterSessionLoad(action: () => void): void {
  if (isLoading) waiting.push(action);
  else action();
}

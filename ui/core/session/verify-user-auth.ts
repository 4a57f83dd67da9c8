import type { UserData } from "@shared/bridge";
import { stampAuthVerified } from "./auth-verified";
import { fetchWithTimeout } from "./fetch-with-timeout";
import {
  clearUserAuth,
  getTokenRole,
  getUserData,
  getUserToken,
  initAuth,
  refreshSession,
  setUserData,
  userHeaders,
} from "./user-auth";

const isUser = (value: unknown): value is UserData =>
  typeof value === "object" && value !== null && "id" in value && typeof value.id === "string";

/** Somebody may be waiting for the screen behind this, and no answer in time changes nothing. */
const PATIENCE_MS = 5_000;

/**
 * Whether the page may go on as signed in. Only a session that the engine calls invalid signs anybody out; a time-out or
 * a fault of the engine never does.
 */
export async function verifyUserAuth(): Promise<boolean> {
  if (!getUserToken() && !(await initAuth())) return false;
  const asked = getUserToken();
  try {
    const response = await fetchWithTimeout("/api/auth/me", {
      headers: userHeaders(),
      timeout: PATIENCE_MS,
      _noAuthRetry: true,
    });
    const body: unknown = response.ok ? await response.json() : null;
    // Somebody else may have signed in while the engine was thinking.
    if (getUserToken() !== asked) return getUserToken() !== null;
    if (response.ok) {
      if (typeof body === "object" && body !== null && "user" in body && isUser(body.user)) {
        const { id, role } = body.user;
        const claimed = getTokenRole();
        if (role && claimed && role !== claimed) {
          // Who is an administrator no more would be shown as one until the token ends.
          await refreshSession();
          if (getUserData()?.id !== id) return getUserToken() !== null;
        }
        setUserData(body.user);
      }
      stampAuthVerified();
      return true;
    }
    if (response.status === 401 && (await refreshSession()).invalid && getUserToken() === asked) clearUserAuth();
  } catch {
    // No answer says nothing about the session.
  }
  return getUserToken() !== null;
}

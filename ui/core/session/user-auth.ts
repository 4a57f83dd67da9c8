import type { AuthResult, RefreshResult, RendererAuth, UserData } from "@shared/bridge";
import { listenerSet } from "../listener-set";
import { adminProxy } from "./admin-proxy";
import { clearAuthVerified } from "./auth-verified";
import { bridge } from "./bridge";
import { askForKeptTexts, forgetSwitches } from "./kept-texts";
import { emptyWindowStore, openStorageOf } from "./page-storage";
import { decodeTokenRole } from "./token-claims";

/** The host keeps the session; a page holds token and user only as long as it lives. */
let token: string | null = null;
let user: UserData | null = null;
/** Of the session that ended last. The host may hold it for longer, since only a new sign-in replaces a dead one. */
let endedToken: string | null = null;
let refreshing: Promise<RefreshResult> | null = null;
let followsRenewals = false;

const NO_BRIDGE: AuthResult = { success: false, error: "Desktop API not available" };

export const getUserToken = (): string | null => token;
export const getUserData = (): UserData | null => user;
export const getTokenRole = (): string | null => token && decodeTokenRole(token);
export const isUserAdmin = (): boolean => user?.role === "admin" || getTokenRole() === "admin";
export const userHeaders = (): Record<string, string> => (token ? { Authorization: `Bearer ${token}` } : {});

export function setUserToken(next: string | null): void {
  token = next;
}

export function setUserData(next: UserData | null): void {
  user = next;
}

const cleared = listenerSet();
const signedIn = listenerSet();

/** Whatever is kept for one user registers here and empties itself, so that the next user never sees it. */
export const onUserAuthCleared = cleared.add;
/** Runs after each sign-in through the card, not when a kept session is restored. */
export const onUserSignedIn = signedIn.add;

async function hold(session: RendererAuth, texts?: ReturnType<typeof askForKeptTexts>): Promise<void> {
  // What this page has read for the user before stays in its memory, so it begins anew.
  if (session.user && (await openStorageOf(session.user.id, texts))) {
    emptyWindowStore();
    window.location.reload();
  }
  token = session.token;
  user = session.user;
  const subscribe = bridge()?.onTokenRefreshed;
  if (followsRenewals || !subscribe) return;
  followsRenewals = true;
  subscribe((renewed) => {
    token = renewed.token;
    if (renewed.user) user = renewed.user;
    console.log("[user] Token refreshed by main process");
  });
}

/** Takes over the session that the host holds, unless its token is the one that is not wanted. */
export async function initAuth(unwanted: string | null = null): Promise<boolean> {
  const asked = bridge()
    ?.getAuth?.()
    .catch(() => null);
  // Asked for together: while a page begins, each answer waits until it has a free moment.
  const texts = askForKeptTexts();
  const session = await asked;
  if (!session?.token || session.token === unwanted) return false;
  await hold(session, texts);
  return true;
}

async function askHostToRefresh(): Promise<RefreshResult> {
  try {
    const answer = await bridge()?.refreshToken?.();
    if (!answer?.ok) return { ok: false, invalid: answer?.invalid === true };
    const session = await bridge()?.getAuth?.();
    if (!session?.token) return { ok: false, invalid: false };
    await hold({ token: session.token, user: session.user ?? user });
    return { ok: true, invalid: false };
  } catch {
    return { ok: false, invalid: false };
  }
}

/** One refresh at a time: whoever asks while one runs gets its answer. `invalid`: the session is dead for good. */
export function refreshSession(): Promise<RefreshResult> {
  refreshing ??= askHostToRefresh().finally(() => {
    refreshing = null;
  });
  return refreshing;
}

export const refreshUserToken = async (): Promise<boolean> => (await refreshSession()).ok;

async function signIn(ask: (() => Promise<AuthResult>) | undefined): Promise<AuthResult> {
  if (!ask) return NO_BRIDGE;
  try {
    const result = await ask();
    if (result.success && result.token) {
      // A session that ended while the program was closed has left its user's things behind.
      clearUserAuth();
      forgetSwitches();
      await hold(result);
      await adminProxy.followHost();
      signedIn.tell();
    }
    return result;
  } catch (error) {
    return { success: false, error: error instanceof Error ? error.message : "" };
  }
}

export function loginUser(email: string, password: string): Promise<AuthResult> {
  const login = bridge()?.login;
  return signIn(login && (() => login(email, password)));
}

/** The host runs the sign-in in the browser and answers when it is done or has timed out. */
export const loginWithSlack = (): Promise<AuthResult> => signIn(bridge()?.slackLogin);

let joining = Promise.resolve(false);

/** Takes over a sign-in that ended after the page which had begun it was gone; once, however many tell of it. */
export function joinSignIn(): Promise<boolean> {
  const join = async () => {
    if (token || !(await initAuth(endedToken))) return false;
    await adminProxy.followHost();
    signedIn.tell();
    return true;
  };
  joining = joining.then(join, join);
  return joining;
}

export function clearUserAuth(): void {
  endedToken = token ?? endedToken;
  token = null;
  user = null;
  clearAuthVerified();
  cleared.tell();
}

/** Signs out here even when the host fails to; the caller then learns of the failure. False when the device can't forget the user. */
export async function logoutUser(): Promise<boolean> {
  try {
    return !(await bridge()?.logout?.())?.willReturn;
  } finally {
    clearUserAuth();
    emptyWindowStore();
  }
}

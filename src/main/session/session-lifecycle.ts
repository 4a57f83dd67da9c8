import type { LogoutResult, UserData } from "../../shared/bridge";
import { messageOf } from "../../shared/message-of";
import { desktop } from "../../shell";
import { endAllAtSignOut, endsAtSignOut } from "../boot/lifetimes";
import { ENGINE_URL } from "../egress/engine-url";
import { log } from "../egress/log";
import { initExecutionStreams } from "../realtime/exec-stream";
import { initWsManager, resetWsAuthState } from "../realtime/ws-manager";
import { clearUserAuth, getAuth, isOnlyInMemory, setAuth, whenWritten, writeKept } from "../store/local-store";
import type { GetMainWindow } from "../windows/main-window-rule";
import { destroyAllViews } from "../windows/view-registry";
import { clearToken, getToken } from "./admin-token";
import { currentUser } from "./app-identity-broker";
import { performLogoutWipe, sanitizeUid } from "./logout-hygiene";
import { currentSession, giveUpSignIn, nextSession } from "./session-counter";
import { markedSignOuts, markSignOut, unmarkSignOut } from "./sign-out-marks";
import { scheduleTokenRefresh } from "./token-refresh";

endsAtSignOut("windows", "boxes", () => desktop().leaveBoxes());

export interface NewSession {
  token: string;
  user: UserData | null;
}

/**
 * Both ways of signing in end here, so that a session is the same whichever way it was made. False when it was given up
 * before there was one.
 */
export async function persistSession(
  { token, user }: NewSession,
  getMainWindow: GetMainWindow,
  givenUp: AbortSignal,
): Promise<boolean> {
  await finishSignOuts();
  // Somebody may have been here whose session can't be read: the database was damaged, or the key ring is away.
  if (!currentUser()) await endStoredSession();
  // Asked again after each wait: two people may be signing in at once.
  while (!givenUp.aborted && isSomebodyElse(user)) await endStoredSession();
  if (givenUp.aborted) return false;

  nextSession();
  const session = currentSession();
  setAuth("jwt_token", token);
  setAuth("user_data", JSON.stringify(user));
  whenWritten(() => unmarkSignOut(sanitizeUid(user?.id)));
  resetWsAuthState();
  try {
    await initWsManager(token, ENGINE_URL, getMainWindow);
  } catch (error) {
    log.error("[ipc] WS init failed:", messageOf(error));
  }
  if (session !== currentSession()) return true;
  initExecutionStreams(token, ENGINE_URL);
  scheduleTokenRefresh(getMainWindow);
  return true;
}

/** The secret was typed by one person, and its rights are for nobody who comes after. */
async function dropAdminToken(): Promise<void> {
  const cleared = await clearToken();
  if (!cleared.ok) log.error("[ipc] The administrator's session did not end:", cleared.error);
}

/** Whoever signs out is not signed in again by a try that is still under way. */
export function endSession(): Promise<LogoutResult> {
  giveUpSignIn();
  return endStoredSession();
}

/** Ends all that acts for the signed-in user and wipes what their tools stored. What fails keeps nothing else from ending. */
async function endStoredSession(): Promise<LogoutResult> {
  nextSession();
  const uid = sanitizeUid(currentUser()?.id);
  const isMarked = markSignOut(uid);
  endAllAtSignOut();
  const { partitions, views } = await wipeSession(uid);
  await forgetPages();
  // The tools' storage may have made room.
  writeKept();
  const isHere = getAuth("jwt_token") !== null;
  const willReturn = isHere || (!isMarked && isOnlyInMemory() && !markSignOut(uid));
  return { ok: true, wiped: partitions, views, ...(willReturn && { willReturn }) };
}

/** What the browser stored of them; it does so only while a window is open. */
export const forgetPages = () =>
  desktop()
    .forgetPages()
    .catch((error) => log.warn("[ipc] The browser kept something of the pages:", messageOf(error)));

/**
 * Ends what earlier sign-outs left, because the program ended on the way or the disk was full. Nobody signs in before, and
 * no page is there yet when the program starts. False when there was nothing.
 */
export async function finishSignOuts(): Promise<boolean> {
  const left = markedSignOuts();
  for (const uid of left) await wipeSession(uid);
  if (!currentUser() && (await getToken())) await dropAdminToken();
  return left.length > 0;
}

async function wipeSession(uid: string): Promise<Awaited<ReturnType<typeof performLogoutWipe>>> {
  const user = currentUser();
  // Somebody else may have signed in before this could end.
  const isTheirs = !user || sanitizeUid(user.id) === uid;
  if (isTheirs) {
    try {
      clearUserAuth();
    } catch (error) {
      log.error("[ipc] The stored session did not end:", messageOf(error));
    }
    await dropAdminToken();
  }
  const wipe = await performLogoutWipe({
    uid,
    sessionFactory: (partition) => ({ clearStorageData: () => desktop().clearPartition(partition) }),
    destroyViews: destroyAllViews,
  });
  const left = wipe.partitions.filter((partition) => !partition.ok);
  if (left.length) log.warn("[ipc] Not wiped at sign-out:", left.map(({ partition }) => partition).join(", "));
  else if (!isTheirs || !getAuth("jwt_token")) whenWritten(() => unmarkSignOut(uid));
  return wipe;
}

function isSomebodyElse(user: UserData | null): boolean {
  const before = currentUser()?.id;
  return !!before && String(before) !== String(user?.id);
}

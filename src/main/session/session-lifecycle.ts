import type { UserData } from "../../shared/bridge";
import { messageOf } from "../../shared/message-of";
import { desktop } from "../../shell";
import { endAllAtSignOut } from "../boot/lifetimes";
import { ENGINE_URL } from "../egress/engine-url";
import { log } from "../egress/log";
import { initExecutionStreams } from "../realtime/exec-stream";
import { initWsManager, resetWsAuthState } from "../realtime/ws-manager";
import { clearUserAuth, setAuth } from "../store/local-store";
import type { GetMainWindow } from "../windows/main-window-rule";
import { destroyAllViews } from "../windows/view-registry";
import { clearToken } from "./admin-token";
import { currentUser } from "./app-identity-broker";
import { performLogoutWipe } from "./logout-hygiene";
import { currentSession, nextSession } from "./session-counter";
import { scheduleTokenRefresh } from "./token-refresh";

export interface NewSession {
  token: string;
  user: UserData | null;
}

/** Both ways of signing in end here, so that a session is the same whichever way it was made. */
export async function persistSession({ token, user }: NewSession, getMainWindow: GetMainWindow): Promise<void> {
  // Asked again after each wait: two people may be signing in at once.
  while (isSomebodyElse(user)) await endSession();
  if (!currentUser()) await dropAdminToken();

  nextSession();
  const session = currentSession();
  setAuth("jwt_token", token);
  setAuth("user_data", JSON.stringify(user));
  resetWsAuthState();
  try {
    await initWsManager(token, ENGINE_URL, getMainWindow);
  } catch (error) {
    log.error("[ipc] WS init failed:", messageOf(error));
  }
  if (session !== currentSession()) return;
  initExecutionStreams(token, ENGINE_URL);
  scheduleTokenRefresh(getMainWindow);
}

/** The secret was typed by one person, and its rights are for nobody who comes after. */
async function dropAdminToken(): Promise<void> {
  const cleared = await clearToken();
  if (!cleared.ok) log.error("[ipc] The administrator's session did not end:", cleared.error);
}

/** Ends all that acts for the signed-in user and wipes what their tools stored. */
export async function endSession() {
  nextSession();
  endAllAtSignOut();
  const uid = currentUser()?.id;
  clearUserAuth();
  await dropAdminToken();

  const wipe = await performLogoutWipe({
    uid,
    sessionFactory: (partition) => ({ clearStorageData: () => desktop().clearPartition(partition) }),
    destroyViews: destroyAllViews,
  });
  const left = wipe.partitions.filter((partition) => !partition.ok);
  if (left.length) log.warn("[ipc] Not wiped at sign-out:", left.map(({ partition }) => partition).join(", "));
  await desktop()
    .forgetPages()
    .catch((error) => log.warn("[ipc] The browser kept something of the pages:", messageOf(error)));
  return wipe;
}

function isSomebodyElse(user: UserData | null): boolean {
  const before = currentUser()?.id;
  return !!before && String(before) !== String(user?.id);
}

import type { UserData } from "../../shared/bridge";
import { messageOf } from "../../shared/message-of";
import { desktop } from "../../shell";
import { closeAllComputerViewers } from "../boot/awaited-modules";
import { ENGINE_URL } from "../egress/engine-url";
import { log } from "../egress/log";
import { closeApprovalsStream } from "../realtime/approvals-stream";
import { closeAllStreams, initExecutionStreams } from "../realtime/exec-stream";
import { disconnectAll, initWsManager, resetWsAuthState } from "../realtime/ws-manager";
import { clearIdentity, currentUser } from "../session/app-identity-broker";
import { performLogoutWipe } from "../session/logout-hygiene";
import { scheduleTokenRefresh, stopTokenRefresh } from "../session/token-refresh";
import { clearUserAuth, setAuth } from "../store/local-store";
import type { GetMainWindow } from "../windows/main-window-rule";
import { destroyAllViews } from "../windows/view-registry";
import { currentSession, nextSession } from "./session-counter";

export interface NewSession {
  token: string;
  user: UserData | null;
}

/** Both ways of signing in end here, so that a session is the same whichever way it was made. */
export async function persistSession({ token, user }: NewSession, getMainWindow: GetMainWindow): Promise<void> {
  // Asked again after each wait: two people may be signing in at once.
  while (isSomebodyElse(user)) await endSession();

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

/** Ends all that acts for the signed-in user and wipes what their tools stored. The admin token belongs to the machine and stays. */
export async function endSession() {
  nextSession();
  stopTokenRefresh();
  disconnectAll();
  resetWsAuthState();
  closeAllStreams();
  closeApprovalsStream();
  attempt(closeAllComputerViewers);
  const uid = currentUser()?.id;
  clearUserAuth();
  attempt(clearIdentity);

  const wipe = await performLogoutWipe({
    uid,
    sessionFactory: (partition) => ({ clearStorageData: () => desktop().clearPartition(partition) }),
    destroyViews: destroyAllViews,
  });
  const left = wipe.partitions.filter((partition) => !partition.ok);
  if (left.length) log.warn("[ipc] Not wiped at sign-out:", left.map(({ partition }) => partition).join(", "));
  await desktop()
    .clearCache()
    .catch((error) => log.warn("[ipc] The pages' cache was not cleared:", messageOf(error)));
  return wipe;
}

function isSomebodyElse(user: UserData | null): boolean {
  const before = currentUser()?.id;
  return !!before && String(before) !== String(user?.id);
}

/** A sign-out goes on past a part that was never set up or fails to end. */
function attempt(step: () => void): void {
  try {
    step();
  } catch (error) {
    log.warn("[ipc] A step of the sign-out failed:", messageOf(error));
  }
}

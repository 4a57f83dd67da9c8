import type { UserData } from "../../shared/bridge";
import { messageOf } from "../../shared/message-of";
import { desktop } from "../../shell";
import { clearIdentity, currentUser } from "../app-identity-broker";
import { closeApprovalsStream } from "../approvals-stream";
import { closeAllComputerViewers } from "../awaited-modules";
import { ENGINE_URL } from "../engine-url";
import { closeAllStreams, initExecutionStreams } from "../exec-stream";
import { clearUserAuth, setAuth } from "../local-store";
import { log } from "../log";
import { performLogoutWipe } from "../logout-hygiene";
import type { GetMainWindow } from "../main-window-rule";
import { scheduleTokenRefresh, stopTokenRefresh } from "../token-refresh";
import { destroyAllViews } from "../view-registry";
import { disconnectAll, initWsManager, resetWsAuthState } from "../ws-manager";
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

import type { HandlerRegistry } from "../../shell";
import { registerCodeSessionIpc } from "../code/code-session-ipc";
import { registerCodeWorkspaceIpc } from "../code/code-workspace-ipc";
import { drainPendingDeepLink } from "../links/deep-links";
import { setAuthRefreshHandler } from "../realtime/ws-manager";
import { registerConnectionsIpc } from "../session/connections-flow";
import { refreshToken } from "../session/token-refresh";
import type { GetMainWindow } from "../windows/main-window-rule";
import { answerPages } from "./answer-pages";
import { registerChannelsIpc } from "./channels";
import { handBearerToShell } from "./crewline-bearer";
import { registerKeptTextsIpc } from "./kept-texts";
import { registerNotificationsIpc } from "./notifications";
import { registerPrivilegedIpc } from "./privileged";
import { registerSessionIpc } from "./session";

export { getActiveChannel } from "../realtime/active-channel";
export { refreshToken, scheduleTokenRefresh } from "../session/token-refresh";
export type { GetMainWindow } from "../windows/main-window-rule";
export { handleSlackCallback } from "./slack-sign-in";

/** Registers the pages' way in: sign-in, channels, notifications and everything that needs a credential of the host. */
export function setupIpc(registry: HandlerRegistry, getMainWindow: GetMainWindow): void {
  // A socket ticket that the engine refuses thereby shares the renewal that the schedule uses.
  setAuthRefreshHandler(() => refreshToken(getMainWindow));

  registerSessionIpc(registry, getMainWindow);
  registerPrivilegedIpc(registry, getMainWindow);
  registerChannelsIpc(registry, getMainWindow);
  registerNotificationsIpc(registry);
  registerKeptTextsIpc(registry);
  answerPages(registry)("deepLinkReady", () => ({ ok: true, drained: drainPendingDeepLink() }));
  registerConnectionsIpc(registry, getMainWindow);
  registerCodeWorkspaceIpc(registry, getMainWindow);
  registerCodeSessionIpc(registry, getMainWindow);
  void handBearerToShell();
}

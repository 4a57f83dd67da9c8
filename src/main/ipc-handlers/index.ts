import type { HandlerRegistry } from "../../shell";
import { registerConnectionsIpc } from "../connections-flow";
import { drainPendingDeepLink } from "../deep-links";
import type { GetMainWindow } from "../main-window-rule";
import { refreshToken } from "../token-refresh";
import { setAuthRefreshHandler } from "../ws-manager";
import { registerChannelsIpc } from "./channels";
import { handBearerToShell } from "./crewline-bearer";
import { registerNotificationsIpc } from "./notifications";
import { registerPrivilegedIpc } from "./privileged";
import { registerSessionIpc } from "./session";

export type { GetMainWindow } from "../main-window-rule";
export { refreshToken, scheduleTokenRefresh } from "../token-refresh";
export { getActiveChannel } from "./active-channel";
export { handleSlackCallback } from "./slack-sign-in";

/** Registers the pages' way in: sign-in, channels, notifications and everything that needs a credential of the host. */
export function setupIpc(registry: HandlerRegistry, getMainWindow: GetMainWindow): void {
  // A socket ticket that the engine refuses thereby shares the renewal that the schedule uses.
  setAuthRefreshHandler(() => refreshToken(getMainWindow));

  registerSessionIpc(registry, getMainWindow);
  registerPrivilegedIpc(registry, getMainWindow);
  registerChannelsIpc(registry, getMainWindow);
  registerNotificationsIpc(registry);
  registry.handle("qor:deep-link-ready", () => ({ ok: true, drained: drainPendingDeepLink() }));
  registerConnectionsIpc(registry, getMainWindow);
  void handBearerToShell();
}

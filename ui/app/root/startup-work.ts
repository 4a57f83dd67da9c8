import { routeConnectionsEvents } from "@core";
import { announceWaitingApprovals } from "../../agents";
import {
  appTokens,
  hestomarAutoReconnect,
  migrateLegacyAppTokens,
  refreshEnabledApps,
  watchHestomarTunnel,
} from "../../apps";
import { channelOnScreen } from "../../channels";
import { type AppTokenDeps, materializeLegacyAppTokens } from "./legacy-app-tokens";

/** What the other groups of pages do as long as a window is open. The main tree starts what is named here. */
export interface StartupWork {
  hestomarAutoReconnect?: () => Promise<unknown>;
  watchHestomarTunnel?: () => () => void;
  announceWaitingApprovals?: () => () => void;
  /** True when the registry was filled from the engine's answer. */
  refreshEnabledApps?: () => Promise<boolean>;
  migrateLegacyAppTokens?: () => Promise<unknown>;
  appTokens?: AppTokenDeps;
  routeConnectionsEvents?: (navigate: (route: string) => void) => () => void;
}

const isInSight = (slug: string) =>
  document.visibilityState === "visible" && document.hasFocus() && channelOnScreen() === slug;

export const startupWork: StartupWork = {
  hestomarAutoReconnect,
  watchHestomarTunnel,
  announceWaitingApprovals: () => announceWaitingApprovals(isInSight),
  refreshEnabledApps,
  migrateLegacyAppTokens,
  appTokens,
  routeConnectionsEvents,
};

/**
 * Syncs the installed apps. Tokens of earlier versions are taken over once a page, and only after a sync that reached the
 * engine: until then the list of apps is not complete.
 */
export function createAppsSync(work: StartupWork): () => Promise<void> {
  let legacyDone = false;
  return async () => {
    try {
      if (!(await work.refreshEnabledApps?.()) || legacyDone) return;
      legacyDone = true;
      await work.migrateLegacyAppTokens?.();
      if (work.appTokens) await materializeLegacyAppTokens(work.appTokens);
    } catch {
      // The next sync comes by itself; none of this may disturb the start.
    }
  };
}

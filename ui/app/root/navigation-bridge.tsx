import { bridge, goTo } from "@core";
import { useEffect } from "react";
import { followMessageAnchors } from "./message-anchor";
import { followNavigationPushes } from "./navigation-pushes";
import { startupWork } from "./startup-work";

/** Draws nothing. Once it listens, the host delivers the link that may have started the program. */
export function NavigationBridge() {
  useEffect(() => {
    const stopAnchors = followMessageAnchors();
    const qor = bridge();
    if (!qor) return stopAnchors;
    const stopPushes = followNavigationPushes(qor);
    const stopConnections = startupWork.routeConnectionsEvents?.(goTo);
    qor.deepLinkReady?.().catch(() => {});
    return () => {
      stopAnchors();
      stopPushes();
      stopConnections?.();
    };
  }, []);
  return null;
}

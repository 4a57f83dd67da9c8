import type { PagePolicy } from "../../shell";
import { ENGINE_URL } from "../egress/engine-url";
import {
  isAllowedSubframeNavigation,
  isTrustedRendererUrl,
  shouldGrantRendererPermission,
} from "../egress/mcp-app-security";
import { isWebUrl, rendererContext } from "../store/app-settings";

/**
 * The rules of every window whose pages hold the bridge: they never leave the application's own page, open no window
 * and may only write texts to the clipboard. A web address that they asked for goes to `openInBrowser`.
 */
export function appPagePolicy(openInBrowser: (url: string) => void): PagePolicy {
  const openWebUrl = (url: string) => {
    if (isWebUrl(url)) openInBrowser(url);
  };
  return {
    allowNavigation({ url, isMainFrame }) {
      const context = rendererContext();
      if (!isMainFrame) return isAllowedSubframeNavigation(url, context);
      return isTrustedRendererUrl(url, context.devServerUrl, context.productionEntryUrl);
    },
    onPopup: openWebUrl,
    onNavigationRefused: openWebUrl,
    service: ENGINE_URL,
    // The browser knows one answer for all windows of the profile, so they may not differ.
    allowPermission: (request) => shouldGrantRendererPermission({ ...request, ...rendererContext() }),
  };
}

import type { PagePolicy } from "../shell";
import { isWebUrl, rendererContext } from "./app-settings";
import { isAllowedSubframeNavigation, isTrustedRendererUrl } from "./mcp-app-security";

/**
 * The rules of every window whose pages hold the bridge: they never leave the application's own page, open no window
 * and hold no browser permission. A web address that they asked for goes to `openInBrowser`.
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
    allowPermission: () => false,
  };
}

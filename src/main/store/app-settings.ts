import { join } from "node:path";
import { pathToFileURL } from "node:url";
import { PRODUCTION_RELEASES_URL } from "../../shared/origins";
import { desktop } from "../../shell";
import { ENGINE_URL, isPackagedApp } from "../egress/engine-url";

/** The release list. The local engine stands in for it while the client runs from its source. */
export const RELEASES_PAGE_URL = isPackagedApp() ? PRODUCTION_RELEASES_URL : `${ENGINE_URL}/releases`;

export const APP_USER_MODEL_ID = "com.tamberlyn.desktop";

export function assetPath(name: string): string {
  return join(desktop().app.folder("appRoot"), "assets", name);
}

export function rendererEntryPath(): string {
  return join(desktop().app.folder("appRoot"), "dist", "pages", "index.html");
}

/** The page server of development; a packaged build never has one. */
export function devServerUrl(): string | undefined {
  if (desktop().app.isPackaged) return undefined;
  return process.env.QOR_PAGES_URL || undefined;
}

/** What counts as the application's own page, as the navigation and permission rules take it. */
export function rendererContext(): { devServerUrl?: string; productionEntryUrl: string } {
  return { devServerUrl: devServerUrl(), productionEntryUrl: pathToFileURL(rendererEntryPath()).href };
}

export function isWebUrl(url: string): boolean {
  return /^https?:\/\//i.test(url);
}

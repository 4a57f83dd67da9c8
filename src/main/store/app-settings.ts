import { join } from "node:path";
import { pathToFileURL } from "node:url";
import { desktop } from "../../shell";

/** The public release list. There is no hosted one yet, so the address lies under the reserved ending ".example". */
export const RELEASES_PAGE_URL = "https://releases.tamberlyn.example/desktop";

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

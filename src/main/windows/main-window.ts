import { existsSync } from "node:fs";
import { pathToFileURL } from "node:url";
import { messageOf } from "../../shared/message-of";
import { desktop, type ShellWindow } from "../../shell";
import { bestEffort } from "../best-effort";
import { getBootMetrics } from "../boot/boot-metrics";
import { endsAtQuit } from "../boot/lifetimes";
import { loadUrl } from "../egress/egress";
import { log } from "../egress/log";
import { openExternalConfirmed } from "../links/external-link-guard";
import { assertMigrationSettled } from "../session/admin-token";
import { assetPath, devServerUrl, rendererEntryPath } from "../store/app-settings";
import { appPagePolicy } from "./main-window-policy";
import { TITLEBAR, WINDOW_BG } from "./theme-chrome";
import { currentChromeKey } from "./theme-chrome-mode";
import { applyPopoverTheme } from "./tray-popover";

let mainWindow: ShellWindow | null = null;

export const getMainWindow = (): ShellWindow | null => mainWindow;

function windowIcon(): string {
  const icon = assetPath("icon.ico");
  return process.platform === "win32" && existsSync(icon) ? icon : assetPath("icon.png");
}

/** Closing the window only hides it: the shell keeps it until the application quits. */
export function createWindow({ onFocus }: { onFocus: () => void }): ShellWindow {
  assertMigrationSettled();
  const icon = windowIcon();
  log.info("[qor-desktop] Using icon:", icon);
  const chromeKey = currentChromeKey();
  const window = desktop().createWindow({
    kind: "main",
    title: "Tamberlyn",
    width: 1200,
    height: 800,
    minWidth: 800,
    minHeight: 600,
    backgroundColor: WINDOW_BG[chromeKey],
    icon,
    bridge: true,
    policy: appPagePolicy((url) => void openExternalConfirmed(window, url)),
  });
  mainWindow = window;
  bestEffort(() => window.setTitleBarOverlay(TITLEBAR[chromeKey]));
  const { mark } = getBootMetrics();
  mark("window-created");

  const stopWaiting = window.on("ready-to-show", () => {
    stopWaiting();
    window.show();
    mark("window-shown");
  });
  window.on("loaded", () => mark("did-finish-load"));
  window.on("focus", () => {
    window.flashFrame(false);
    onFocus();
  });
  window.on("console", ({ level, message, source, line }) => {
    if (level >= 2) log.info(`[renderer:${level}] ${message} (${source}:${line})`);
  });
  window.on("load-failed", ({ code, description, url }) => {
    log.error("[qor-desktop] Failed to load:", code, description, url);
  });
  void loadPages(window);
  return window;
}

async function loadPages(window: ShellWindow): Promise<void> {
  const devServer = devServerUrl();
  const entry = rendererEntryPath();
  try {
    if (devServer) {
      await loadUrl(window, devServer);
      window.openDevTools();
    } else {
      log.info("[qor-desktop] Loading:", entry, "exists:", existsSync(entry));
      await loadUrl(window, pathToFileURL(entry).href);
    }
  } catch (error) {
    log.error("[qor-desktop] loadFile failed:", messageOf(error));
  }
}

/** Paints in the theme mode what the pages cannot paint themselves. */
export function applyThemeChrome(): void {
  const window = mainWindow;
  if (!window || window.isDestroyed()) return;
  const key = currentChromeKey();
  bestEffort(() => window.setTitleBarOverlay(TITLEBAR[key]));
  bestEffort(() => window.setBackgroundColor(WINDOW_BG[key]));
  bestEffort(() => applyPopoverTheme(key));
}

export function registerHotkeys(): void {
  const { shortcuts } = desktop();
  endsAtQuit("shortcuts", "global shortcuts", () => shortcuts.unregisterAll());
  shortcuts.register("CommandOrControl+Shift+A", () => {
    const window = mainWindow;
    if (!window || window.isDestroyed()) return;
    if (window.isVisible() && window.isFocused()) {
      window.hide();
      return;
    }
    window.show();
    window.focus();
  });
}

import { desktop, type MenuItem, type ShellWindow, type Tray } from "../../shell";
import { bestEffort } from "../best-effort";
import { endsAtQuit } from "../boot/lifetimes";
import { ENGINE_URL } from "../egress/engine-url";
import { openAddress } from "../links/open-address";
import { assetPath, RELEASES_PAGE_URL } from "../store/app-settings";
import { checkForUpdatesFromMenu } from "../updates/app-menu-update-check";
import { mainAppWindow } from "./main-app-window";
import { togglePopover } from "./tray-popover";

let tray: Tray | null = null;

export function createTray(mainWindow: ShellWindow | null): Tray {
  const created = desktop().createTray(assetPath("tray-icon.png"));
  tray = created;
  endsAtQuit("windows", "tray", destroyTray);
  created.setToolTip("Tamberlyn");
  updateTrayMenu(mainWindow, 0);
  created.onClick(() => {
    try {
      togglePopover(created);
    } catch {
      // Without a popover the icon still leads back to the application.
      const window = mainAppWindow();
      if (window?.isVisible()) window.focus();
      else window?.show();
    }
  });
  return created;
}

export function updateTrayMenu(mainWindow: ShellWindow | null, totalUnread: number): void {
  tray?.setMenu(trayMenu(mainWindow, totalUnread));
}

function trayMenu(mainWindow: ShellWindow | null, totalUnread: number): MenuItem[] {
  const { app } = desktop();
  return [
    { label: `Tamberlyn — ${totalUnread > 0 ? `${totalUnread} unread` : "No unread"}`, enabled: false },
    { type: "separator" },
    {
      label: "Show Dashboard",
      click() {
        if (!mainWindow || mainWindow.isDestroyed()) return;
        mainWindow.show();
        mainWindow.focus();
      },
    },
    { label: "Open Web UI", click: () => void openAddress(ENGINE_URL) },
    { type: "separator" },
    { label: "Check for Updates…", click: () => void checkForUpdatesFromMenu() },
    { label: "View Changelog", click: () => void openAddress(RELEASES_PAGE_URL) },
    { label: `v${app.version}`, enabled: false },
    { type: "separator" },
    { label: "Quit", click: () => app.quit() },
  ];
}

export function updateTrayBadge(totalUnread: number): void {
  if (!tray) return;
  const hasUnread = totalUnread > 0;
  tray.setTitle(hasUnread ? ` ${totalUnread}` : "");
  bestEffort(() => tray?.setImage(assetPath(hasUnread ? "tray-icon-unread.png" : "tray-icon.png")));
  updateTrayMenu(mainAppWindow(), totalUnread);
}

export function destroyTray(): void {
  tray?.destroy();
  tray = null;
}

import { isNewerVersion } from "../../shared/newer-version";
import { desktop, type MessageBoxOptions } from "../../shell";
import { failureSentence } from "../egress/failure-sentence";
import { openMenuLink } from "../links/app-menu-link";
import { RELEASES_PAGE_URL } from "../store/app-settings";
import { mainAppWindow } from "../windows/main-app-window";
import { downloadUpdate } from "./auto-updater";

export async function checkForUpdatesFromMenu(): Promise<void> {
  const { app, updates } = desktop();
  const ask = (box: MessageBoxOptions) => {
    const window = mainAppWindow();
    // Whoever asked in the tray may have it on the taskbar or below other windows.
    if (window?.isVisible()) window.focus();
    return desktop().showMessageBox(box, window);
  };
  try {
    updates.autoDownload = false;
    const latest = (await updates.checkForUpdates())?.version;
    if (!latest || !isNewerVersion(latest, app.version)) {
      const message = `Tamberlyn v${app.version} is the latest version.`;
      await ask({ type: "info", title: "Up to date", message, buttons: ["OK"] });
      return;
    }
    const choice = await ask({
      type: "info",
      title: "Update available",
      message: `Tamberlyn v${latest} is available.`,
      detail: `You're on v${app.version}. Download and install now?`,
      buttons: ["Download", "View Changelog", "Later"],
      defaultId: 0,
      cancelId: 2,
    });
    if (choice === 0) downloadUpdate();
    if (choice === 1) await openMenuLink(`${RELEASES_PAGE_URL}/tag/v${latest}`);
  } catch (error) {
    await ask({
      type: "error",
      title: "Update check failed",
      message: "Couldn't check for updates.",
      detail: failureSentence(error),
      buttons: ["OK"],
    });
  }
}

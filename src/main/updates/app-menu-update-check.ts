/*
 * Asks the update client for the newest release when the user wants to know, and shows the outcome
 * in a box over the main window: up to date, available with a choice, or failed. A chosen download
 * goes through downloadUpdate, so that the install gate hears of it before the client begins.
 */
import { isNewerVersion } from "../../shared/newer-version";
import { desktop, type MessageBoxOptions } from "../../shell";
import { failureSentence } from "../egress/failure-sentence";
import { openAddress } from "../links/open-address";
import { RELEASES_PAGE_URL } from "../store/app-settings";
import { askOver, mainAppWindow } from "../windows/main-app-window";
import { downloadUpdate } from "./auto-updater";

export async function checkForUpdatesFromMenu(): Promise<void> {
  const { app, updates } = desktop();
  const ask = (box: MessageBoxOptions) => askOver(mainAppWindow(), box);
  try {
    updates.autoDownload = false;
    const latest = (await updates.checkForUpdates())?.version;
    // A check that yields no version ends here as well, just as an older one does, such as 1.4.9
    // while 1.5.0 runs.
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
    // Not awaited, because progress and failure are told by the updater's events. "Later" is
    // button 2 and matches neither line.
    if (choice === 0) downloadUpdate();
    if (choice === 1) await openAddress(`${RELEASES_PAGE_URL}/tag/v${latest}`);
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

import { desktop, type MenuItem } from "../../shell";
import { ENGINE_URL } from "../egress/engine-url";
import { openAddress } from "../links/open-address";
import { RELEASES_PAGE_URL } from "../store/app-settings";
import { checkForUpdatesFromMenu } from "../updates/app-menu-update-check";
import { getMainWindow } from "./main-window";

const separator: MenuItem = { type: "separator" };

export function setupAppMenu(): void {
  desktop().setApplicationMenu([
    {
      label: "File",
      submenu: [
        { label: "Check for Updates…", click: () => void checkForUpdatesFromMenu() },
        separator,
        { role: "quit" },
      ],
    },
    {
      label: "Edit",
      submenu: [
        { role: "undo" },
        { role: "redo" },
        separator,
        { role: "cut" },
        { role: "copy" },
        { role: "paste" },
        { role: "selectAll" },
      ],
    },
    {
      label: "View",
      submenu: [
        { role: "reload" },
        { role: "forceReload" },
        { role: "toggleDevTools" },
        separator,
        { role: "resetZoom" },
        { role: "zoomIn" },
        { role: "zoomOut" },
        separator,
        { role: "togglefullscreen" },
      ],
    },
    { label: "Window", submenu: [{ role: "minimize" }, { role: "close" }] },
    {
      label: "Help",
      submenu: [
        { label: "View Changelog", click: () => void openAddress(RELEASES_PAGE_URL) },
        { label: "Download Latest Installer", click: () => void openAddress(`${RELEASES_PAGE_URL}/latest`) },
        separator,
        { label: "Open Web UI", click: () => void openAddress(ENGINE_URL) },
        separator,
        { label: `About Tamberlyn v${desktop().app.version}`, click: showAbout },
      ],
    },
  ]);
}

function showAbout(): void {
  const { version, componentVersions } = desktop().app;
  const detail = [
    `Version: ${version}`,
    `Shell: ${componentVersions.shell}`,
    `Node.js: ${componentVersions.runtime}`,
    `Browser: ${componentVersions.browser}`,
  ].join("\n");
  const box = {
    type: "info" as const,
    title: "About Tamberlyn",
    message: "Tamberlyn Desktop",
    detail,
    buttons: ["OK"],
  };
  void desktop().showMessageBox(box, getMainWindow());
}

/*
 * Carries out a menu entry by its role on the window it was chosen in. Quitting is handled apart,
 * because it needs no window; the other roles go through one table of actions. Editing roles reach
 * the browser as commands on a key event, the rest call the window's own methods or reload its
 * page.
 */
import type { Protocol } from "puppeteer-core";
import { letFail } from "../browser/live-page";
import type { MenuItem } from "../types";
import type { DesktopWindow } from "./desktop-window";

type Role = NonNullable<MenuItem["role"]>;

/** The browser runs an editing command along with a key event; the key itself stands for nothing. */
function edit(window: DesktopWindow, command: string): void {
  const event: Protocol.Input.DispatchKeyEventRequest = {
    type: "rawKeyDown",
    key: "Unidentified",
    commands: [command],
  };
  // A window that is not open has no session, so the command is dropped.
  if (window.opened) letFail(window.opened.live.session.send("Input.dispatchKeyEvent", event));
}

async function reload(window: DesktopWindow, ignoreCache: boolean): Promise<void> {
  // Awaited so that this is over before the page is reloaded; a window that is not open skips only
  // the wait.
  await window.opened?.live.finishWork();
  window.page.reload({ ignoreCache });
}

/** What the standard entries of menus do with the window that they were chosen in. */
const ACTIONS: { [role in Exclude<Role, "quit">]: (window: DesktopWindow) => void } = {
  undo: (window) => edit(window, "undo"),
  redo: (window) => edit(window, "redo"),
  cut: (window) => edit(window, "cut"),
  copy: (window) => edit(window, "copy"),
  paste: (window) => edit(window, "paste"),
  selectAll: (window) => edit(window, "selectAll"),
  reload: (window) => letFail(reload(window, false)),
  forceReload: (window) => letFail(reload(window, true)),
  toggleDevTools: (window) => window.openDevTools(),
  resetZoom: (window) => window.zoom(0),
  zoomIn: (window) => window.zoom(1),
  zoomOut: (window) => window.zoom(-1),
  togglefullscreen: (window) => letFail(window.toggleFullScreen()),
  minimize: (window) => window.minimize(),
  close: (window) => window.hide(),
};

/**
 * Without a window, a role other than quit does nothing.
 */
export function runRole(role: Role, window: DesktopWindow | null, quit: () => void): void {
  if (role === "quit") quit();
  else if (window) ACTIONS[role](window);
}

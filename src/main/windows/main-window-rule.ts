import type { RequestEvent, ShellWindow } from "../../shell";

export type GetMainWindow = () => ShellWindow | null | undefined;

/** The main window, unless it is gone for good. */
export function liveMainWindow(getMainWindow: GetMainWindow): ShellWindow | null {
  const window = getMainWindow();
  return window && !window.isDestroyed() ? window : null;
}

/** The tray popover and the chat widgets show the same pages with the same bridge, so only the sender's identity counts. */
export function isFromMainWindow(event: RequestEvent, getMainWindow: GetMainWindow): boolean {
  return event.page === liveMainWindow(getMainWindow)?.page;
}

export function assertTrustedAdminRenderer(event: RequestEvent, getMainWindow: GetMainWindow): void {
  if (!isFromMainWindow(event, getMainWindow)) throw new Error("Admin IPC is restricted to the main renderer");
}

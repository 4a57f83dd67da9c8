import type { RequestEvent, ShellWindow } from "../../shell";

export type GetMainWindow = () => ShellWindow | null | undefined;

/** The main window, unless it is gone for good. */
export function liveMainWindow(getMainWindow: GetMainWindow): ShellWindow | null {
  const window = getMainWindow();
  return window && !window.isDestroyed() ? window : null;
}

/** The tray popover and the chat widgets show the same pages with the same bridge, so only the sender's identity counts. */
function isFromMainWindow(event: RequestEvent, getMainWindow: GetMainWindow): boolean {
  return event.page === liveMainWindow(getMainWindow)?.page;
}

/** For requests that only the main window may make: what any other page is answered, and undefined for the main window. */
export function refuseOthers(getMainWindow: GetMainWindow, refusal: unknown): (event: RequestEvent) => unknown {
  return (event) => (isFromMainWindow(event, getMainWindow) ? undefined : refusal);
}

export function assertTrustedAdminRenderer(event: RequestEvent, getMainWindow: GetMainWindow): void {
  if (!isFromMainWindow(event, getMainWindow)) throw new Error("Admin IPC is restricted to the main renderer");
}

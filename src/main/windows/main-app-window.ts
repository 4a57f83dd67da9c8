import { desktop, type MessageBoxOptions, type ShellWindow } from "../../shell";

/** The window that hosts the navigation listeners, wherever the tray popover stands in the list. */
export function mainAppWindow(): ShellWindow | null {
  const live = desktop()
    .windows()
    .filter((window) => !window.isDestroyed());
  return live.find((window) => window.kind === "main") ?? live[0] ?? null;
}

export function focusMainWindow(): void {
  const window = mainAppWindow();
  if (!window) return;
  if (window.isMinimized()) window.restore();
  window.show();
  window.focus();
}

/** Whoever has chosen something in the tray may have the window on the taskbar or below others. */
export function askOver(window: ShellWindow | null, box: MessageBoxOptions): Promise<number> {
  if (window?.isVisible()) window.focus();
  return desktop().showMessageBox(box, window);
}

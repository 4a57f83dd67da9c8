// The window; its page is `ui/app/root/tray-popover.tsx`.
import { messageOf } from "../../shared/message-of";
import { desktop, type Rect, type ShellWindow, type Tray } from "../../shell";
import { bestEffort } from "../best-effort";
import { endsAtQuit, endsAtSignOut } from "../boot/lifetimes";
import { loadUrl } from "../egress/egress";
import { log } from "../egress/log";
import { openExternalGuarded } from "../links/external-link-guard";
import { devServerUrl, rendererContext } from "../store/app-settings";
import { appPagePolicy } from "./main-window-policy";
import { type ChromeKey, TITLEBAR } from "./theme-chrome";
import { currentChromeKey } from "./theme-chrome-mode";

const WIDTH = 360;
const HEIGHT = 480;

/**
 * Pressing the mouse on the tray icon takes the focus, which hides the popover before the click arrives. A click this
 * soon after is the one that was meant to close it.
 */
const CLOSING_CLICK_MS = 300;

/** On a busy machine the focus comes and goes while the window opens. Nobody has turned elsewhere that soon. */
const OPENING_MS = 500;

/** Set once the popover may be used; a window that was destroyed is then made anew on the next click. */
let popover: ShellWindow | null = null;
let hiddenByBlurAt = Number.NEGATIVE_INFINITY;
let openedAt = Number.NEGATIVE_INFINITY;

export const getPopover = (): ShellWindow | null => (popover?.isDestroyed() ? null : popover);

export function createPopover(tray: Tray): ShellWindow {
  const live = getPopover();
  if (live) {
    togglePopover(tray);
    return live;
  }
  popover = openHidden();
  endsAtQuit("windows", "popover", destroyPopover);
  endsAtSignOut("windows", "popover", emptyPopover);
  return popover;
}

/** Its page lives on hidden, and would first show the channels of a session that is over. */
export const emptyPopover = (): void => getPopover()?.page.reload();

function openHidden(): ShellWindow {
  const isMac = process.platform === "darwin";
  const window = desktop().createWindow({
    kind: "popover",
    title: "Tamberlyn",
    width: WIDTH,
    height: HEIGHT,
    // A transparent window shows the system's own popover material.
    backgroundColor: isMac ? "#00000000" : TITLEBAR[currentChromeKey()].color,
    bridge: true,
    policy: appPagePolicy((url) => void openExternalGuarded(url)),
    frameless: true,
    resizable: false,
    alwaysOnTop: true,
    skipTaskbar: true,
  });
  window.on("blur", () => {
    if (!window.isVisible()) return;
    if (performance.now() - openedAt < OPENING_MS) return window.focus();
    window.hide();
    hiddenByBlurAt = performance.now();
  });
  void loadPopover(window);
  return window;
}

async function loadPopover(window: ShellWindow): Promise<void> {
  try {
    await loadUrl(window, `${devServerUrl() ?? rendererContext().productionEntryUrl}#popover`);
  } catch (error) {
    log.warn("[qor-desktop] The tray popover did not load:", messageOf(error));
  }
}

export function togglePopover(tray: Tray): void {
  if (!popover) return;
  if (popover.isDestroyed()) popover = openHidden();
  else if (popover.isVisible()) {
    popover.hide();
    return;
  } else if (performance.now() - hiddenByBlurAt < CLOSING_CLICK_MS) return;

  const icon = tray.bounds();
  const { width, height } = popover.bounds();
  popover.setBounds(popoverPlace(icon, { width, height }, desktop().workAreaAt(icon), process.platform));
  openedAt = performance.now();
  popover.show();
  popover.focus();
}

/** Centred on the icon: below a menu bar, above a taskbar, and always within the screen. */
export function popoverPlace(
  icon: Rect,
  size: { width: number; height: number },
  workArea: Rect,
  platform: NodeJS.Platform,
): { x: number; y: number } {
  const x = Math.round(icon.x + icon.width / 2 - size.width / 2);
  const y = Math.round(platform === "darwin" ? icon.y + icon.height : icon.y - size.height);
  return {
    x: Math.max(workArea.x, Math.min(x, workArea.x + workArea.width - size.width)),
    y: Math.max(workArea.y, Math.min(y, workArea.y + workArea.height - size.height)),
  };
}

export function applyPopoverTheme(key: ChromeKey): void {
  if (process.platform === "darwin") return;
  bestEffort(() => getPopover()?.setBackgroundColor(TITLEBAR[key].color));
}

export function destroyPopover(): void {
  getPopover()?.destroy();
  popover = null;
}

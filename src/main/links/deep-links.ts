import { resolve } from "node:path";
import type { ShellApp, ShellWindow } from "../../shell";
import { sendToRenderer } from "../egress/egress";
import { log } from "../egress/log";
import { handleSlackCallback } from "../ipc-handlers/slack-sign-in";
import { handleConnectionsLink } from "../session/connections-flow";
import { type GetMainWindow, liveMainWindow } from "../windows/main-window-rule";
import { parseConnectionsDeepLink } from "./connections-link";
import { NAVIGATION_LINKS } from "./deep-links-navigation";

/**
 * Every `qor://` address comes in here. Anything on the machine can open one, so it is checked before a page hears of it,
 * and it is never logged: it may carry a credential.
 */

const SCHEME = "qor";

/** The latest link that found no page to take it. */
let pendingUrl: string | null = null;
let getMainWindowRef: GetMainWindow | null = null;

type DeepLinkApp = Pick<ShellApp, "isPackaged" | "setAsProtocolClient" | "takeEarlyOpenUrl" | "on">;

export function setupDeepLinks(
  app: DeepLinkApp,
  getMainWindow: GetMainWindow,
  { registerProtocol = true }: { registerProtocol?: boolean } = {},
): void {
  getMainWindowRef = getMainWindow;
  if (registerProtocol) registerScheme(app);

  app.on("open-url", (url) => handleDeepLink(url, getMainWindow));
  // On Windows and Linux a click on a link starts the program a second time; this one gets its command line.
  app.on("second-instance", (argv) => {
    const url = deepLinkIn(argv);
    if (url) handleDeepLink(url, getMainWindow);
    const window = liveMainWindow(getMainWindow);
    if (window) bringForward(window);
  });

  // The link that started the program, unless another has come since: no page listens yet.
  pendingUrl ??= app.takeEarlyOpenUrl() ?? deepLinkIn(process.argv) ?? null;
}

/** Keeps the link of a launch that comes while this one still starts, which can take as long as a key ring stays locked. */
export function holdEarlyLink(argv: string[]): void {
  if (!getMainWindowRef) pendingUrl = deepLinkIn(argv) ?? pendingUrl;
}

/** The link that a launch brings along. */
export const deepLinkIn = (argv: string[]): string | undefined =>
  argv.find((argument) => argument.startsWith(`${SCHEME}://`));

function registerScheme(app: DeepLinkApp): void {
  if (app.isPackaged) {
    app.setAsProtocolClient(SCHEME);
    return;
  }
  const script = process.argv[1];
  if (script) app.setAsProtocolClient(SCHEME, process.execPath, [resolve(script)]);
}

/** The page calls this once it listens. True when a link had been waiting. */
export function drainPendingDeepLink(): boolean {
  if (!pendingUrl || !getMainWindowRef) return false;
  const url = pendingUrl;
  pendingUrl = null;
  handleDeepLink(url, getMainWindowRef);
  return true;
}

function handleDeepLink(url: string, getMainWindow: GetMainWindow): void {
  if (url.startsWith("qor://auth-callback")) {
    void handleSlackCallback(url, getMainWindow);
  } else if (/^qor:\/\/connections(?:[/?]|$)/i.test(url)) {
    handleConnections(url, getMainWindow);
  } else {
    navigate(url, getMainWindow);
  }
}

function handleConnections(url: string, getMainWindow: GetMainWindow): void {
  const link = parseConnectionsDeepLink(url);
  if (!link) {
    log.warn("[qor-desktop] Blocked malformed connections deep link");
    return;
  }
  const window = liveMainWindow(getMainWindow);
  if (!window) {
    pendingUrl = url;
    return;
  }
  bringForward(window);
  handleConnectionsLink(link, getMainWindow).catch(() =>
    log.warn("[qor-desktop] Connections deep link handling failed"),
  );
}

function navigate(url: string, getMainWindow: GetMainWindow): void {
  const kind = NAVIGATION_LINKS.find(({ pattern }) => pattern.test(url));
  const push = kind?.read(url);
  if (!kind || !push) return;
  const window = liveMainWindow(getMainWindow);
  if (window) {
    // A link that still waits for the page would lead away from this one again.
    pendingUrl = null;
    bringForward(window);
    sendToRenderer(window, kind.channel, ...push);
  } else if (!kind.dropsWithoutWindow) {
    pendingUrl = url;
  }
}

function bringForward(window: ShellWindow): void {
  if (window.isMinimized()) window.restore();
  window.show();
  window.focus();
}

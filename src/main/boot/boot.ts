import { setImmediate as nextTurn } from "node:timers/promises";
import { messageOf } from "../../shared/message-of";
import { desktop, type MessageBoxOptions } from "../../shell";
import { bestEffort } from "../best-effort";
import { guardIpcMain } from "../egress/egress";
import { ENGINE_URL } from "../egress/engine-url";
import { log } from "../egress/log";
import { refreshToken, scheduleTokenRefresh, setupIpc } from "../ipc-handlers";
import { holdEarlyLink, setupDeepLinks } from "../links/deep-links";
import { setupExternalLinkGuard } from "../links/external-link-guard";
import { updateTaskbarBadge } from "../notifications/taskbar-badge";
import { trayUnread } from "../notifications/tray-unread";
import { createUnreadBadges } from "../notifications/unread-badges";
import { initWsManager, setUnreadHooks } from "../realtime/ws-manager";
import { migrateAtBoot } from "../session/admin-token";
import { finishSignOuts, forgetPages } from "../session/session-lifecycle";
import { APP_USER_MODEL_ID } from "../store/app-settings";
import { storedText } from "../store/local-store";
import { initAutoUpdater, setupUpdaterIpc } from "../updates/auto-updater";
import { registerComputerViewer } from "../views/computer-viewer";
import { setupHestomarAutoConnect } from "../views/hestomar-autoconnect";
import { registerMailboxRest } from "../views/mailbox-rest";
import { setupToolViews } from "../views/tool-views";
import { setupAppMenu } from "../windows/app-menu";
import { setupContextMenu } from "../windows/context-menu";
import { applyThemeChrome, createWindow, getMainWindow, registerHotkeys } from "../windows/main-window";
import { currentThemeMode } from "../windows/theme-chrome-mode";
import { createTray, updateTrayBadge } from "../windows/tray-manager";
import { createPopover } from "../windows/tray-popover";
import { getBootMetrics } from "./boot-metrics";
import { createPhase2, type Phase2 } from "./boot-sequencer";
import { resolveCanaryProfile } from "./canary-profile";
import { startWithEngine } from "./cold-link";
import { runIpcSelfCheck } from "./ipc-selfcheck";
import { endAllAtQuit, endsAtQuit } from "./lifetimes";
import { isStoreOpen, openStoreAtBoot } from "./open-store";
import { registerFirstPaintRequests, registerShellRequests } from "./shell-requests";
import { ensureStartMenuShortcut } from "./start-menu-shortcut";
import { createRealtimeStart } from "./stored-session";

export const API_BASE = ENGINE_URL;

/** Between one channel socket and the next, so that the engine never gets them in one burst. */
const WS_BOOT_STAGGER_MS = 40;

const { mark, flush } = getBootMetrics();

const badges = createUnreadBadges(trayUnread, (total) => {
  updateTrayBadge(total);
  updateTaskbarBadge(total);
});

const realtime = createRealtimeStart({
  storedToken: () => storedText("jwt_token") || null,
  refreshToken: () => refreshToken(getMainWindow),
  scheduleTokenRefresh: () => scheduleTokenRefresh(getMainWindow),
  async connect(token) {
    await initWsManager(token, API_BASE, getMainWindow, { staggerMs: WS_BOOT_STAGGER_MS });
    mark("ws-ready");
  },
});

let phase2: Phase2 | null = null;

/** What its user has to know once there is a window. */
let storeTrouble: MessageBoxOptions | null = null;

let hasFinishedSignOut = false;

/**
 * Starts the host. No window and no socket may exist before the admin token has been moved into its store, and what a
 * first paint does not need waits for the second phase.
 */
export async function boot(): Promise<void> {
  mark("main-loaded");
  const { app, requests } = desktop();
  guardIpcMain(requests);
  app.setAppUserModelId(APP_USER_MODEL_ID);
  setUnreadHooks(badges);
  // A second launch ends here: above all it must not rewrite the shortcut of the instance that runs.
  if (!(await app.requestSingleInstanceLock())) {
    log.info("[qor-desktop] Another instance is running. Quitting.");
    app.quit();
    return;
  }

  if (startWithEngine(app)) {
    app.quit();
    return;
  }

  const bootReady = app.whenReady().then(prepareHost);
  app.on("second-instance", (argv) => {
    holdEarlyLink(argv);
    // Its user was asked to start it again once there is room for what it keeps.
    if (storeTrouble && !isStoreOpen()) storeTrouble = openStoreAtBoot();
    showMainWindow();
  });
  app.on("activate", async () => {
    await bootReady;
    if (desktop().windows().length === 0) openMainWindow();
    else showMainWindow();
  });
  app.on("before-quit", () => {
    app.isQuitting = true;
    endAllAtQuit();
  });
  // Without its windows the application lives on in the tray.
  app.on("window-all-closed", () => {});
  await bootReady;
  await openDesktop();
}

/** Ends when the migration of the admin token has settled, which it does even when it fails. */
async function prepareHost(): Promise<void> {
  mark("app-ready");
  const { requests, theme } = desktop();
  storeTrouble = openStoreAtBoot();
  mark("db-ready");
  bestEffort(() => theme.setSource(currentThemeMode()));
  theme.onChange(() => {
    if (currentThemeMode() === "system") applyThemeChrome();
  });
  registerFirstPaintRequests(requests, () => phase2?.onFirstInteractive());
  await migrateAtBoot();
  try {
    hasFinishedSignOut = await finishSignOuts();
  } catch (error) {
    log.warn("[qor-desktop] A sign-out was not finished:", messageOf(error));
  }
}

/** All that a page may ask for is registered before it can ask, so nothing here waits for longer than a turn. */
async function openDesktop(): Promise<void> {
  const { app, requests } = desktop();
  const canary = resolveCanaryProfile({
    env: process.env,
    isPackaged: app.isPackaged,
    userDataPath: app.folder("userData"),
    tmpDir: app.folder("temp"),
  });
  if (canary.active) log.info("[qor-desktop] canary profile: skipping machine-wide side effects");
  else ensureStartMenuShortcut();

  setupIpc(requests, getMainWindow);
  setupUpdaterIpc(requests);
  setupContextMenu();
  const window = openMainWindow();
  // The browser is on its way by then, and the rest is done while it starts.
  await nextTurn();
  setupAppMenu();
  const tray = createTray(window);
  const stopWaiting = window.on("loaded", () => {
    stopWaiting();
    if (storeTrouble) void desktop().showMessageBox(storeTrouble, window);
    if (hasFinishedSignOut) void forgetPages();
  });
  if (!canary.active) registerHotkeys();
  setupDeepLinks(app, getMainWindow, { registerProtocol: !canary.active });
  registerShellRequests(requests);
  setupExternalLinkGuard(requests, desktop());
  setupToolViews(requests, getMainWindow);
  registerComputerViewer(requests, getMainWindow);
  registerMailboxRest(requests, getMainWindow);
  setupHestomarAutoConnect(requests, getMainWindow);

  log.info("[qor-desktop] App started");
  log.info("[qor-desktop] API:", API_BASE);
  log.info("[qor-desktop] Hotkey: Ctrl+Shift+A");
  runIpcSelfCheck();

  phase2 = createPhase2({
    steps: [
      { name: "popover", run: () => createPopover(tray) },
      { name: "auto-updater", run: initAutoUpdater },
      { name: "realtime", run: realtime.connect },
      { name: "unread-badge", run: badges.start },
    ],
    mark,
    flush,
    logger: log,
  });
  endsAtQuit("timers", "second phase", phase2.stop);
  phase2.armFallback();
  realtime.prepareToken();
}

const openMainWindow = () => createWindow({ onFocus: badges.onWindowFocus });

function showMainWindow(): void {
  const window = getMainWindow();
  if (!window || window.isDestroyed()) return;
  window.show();
  window.focus();
}

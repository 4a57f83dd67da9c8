/*
 * Puts the desktop program together: one object with what the host may ask for, over a browser
 * process, a set of windows and the services of the system. The parts refer to each other through
 * closures, and several name constants declared further down, so such a closure may only be called
 * after those are set. Windows receive `around` and call back into it to answer requests, save
 * downloads and report failure. Views run in the browser of their partition instead, but share the
 * request registry, panels and theme. Shutting down runs through `end`, in a fixed order.
 */
import { rm } from "node:fs/promises";
import { join, resolve } from "node:path";
import { setTimeout as delay } from "node:timers/promises";
import { diskTrouble } from "../shared/disk-trouble";
import { messageOf } from "../shared/message-of";
import { type Begun, browserSettings, NOTHING_BEGUN } from "./begin";
import { Push } from "./bridge/push";
import { BrowserProcess } from "./browser/browser-process";
import { type BridgeRequest, letFail } from "./browser/live-page";
import { askFolder, askOpenPath, askSavePath } from "./drawn/file-dialogs";
import { Panels } from "./drawn/panels";
import { createKeychain, fileKeyStore, systemKeyStore } from "./keychain";
import { PageCopies } from "./page-copies";
import { PageMenus } from "./page-menus";
import { takePicture } from "./picture";
import { RequestRegistry } from "./requests";
import { type AppParts, DesktopApp } from "./shell-app";
import { PRODUCT_NAME, readSettings, type ShellOptions } from "./shell-settings";
import { absentDesktop, type DesktopServices } from "./system/desktop-services";
import { helperDesktop } from "./system/helper-desktop";
import { linuxDesktop } from "./system/linux/linux-desktop";
import { openExternal } from "./system/open-external";
import { registerScheme } from "./system/register-scheme";
import { readShortcutLink, writeShortcutLink } from "./system/shortcut-link";
import { Theme } from "./theme";
import type { MenuItem, RequestEvent, Shell } from "./types";
import { createUpdateClient } from "./update-client";
import { Partitions } from "./views/partitions";
import { WebView } from "./views/web-view";
import { DesktopWindow, type WindowSurroundings } from "./windows/desktop-window";
import { openDevTools } from "./windows/dev-tools";
import { OpenWindows } from "./windows/open-windows";
import type { PageBearer } from "./windows/page-guard";

const THEME_PATIENCE_MS = 500;
/** What the system needs to show a notification of a program that then ends. */
const FAREWELL_MS = 1_000;
/** A display that only starts anew is back by then. */
const DISPLAY_BACK_MS = 5_000;
const ANY_SCREEN = { x: 0, y: 0, width: 1280, height: 720 };

/** The desktop that the host runs on. Nothing is shown before the first window is. */
export function createShell(options: ShellOptions, begun: Begun = NOTHING_BEGUN): Shell {
  const settings = readSettings(options);
  const windows = new OpenWindows();
  /** Of the client's own pages. */
  const ownViews = new Set<WebView>();
  const requests = new RequestRegistry();
  const theme = new Theme();
  let bearer: PageBearer | null = null;
  const told = new Set<string>();
  // Tells the host a given sentence once in the shell's lifetime, so a failure that repeats does
  // not flood it. The same failure with another path or message in it counts as new.
  const notice = (sentence: string) => {
    if (!told.has(sentence)) options.onNotice?.(sentence);
    told.add(sentence);
  };

  const browser = new BrowserProcess(
    {
      ...browserSettings(settings),
      isDark: () => theme.isDark(),
      onPopup: (openerId, url) => windows.first(({ opened }) => opened?.targetId === openerId)?.popupAsked(url),
      // The Dock shows the browser's icon, and a click on it asks for a window.
      onBlankWindow: () => process.platform === "darwin" && app.activate(),
    },
    begun.browser,
  );
  const partitions = new Partitions(join(settings.userData, "partitions"), {
    browserPath: settings.browserPath,
    engineKey: settings.engineKey,
    isDark: () => theme.isDark(),
    // The largest ratio among the open windows, never below 1: ratios of 1.25 and 2 give 2, and
    // without a window it is 1.
    pixelRatio: () => Math.max(1, ...[...windows].map((window) => window.pixelRatio)),
  });
  const keychain = createKeychain(settings.keyringFile ? fileKeyStore(settings.keyringFile) : systemKeyStore());
  const aside = join(settings.userData, "downloads");
  const appParts: AppParts = {
    browserVersion: () => browser.version,
    // One without a window could show nothing of what a link leads to.
    registerScheme: (scheme, program) =>
      !settings.isHeadless && registerScheme(scheme, program, join(options.appRoot, "assets", "icon.png"), notice),
    // The keychain is waited for however long it takes, the theme for half a second at most. A
    // later answer is not lost: `readSystemTheme` goes on and sets the theme when it comes.
    async ready() {
      // Nobody asks any more about what was there when the program last ended.
      letFail(rm(aside, { recursive: true, force: true }));
      // The first window is already in the system's colours.
      await Promise.all([keychain.unlock(), Promise.race([readSystemTheme(), delay(THEME_PATIENCE_MS)])]);
    },
    // The order matters: pages say goodbye while the browser still runs, the browsers close after
    // that, and the update client has its turn only when they have closed. A rejected promise on
    // the way keeps the later steps from running.
    async end() {
      services.end();
      await Promise.all([...windows].map(({ opened }) => opened?.live.sayGoodbye()));
      await Promise.all([browser.close(), partitions.close()]);
      updates.installAtQuit();
    },
  };
  const exit = (code: number) => {
    // An orderly exit would wait for the answer.
    if (keychain.isAsking()) process.kill(process.pid, "SIGKILL");
    else (options.exit ?? process.exit)(code);
  };
  const app = new DesktopApp({ ...options, exit }, settings, appParts, begun.lock);
  const updates = createUpdateClient({
    version: options.version,
    feed: settings.updateFeed ?? options.updateFeed ?? null,
    cacheFolder: join(settings.userData, "updates"),
    quit: () => app.quit(),
  });
  const panels = new Panels(
    browser,
    () => theme.isDark(),
    () => windows.front(),
  );
  const menus = new PageMenus(panels, () => app.quit());
  const services = desktopServices();
  const copies = new PageCopies({ windows, panels, menus, downloads: () => app.folder("downloads"), aside, notice });

  // A headless shell gets no services unless its settings name a bus. Otherwise Linux has services
  // of its own and the other systems share a helper. Only the Linux variant is handed callbacks
  // for the theme and the lock, so elsewhere a change of theme is noticed when a window gets the
  // focus.
  function desktopServices(): DesktopServices {
    const { isHeadless, desktopBus } = settings;
    if (isHeadless && !desktopBus) return absentDesktop();
    const choose = (item: MenuItem) => menus.run(item, windows.front());
    if (process.platform !== "linux") return helperDesktop({ notice, choose, browserPid: () => browser.pid });
    const systemIsDark = (isDark: boolean) => theme.setSystemDark(isDark);
    const env = { ...(options.env ?? process.env), ...(desktopBus && { DBUS_SESSION_BUS_ADDRESS: desktopBus }) };
    const systemIsLocked = (isLocked: boolean) => {
      for (const window of windows) window.setLocked(isLocked);
    };
    return linuxDesktop({ env, notice, choose, systemIsDark, systemIsLocked });
  }

  async function readSystemTheme(): Promise<void> {
    theme.setSystemDark(await services.isDark());
  }

  /** Its windows can't open in another session, and there it would keep a new launch from opening any. */
  async function quitAfterSession(): Promise<void> {
    if (app.isQuitting || !(await services.hasEnded())) return;
    notice("The desktop session has ended. Quitting.");
    app.quit();
  }

  // Turns whatever the handler throws into an answer, so the page does not wait in vain and the
  // callers can drop the promise. Inside, `answer` is the request's own reply function, not this
  // one.
  async function answer(event: RequestEvent, { channel, args, answer }: BridgeRequest): Promise<void> {
    try {
      answer({ value: await requests.answer(event, channel, args) });
    } catch (error) {
      answer({ error: messageOf(error) });
    }
  }

  async function showPicture({ opened }: DesktopWindow, file: string | null): Promise<void> {
    if (!opened || !file) return;
    try {
      await takePicture(opened.live, file);
      notice(`A picture of the window: ${file}`);
    } catch (error) {
      if (!app.isQuitting) notice(`No picture of the window could be taken: ${messageOf(error)}`);
    }
  }

  const around: WindowSurroundings = {
    browser,
    pageConstants: settings.pageConstants,
    isQuitting: () => app.isQuitting,
    answer: (window, request) => void answer({ page: window.page, window }, request),
    // Menus adopt the window at once, before anything is awaited. Theme and downloads are then set
    // up side by side, and the promise resolves when both are done; without a root session the
    // downloads are skipped.
    async prepare(window, live, world) {
      menus.adopt(window, world);
      const taking = browser.session().then((root) => root && copies.takeDownloads(root));
      await Promise.all([theme.adopt(live), taking]);
    },
    bearerFor: (window) => (window.kind === "main" ? bearer : null),
    saveDownload: (window, url, name) => copies.save(window, url, name),
    openDevTools(targetId) {
      if (!settings.isHeadless) letFail(browser.session().then((root) => root && openDevTools(root, targetId)));
    },
    fetch({ kind }, place, wasAway) {
      const comesHere = wasAway || kind === "popover";
      if (browser.pid && !settings.isHeadless) letFail(services.fetchWindow({ ...place, pid: browser.pid, comesHere }));
    },
    flash: (_window, on) => services.flash(on),
    setOverlayIcon: (_window, icon, description) => services.setBadge(icon, description),
    // Tells of the failure twice, to the host and as a notification, since there may be no window
    // to show it in. A known disk trouble replaces the error's own message, and a cause follows in
    // parentheses. Without a browser version the program quits with code 1 after a second;
    // otherwise, unless headless, it checks after five whether the session has ended.
    didNotOpen(error) {
      const { message, cause } = error;
      const reasons = {
        full: "The disk is full. Make room on it and start Tamberlyn again.",
        unwritable: `Tamberlyn may not write in its data folder (${settings.userData}).`,
      };
      const trouble = diskTrouble(error);
      const sentence = `The window did not open: ${trouble ? reasons[trouble] : message}`;
      notice(cause instanceof Error ? `${sentence} (${cause.message.trim()})` : sentence);
      services.notify({ title: PRODUCT_NAME, body: sentence });
      // Without a single window nobody could do anything with the program, not even end it.
      if (!browser.version) setTimeout(() => app.quit(1), FAREWELL_MS);
      else if (!settings.isHeadless) setTimeout(quitAfterSession, DISPLAY_BACK_MS);
    },
    // Destroyed windows have to be dropped first, so that the question for a front window concerns
    // only those that remain.
    changed() {
      windows.dropDestroyed();
      if (!windows.front()) app.allWindowsClosed();
    },
  };

  return {
    app,
    requests,
    createWindow(windowOptions) {
      const window = new DesktopWindow(windowOptions, around);
      // Starts as true so that the first focus also brings the panels to the front. After that,
      // only a focus that follows a hiding does so; moving between windows leaves the panels where
      // they are.
      let wasAway = true;
      window.on("hidden", () => {
        wasAway = true;
      });
      window.on("focus", () => {
        // Not every system tells of a change; whoever made one comes back from its settings.
        void readSystemTheme();
        if (wasAway) panels.bringToFront();
        wasAway = false;
      });
      if (window.kind === "main" && settings.picture) {
        const stopWaiting = window.on("loaded", () => {
          stopWaiting();
          void showPicture(window, settings.picture);
        });
      }
      windows.add(window);
      return window;
    },
    createView(viewOptions) {
      const view = new WebView(viewOptions, {
        browser: partitions.browserOf(viewOptions.partition, !viewOptions.bridge),
        own: (window) => windows.own(window),
        copyText: (text) => void copies.copyText(text),
        downloads: () => app.folder("downloads"),
        askFile: (over) =>
          panels.converse(over, (ask) => askOpenPath(ask, `A file for ${viewOptions.label}`, app.folder("home"))),
        pageConstants: settings.pageConstants,
        answer: ({ page }, request) => void answer({ page, window: null }, request),
        adoptTheme: (live, onChosen) => theme.adopt(live, onChosen),
        // The last button is OK in both cases. For an alert, index 0 is the only button, default
        // and cancel at once, and gives true. Otherwise Cancel is 0 and OK is 1, and only 1 gives
        // true.
        async answerBox(type, message, over) {
          const buttons = type === "alert" ? ["OK"] : ["Cancel", "OK"];
          const box = { title: viewOptions.label, message, buttons, defaultId: buttons.length - 1, cancelId: 0 };
          return (await panels.messageBox(box, over)) === buttons.length - 1;
        },
      });
      // Only views with a bridge join the set that `everyPage` sends to. They leave it on closing,
      // so no push goes to a closed one.
      if (viewOptions.bridge) {
        ownViews.add(view);
        view.on("closed", () => ownViews.delete(view));
      }
      return view;
    },
    cookies: (partition) => partitions.cookies(partition),
    windows: () => [...windows],
    everyPage: {
      isDestroyed: () => !windows.size,
      send(channel, ...args) {
        const push = new Push(channel, args);
        for (const { page } of [...windows, ...ownViews]) page.take(push);
      },
    },
    focusedWindow: () => windows.focused(),
    windowOf: (page) => windows.ofPage(page),
    showMessageBox: (box, over) => panels.messageBox(box, windows.own(over)),
    // A relative proposal such as "a.pdf" lands in the downloads folder, while an absolute one
    // keeps its own place, as `resolve` lets the last absolute path win.
    showSaveDialog: ({ defaultPath, filters }, over) =>
      panels.converse(windows.own(over), (ask) =>
        askSavePath(ask, resolve(app.folder("downloads"), defaultPath), filters),
      ),
    showFolderDialog: ({ title }, over) =>
      panels.converse(windows.own(over), (ask) => askFolder(ask, title, app.folder("home"))),
    leaveBoxes() {
      panels.leaveAll();
      for (const window of windows) window.leavePrinting();
    },
    setApplicationMenu: (menu) => menus.setApplicationMenu(menu),
    popupMenu: (items, { window, x, y }) => menus.popup(items, windows.own(window) ?? windows.front(), { x, y }),
    onContextMenu: (listener) => menus.onContextMenu(listener),
    copyImageAt: (page, x, y) => void copies.copyImage(page, x, y),
    writeClipboardText: (text) => void copies.copyText(text),
    openExternal,
    createTray: (icon) => services.createTray(icon),
    notify: (notification) => services.notify(notification),
    withdrawNotifications: () => services.withdrawNotifications(),
    theme,
    shortcuts: {
      register: (accelerator, listener) => services.registerShortcut(accelerator, listener),
      unregisterAll: () => services.unregisterShortcuts(),
    },
    keychain,
    // The first window that knows its work area speaks for all; until one does, a plain 1280 by
    // 720 is assumed.
    workAreaAt: () => windows.first(({ workArea }) => workArea !== null)?.workArea ?? ANY_SCREEN,
    clearPartition: (partition) => partitions.clear(partition),
    // The cache belongs to the whole browser, so one session is enough to clear it, while the
    // navigation history belongs to a page and is reset for each open window. The typed texts go
    // last, when both are done. With no window open, only that last step has an effect.
    async forgetPages() {
      const sessions = [...windows].flatMap(({ opened }) => (opened ? [opened.live.session] : []));
      await Promise.all([
        sessions[0]?.send("Network.clearBrowserCache"),
        ...sessions.map((session) => session.send("Page.resetNavigationHistory")),
      ]);
      browser.forgetTypedTexts();
    },
    readShortcutLink,
    writeShortcutLink,
    updates,
    // Stored for main windows that open later, which get it through `bearerFor`, and handed at
    // once to those already open. A window that has not opened yet has no guard, hence the empty
    // promise.
    setPageBearer(below) {
      bearer = below;
      for (const window of windows)
        if (window.kind === "main") letFail(window.opened?.guard.setBearer(below) ?? Promise.resolve());
    },
  };
}

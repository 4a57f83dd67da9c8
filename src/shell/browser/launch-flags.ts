import { devNull } from "node:os";
import { childEnvironment } from "../system/child-environment";

/** What a browser does for its own sake and a client must not: updates, sync, prompts, background traffic. */
const QUIET = [
  "--no-first-run",
  "--no-default-browser-check",
  "--disable-background-mode",
  "--disable-background-networking",
  "--disable-breakpad",
  "--disable-client-side-phishing-detection",
  "--disable-component-update",
  "--disable-default-apps",
  "--disable-domain-reliability",
  "--disable-extensions",
  "--disable-search-engine-choice-screen",
  "--disable-session-crashed-bubble",
  "--disable-sync",
  "--hide-crash-restore-bubble",
  "--metrics-recording-only",
  // On a full disk one box for each part of its profile would cover what the client says itself.
  "--noerrdialogs",
  "--no-pings",
  "--no-service-autorun",
  // It would warn of some of the flags here above every page.
  "--test-type",
  // The first gives each document a frame of its own. Asked to close a window, the browser would wait for ever for the answer
  // of one that is just making way for the next.
  // The two of the omnibox are pages for an address bar: only a browser without a display has one, and it would work on them
  // for as long as on everything else of its start. The next is a process for a page that may never come, and starts beside
  // the one that the first window waits for. A picture of the last kind may hold any number of others, all in some kilobytes:
  // the window would wait for each.
  "--disable-features=RenderDocument,Translate,OptimizationHints,MediaRouter,AutofillServerCommunication,GlobalMediaControls,NetworkTimeServiceQuerying,AimEnabled,WebUIOmniboxPopup,WebUIOmniboxAimPopup,SpareRendererForSitePerProcess,JXLImageFormat",
  // Its maker would be asked for accounts and parts of the browser, and told of this computer, at each start. No browser
  // connects to this port.
  "--gaia-url=http://localhost:1",
  "--gcm-checkin-url=http://localhost:1/",
  "--component-updater=url-source=http://localhost:1/",
];

/** The browser holds no secret of the client's, so nobody is asked to unlock a key ring for its cookies. */
const KEYLESS = ["--password-store=basic", "--use-mock-keychain"];

/** A window in the background goes on receiving what the host pushes, at full speed. */
const AWAKE = [
  "--disable-background-timer-throttling",
  "--disable-backgrounding-occluded-windows",
  "--disable-renderer-backgrounding",
  "--disable-hang-monitor",
];

const FEATURES = [
  // Each sandboxed frame has a process of its own, so that one that never rests holds up no other.
  "IsolateSandboxedIframes:grouping/per-document",
  // The first window waits for whatever speaks with the network, files included. A process of its own takes longer to start,
  // and only on other systems has it a sandbox.
  ...(process.platform === "linux" ? ["NetworkServiceInProcess2"] : []),
];

export interface BrowserSettings {
  profile: string;
  isHeadless: boolean;
  debugPort: number | null;
  /** Null: the first installed one. */
  browserPath: string | null;
  engineKey: string | null;
  /** Whether answers may lie on the disk, under the addresses that they came from. */
  hasDiskCache: boolean;
  /** Of the screen on which its pictures are shown; asked when it starts. */
  pixelRatio?(): number;
}

interface LaunchOptions extends BrowserSettings {
  isDark: boolean;
}

/** The browser refuses root its sandbox; everybody else keeps it. */
export function sandboxFlags(): string[] {
  return process.platform === "linux" && process.getuid?.() === 0 ? ["--no-sandbox"] : [];
}

export function launchFlags(options: LaunchOptions): string[] {
  const { profile, isHeadless, debugPort, engineKey, isDark, hasDiskCache, pixelRatio } = options;
  return [
    `--user-data-dir=${profile}`,
    "--remote-debugging-pipe",
    ...(debugPort ? [`--remote-debugging-port=${debugPort}`, "--remote-debugging-address=127.0.0.1"] : []),
    ...(engineKey ? [`--ignore-certificate-errors-spki-list=${engineKey}`] : []),
    // The built pages are files whose modules and frames are files too.
    "--allow-file-access-from-files",
    // No switch turns the cache off; where it cannot write, the browser goes on without.
    ...(hasDiskCache ? [] : [`--disk-cache-dir=${devNull}`]),
    // It otherwise notes only later where in a file each step of the code stands, and while a page is watched it reads the
    // whole file once more for that as soon as code makes an `Error`, as React does when it loads.
    "--js-flags=--no-enable-lazy-source-positions",
    `--enable-features=${FEATURES.join()}`,
    // Nothing could watch which files such a worker reads.
    "--disable-shared-workers",
    // These windows stand above all others, and a page could cover a question with them.
    "--blink-settings=pictureInPictureEnabled=false",
    "--disable-blink-features=DocumentPictureInPictureAPI",
    // Ties the windows to the program's entry in the desktop's menus, and so to its icon.
    ...(process.platform === "linux" ? ["--class=Tamberlyn"] : []),
    // Wayland lets no program bring a minimised window back; its desktops show those of X11 as well.
    ...(process.platform === "linux" && process.env.DISPLAY && !isHeadless ? ["--ozone-platform=x11"] : []),
    // A window shows the browser's own colours before it shows any page.
    ...(isDark ? ["--force-dark-mode"] : []),
    // Without a display it would paint for a coarse one.
    ...(pixelRatio ? [`--force-device-scale-factor=${pixelRatio()}`] : []),
    ...QUIET,
    ...AWAKE,
    ...KEYLESS,
    ...sandboxFlags(),
    ...(isHeadless ? ["--headless=new", "--hide-scrollbars", "--mute-audio"] : []),
  ];
}

/**
 * On Linux a window is first painted by the desktop's toolkit, which takes its colours from here. No flag there keeps the
 * browser from writing down what a crashed page had in memory, outside of its profile, but it does without where it can make
 * no folder.
 */
export function launchEnvironment(isDark: boolean): NodeJS.ProcessEnv {
  return childEnvironment(
    process.platform === "linux"
      ? { GTK_THEME: isDark ? "Adwaita:dark" : "Adwaita", BREAKPAD_DUMP_LOCATION: "/proc" }
      : {},
  );
}

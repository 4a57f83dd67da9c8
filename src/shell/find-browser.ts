/*
 * Looks on disk for a browser that can be run, without starting it. A path given in the
 * environment decides alone; otherwise the usual places of the platform are listed by preference
 * and the first one that holds a program is taken.
 */
import { accessSync, constants, statSync } from "node:fs";
import { homedir } from "node:os";
import { delimiter, join } from "node:path";

const LINUX_NAMES = [
  "chromium",
  "chromium-browser",
  "google-chrome-stable",
  "google-chrome",
  "microsoft-edge-stable",
  "microsoft-edge",
  "brave-browser",
  "vivaldi-stable",
];

const MAC_APPS = ["Google Chrome", "Microsoft Edge", "Brave Browser", "Chromium", "Vivaldi"];

const WINDOWS_PATHS = [
  "Google\\Chrome\\Application\\chrome.exe",
  "Microsoft\\Edge\\Application\\msedge.exe",
  "BraveSoftware\\Brave-Browser\\Application\\brave.exe",
  "Chromium\\Application\\chrome.exe",
  "Vivaldi\\Application\\vivaldi.exe",
];

function isProgram(path: string): boolean {
  try {
    accessSync(path, constants.X_OK);
    // Folders can pass the check for execution too, so the path must also be a regular file.
    return statSync(path).isFile();
  } catch {
    return false;
  }
}

function candidates(env: NodeJS.ProcessEnv): string[] {
  if (process.platform === "win32") {
    const roots = [env["PROGRAMFILES"], env["PROGRAMFILES(X86)"], env["LOCALAPPDATA"]].filter((root) => root);
    return WINDOWS_PATHS.flatMap((path) => roots.map((root) => `${root}\\${path}`));
  }
  if (process.platform === "darwin")
    return MAC_APPS.flatMap((app) =>
      ["/Applications", join(homedir(), "Applications")].map((root) => `${root}/${app}.app/Contents/MacOS/${app}`),
    );
  // An empty entry, as in "/bin::/usr/bin", would leave a bare name, which is looked up in the
  // working directory.
  const folders = [...(env.PATH ?? "").split(delimiter), "/usr/bin", "/usr/local/bin", "/snap/bin"].filter((f) => f);
  // The name counts before the folder: "chromium" in the last folder is found before
  // "google-chrome" in the first.
  return LINUX_NAMES.flatMap((name) => folders.map((folder) => join(folder, name)));
}

/** The installed Chromium-family browser that the client runs in; null where there is none. */
export function findBrowser(env: NodeJS.ProcessEnv = process.env): string | null {
  // A path that is set but is no program gives null; the search does not step in for it.
  if (env.QOR_BROWSER) return isProgram(env.QOR_BROWSER) ? env.QOR_BROWSER : null;
  return candidates(env).find(isProgram) ?? null;
}

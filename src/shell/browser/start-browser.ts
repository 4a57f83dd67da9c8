import { type ChildProcess, spawn } from "node:child_process";
import { findBrowser } from "../find-browser";
import { type BrowserSettings, launchEnvironment, launchFlags } from "./launch-flags";
import { type FirstWindow, forgetOtherComputer, forgetPlaces, forgetTypedTexts, writePreferences } from "./preferences";

export interface FirstLook extends FirstWindow {
  isDark: boolean;
}

export interface StartedBrowser {
  path: string;
  child: ChildProcess;
  /** What kept its profile from being put in order. */
  trouble: unknown;
}

export function pathOf({ browserPath }: Pick<BrowserSettings, "browserPath">): string {
  const path = findBrowser({ ...process.env, QOR_BROWSER: browserPath ?? undefined });
  if (path) return path;
  throw new Error(
    browserPath
      ? `There is no browser at ${browserPath}.`
      : "Tamberlyn needs Chromium, Chrome, Edge or Brave. Install one of them and start Tamberlyn again.",
  );
}

/** A browser that has run before may start without it, so what went wrong is only told if it does not. */
export function prepareProfile({ profile }: BrowserSettings, window: FirstWindow): unknown {
  forgetOtherComputer(profile);
  try {
    forgetTypedTexts(profile);
    forgetPlaces(profile);
    writePreferences(profile, window);
    return null;
  } catch (error) {
    return error;
  }
}

export function startBrowser(settings: BrowserSettings, { isDark, ...window }: FirstLook, flags: string[]) {
  const trouble = prepareProfile(settings, window);
  const path = pathOf(settings);
  const child = spawn(path, [...launchFlags({ ...settings, isDark }), ...flags], {
    env: launchEnvironment(isDark),
    // A Ctrl+C meant for the host must not end it under the open windows.
    detached: process.platform !== "win32",
    stdio: ["ignore", "ignore", "ignore", "pipe", "pipe"],
  });
  return { path, child, trouble } satisfies StartedBrowser;
}

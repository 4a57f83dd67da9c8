import { join } from "node:path";
import { type HeadStart, startAhead } from "./browser/head-start";
import type { BrowserSettings } from "./browser/launch-flags";
import { type HeldLock, takeLock } from "./instance-lock";
import { readSettings, type ShellOptions, type ShellSettings } from "./shell-settings";

/** What a start does first. All that this file imports is loaded before it, so that is little. */
export interface Begun {
  /** Null: another instance has it, or nobody could take it. */
  lock: HeldLock | null;
  browser: HeadStart | null;
}

export const NOTHING_BEGUN: Begun = { lock: null, browser: null };

export const browserSettings = (settings: ShellSettings): BrowserSettings => ({
  profile: join(settings.userData, "browser"),
  isHeadless: settings.isHeadless,
  debugPort: settings.debugPort,
  browserPath: settings.browserPath,
  engineKey: settings.engineKey,
  hasDiskCache: true,
});

/** The browser takes longest to start, so it begins as soon as no other instance can be using its folder. */
export function begin(options: ShellOptions): Begun {
  try {
    const settings = readSettings(options);
    const lock = takeLock(settings.userData);
    return { lock, browser: lock && startAhead(browserSettings(settings)) };
  } catch {
    // Who asks for the lock again meets the same trouble, and tells it.
    return NOTHING_BEGUN;
  }
}

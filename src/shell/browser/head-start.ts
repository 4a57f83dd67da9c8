import { randomUUID } from "node:crypto";
import { once } from "node:events";
import { readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { isDeepStrictEqual } from "node:util";
import { flag, matching, number, oneOf, optional, record, text } from "../../shared/readers";
import type { BrowserSettings } from "./launch-flags";
import { placeholderUrl } from "./placeholder";
import { type FirstLook, type StartedBrowser, startBrowser } from "./start-browser";

/** A browser that was started before anything could tell how its first window is to look: as it did the last time. */
export interface HeadStart extends StartedBrowser {
  look: FirstLook;
  /** Of its first window. */
  key: string;
}

const length = optional(number);
const readLook = record<FirstLook>({
  kind: oneOf("main"),
  backgroundColor: matching(/^#[\da-f]{6,8}$/i, text()),
  bounds: record({ x: length, y: length, width: length, height: length }),
  isDark: flag,
});

const fileOf = ({ profile }: BrowserSettings) => join(profile, "first-look.json");

export function rememberLook(settings: BrowserSettings, look: FirstLook): void {
  try {
    writeFileSync(fileOf(settings), JSON.stringify(look));
  } catch {
    // The next start takes a little longer.
  }
}

/** Null before the first run. Whatever else is wrong with the browser is told when a window needs it. */
export function startAhead(settings: BrowserSettings): HeadStart | null {
  try {
    const look = readLook(JSON.parse(readFileSync(fileOf(settings), "utf8")));
    const key = randomUUID();
    const started = startBrowser(settings, look, [`--app=${placeholderUrl(look, key, settings.profile)}`]);
    started.child.on("error", () => {});
    return { ...started, look, key };
  } catch {
    return null;
  }
}

const isRunning = ({ child }: HeadStart) =>
  child.pid !== undefined && child.exitCode === null && child.signalCode === null;

export async function endHeadStart(headStart: HeadStart): Promise<void> {
  if (!isRunning(headStart)) return;
  const ended = once(headStart.child, "exit");
  headStart.child.kill("SIGKILL");
  await ended;
}

/** Gives it if its window is to look like that; else it makes room for another one. */
export async function takeHeadStart(headStart: HeadStart, look: FirstLook): Promise<HeadStart | null> {
  if (isRunning(headStart) && isDeepStrictEqual(headStart.look, look)) return headStart;
  await endHeadStart(headStart);
  return null;
}

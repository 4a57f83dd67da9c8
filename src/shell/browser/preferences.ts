import {
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  readlinkSync,
  renameSync,
  rmSync,
  writeFileSync,
} from "node:fs";
import { hostname } from "node:os";
import { join } from "node:path";
import { isRecord, type UnknownRecord } from "../../shared/is-record";
import { anyRecord, number, orElse } from "../../shared/readers";
import type { Rect } from "../types";
import { type Placeholder, windowNames } from "./placeholder";

/** What no flag turns off. */
const FIRST = {
  credentials_enable_service: false,
  profile: { password_manager_enabled: false },
  autofill: { profile_enabled: false, credit_card_enabled: false },
  // The pages' addresses tell what their user looked at.
  history: { saving_disabled: true },
  translate: { enabled: false },
};

/**
 * Nothing leaves unasked: the browser connects to no host beforehand, since pointing at a link is no wish to go there, and
 * sends nothing past the network's proxy.
 */
const QUIET_NETWORK = {
  net: { network_prediction_options: 2 },
  webrtc: { ip_handling_policy: "disable_non_proxied_udp" },
};

/** The browser's news of each saved file would lie over the page's corner. */
const QUIET_DOWNLOADS = { download_bubble: { partial_view_enabled: false } };

/** Where a window that has never stood anywhere opens, before it is moved to its place. */
const CORNER = { x: 10, y: 10, width: 360, height: 480 };

export interface FirstWindow extends Placeholder {
  bounds: Partial<Rect>;
}

/**
 * The browser keeps the file itself while it runs. It opens each window where the last one of its name stood, so the place
 * of the first one is written down beforehand, and nobody sees it jump.
 */
export function writePreferences(profile: string, { kind, bounds }: FirstWindow): void {
  const path = join(profile, "Default", "Preferences");
  const preferences = readPreferences(path) ?? { ...FIRST };
  const browser = isRecord(preferences.browser) ? preferences.browser : {};
  const places = isRecord(browser.app_window_placement) ? browser.app_window_placement : {};
  Object.assign(preferences, QUIET_NETWORK, QUIET_DOWNLOADS, { browser: { ...browser, app_window_placement: places } });
  const place = ({ x: left, y: top, width, height }: Rect) => ({
    left,
    top,
    right: left + width,
    bottom: top + height,
    maximized: false,
  });
  const [popover] = windowNames("popover", profile);
  places[popover] ??= place(CORNER);
  const [name, otherName] = windowNames(kind, profile);
  const last = places[name] ?? places[otherName];
  const { left, top } = isRecord(last) ? last : {};
  const corner = { x: orElse(number, CORNER.x)(left), y: orElse(number, CORNER.y)(top) };
  places[name] = place({ ...CORNER, ...corner, ...bounds });
  mkdirSync(join(profile, "Default"), { recursive: true, mode: 0o700 });
  // Whole or not at all: on a full disk the old ones stay.
  writeFileSync(`${path}.new`, JSON.stringify(preferences));
  renameSync(`${path}.new`, path);
}

/** Null before the first run, and for a file that the browser itself would begin anew. */
function readPreferences(path: string): UnknownRecord | null {
  try {
    return anyRecord(JSON.parse(readFileSync(path, "utf8")));
  } catch {
    return null;
  }
}

/**
 * After a crash the browser's mark of its profile stays, with the computer's name. Once that has another name, the browser
 * takes the profile for somebody else's and never starts. Whoever starts it here holds the lock of the whole data folder.
 */
export function forgetOtherComputer(profile: string): void {
  const mark = join(profile, "SingletonLock");
  try {
    if (!readlinkSync(mark).startsWith(`${hostname()}-`)) rmSync(mark);
  } catch {
    // There is none.
  }
}

/**
 * The browser keeps what was typed into each page, to restore it after a crash. The next user must not find it. The
 * second folder is encrypted, but with a key that is no secret. The folders stay: a running browser that misses them tries
 * to write again every few seconds.
 */
export function forgetTypedTexts(profile: string): void {
  for (const name of ["Sessions", "Sessions_Encrypted"]) {
    const folder = join(profile, "Default", name);
    if (existsSync(folder)) for (const file of readdirSync(folder)) rmSync(join(folder, file), { force: true });
  }
}

/**
 * With the icon of each page it keeps the page's address, and so where its user was; so does what a window stored, which
 * none gets back. Only while it does not run.
 */
export function forgetPlaces(profile: string): void {
  for (const name of ["Favicons", "Favicons-journal", "Session Storage"])
    rmSync(join(profile, "Default", name), { force: true, recursive: true });
}

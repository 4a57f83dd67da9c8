import { createHash, randomUUID, X509Certificate } from "node:crypto";
import { chmodSync, mkdirSync, mkdtempSync, readFileSync, rmdirSync, statSync } from "node:fs";
import { homedir, tmpdir } from "node:os";
import { join } from "node:path";
import { ENGINE_PLAIN_URL_GLOBAL, ENGINE_URL_GLOBAL, LAUNCH_GLOBAL } from "../shared/origins";

export const PRODUCT_NAME = "Tamberlyn";

/** Links start the client without its variables, so an unpackaged one has them name its folder. */
export const USER_DATA_ARGUMENT = "--user-data=";

export interface ShellOptions {
  isPackaged: boolean;
  /** The folder that holds `assets` and `dist`. */
  appRoot: string;
  version: string;
  /** Where the release host describes the newest version; see update-client. */
  updateFeed?: string;
  /** Told once for each service that this desktop lacks. */
  onNotice?: (sentence: string) => void;
  env?: NodeJS.ProcessEnv;
  /** Ends the process after `quit`; a test gives its own. */
  exit?: (code: number) => void;
}

export type PageConstants = Readonly<Record<string, string>>;

export interface ShellSettings {
  userData: string;
  isHeadless: boolean;
  browserPath: string | null;
  debugPort: number | null;
  /** What pages with a bridge find beside it. */
  pageConstants: PageConstants;
  keyringFile: string | null;
  updateFeed: string | null;
  desktopBus: string | null;
  /** Digest of the key with which a local engine speaks https; nobody but its user vouches for it. */
  engineKey: string | null;
  /** Where a picture of the first page is written. */
  picture: string | null;
}

export const homeFolder = (env: NodeJS.ProcessEnv) => env.HOME || env.USERPROFILE || homedir();

export function appDataFolder(env: NodeJS.ProcessEnv): string {
  if (process.platform === "win32") return env.APPDATA || join(homeFolder(env), "AppData", "Roaming");
  if (process.platform === "darwin") return join(homeFolder(env), "Library", "Application Support");
  return env.XDG_CONFIG_HOME || join(homeFolder(env), ".config");
}

/** The host's own requests trust the certificate in this file already; the browser has to be told. */
function engineKeyOf({ QOR_ENGINE_URL: url = "", NODE_EXTRA_CA_CERTS: file }: NodeJS.ProcessEnv): string | null {
  if (!file || !/^https:\/\/(?:127\.0\.0\.1|localhost)(?::|$)/.test(url)) return null;
  try {
    const key = new X509Certificate(readFileSync(file)).publicKey.export({ type: "spki", format: "der" });
    return createHash("sha256").update(key).digest("base64");
  } catch {
    return null;
  }
}

/** Others on this computer could otherwise read what is kept there, or hold its lock. One made by hand is open to them. */
function openOwnFolder(path: string): void {
  mkdirSync(path, { recursive: true, mode: 0o700 });
  const { mode, uid } = statSync(path);
  // A folder for everybody, such as the system's temporary one, stays as it is.
  if (process.getuid?.() !== uid || !(mode & 0o077) || mode & 0o1000) return;
  try {
    chmodSync(path, 0o700);
  } catch {
    // Some disks know no rights.
  }
}

/** In bytes. The browser puts a socket there, whose path the system takes only up to a length, and ends where it can't. */
const LONGEST_TEMPORARY = 62;

/**
 * The browser only starts where it can make a temporary folder. The place that was named for them may be gone, another
 * user's or on a full disk; the user's runtime folder is kept in memory.
 */
function findTemporaryFolder(userData: string, runtimeFolder: string | undefined): void {
  const hasRoom = (place: string) => {
    if (process.platform !== "win32" && Buffer.byteLength(place) > LONGEST_TEMPORARY) return false;
    try {
      rmdirSync(mkdtempSync(join(place, "tamberlyn-")));
      return true;
    } catch {
      return false;
    }
  };
  for (const name of ["TMPDIR", "TMP", "TEMP"]) if (!hasRoom(tmpdir())) delete process.env[name];
  if (hasRoom(tmpdir())) return;
  if (runtimeFolder && hasRoom(runtimeFolder)) {
    process.env.TMPDIR = runtimeFolder;
    return;
  }
  process.env.TMPDIR = join(userData, "temp");
  mkdirSync(process.env.TMPDIR, { recursive: true, mode: 0o700 });
}

/** A packaged build listens to no variable: whoever can set one could point it at an engine or a browser of theirs. */
export function readSettings(options: ShellOptions): ShellSettings {
  const surroundings = options.env ?? process.env;
  const env: NodeJS.ProcessEnv = options.isPackaged ? {} : surroundings;
  const hasNoDisplay = process.platform === "linux" && !surroundings.DISPLAY && !surroundings.WAYLAND_DISPLAY;
  const named = process.argv.find((arg) => arg.startsWith(USER_DATA_ARGUMENT))?.slice(USER_DATA_ARGUMENT.length);
  const ownFolder = env.QOR_USER_DATA || (!options.isPackaged && named);
  const userData = ownFolder || join(appDataFolder(surroundings), PRODUCT_NAME);
  openOwnFolder(userData);
  findTemporaryFolder(userData, surroundings.XDG_RUNTIME_DIR);
  return {
    userData,
    isHeadless: env.QOR_HEADLESS === "1" || hasNoDisplay,
    browserPath: env.QOR_BROWSER || null,
    debugPort: Number(env.QOR_DEBUG_PORT) || null,
    pageConstants: {
      [LAUNCH_GLOBAL]: randomUUID(),
      ...(env.QOR_ENGINE_URL && { [ENGINE_URL_GLOBAL]: env.QOR_ENGINE_URL }),
      ...(env.QOR_ENGINE_PLAIN_URL && { [ENGINE_PLAIN_URL_GLOBAL]: env.QOR_ENGINE_PLAIN_URL }),
    },
    keyringFile: env.QOR_KEYRING_FILE || null,
    updateFeed: env.QOR_UPDATE_FEED || null,
    engineKey: engineKeyOf(env),
    picture: env.QOR_PICTURE || null,
    desktopBus: (process.platform === "linux" && env.QOR_DESKTOP_BUS) || null,
  };
}

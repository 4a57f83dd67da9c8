import path from "node:path";
import type { Environment } from "../../shared/reserved-env-keys";

/** Which folders, names and paths the code workspace deals with. Names come from the disk and from tool calls alike. */

export type PathRules = path.PlatformPath;

export const MAX_READ_BYTES = 1_048_576;
export const MAX_LIST_ENTRIES = 2_000;

export const DENY_DIRS: readonly string[] = [".git", ".claude", ".ssh", ".aws", ".gnupg", ".azure", ".kube"];
export const DENY_FILES: readonly string[] = [
  ".npmrc",
  ".netrc",
  ".pgpass",
  ".pypirc",
  ".git-credentials",
  "credentials",
  "credentials.json",
];
export const DENY_EXTS: readonly string[] = [
  ".pem",
  ".key",
  ".p12",
  ".pfx",
  ".keystore",
  ".jks",
  ".ppk",
  ".kdbx",
  ".env",
  ".tfstate",
];
/** Beginnings of names; the first also stands alone. */
const ENV_FILE = ".env";
const KEY_FILE_START = "id_";

/** Windows opens the device for such a name, whatever follows the dot. */
const DEVICE_NAME = /^(?:con|prn|aux|nul|conin\$|conout\$|(?:com|lpt)[0-9\u00b9\u00b2\u00b3])(?:\..*)?$/is;
const LONGEST_NAME = 255;

export type BadSegment = "bad-name" | "device-name" | "denied";
export type RootDenial =
  "root-not-absolute" | "root-unc" | "root-is-drive-root" | "root-contains-home" | "root-protected";

export function isDeniedName(given: string): boolean {
  const name = String(given).toLowerCase();
  if (DENY_DIRS.includes(name) || DENY_FILES.includes(name)) return true;
  if (name === ENV_FILE || name.startsWith(`${ENV_FILE}.`) || name.startsWith(KEY_FILE_START)) return true;
  const dot = name.lastIndexOf(".");
  return dot > 0 && DENY_EXTS.includes(name.slice(dot));
}

/** The same names, as patterns in which "**" crosses folders. */
export const DENIED_PATTERNS: readonly string[] = [
  ...DENY_DIRS.map((name) => `**/${name}/**`),
  ...DENY_FILES.map((name) => `**/${name}`),
  ...DENY_EXTS.map((ending) => `**/*${ending}`),
  `**/${ENV_FILE}`,
  `**/${ENV_FILE}.*`,
  `**/${KEY_FILE_START}*`,
];

/** Null for a name that may be part of a path in the workspace. */
export function badSegment(name: unknown): BadSegment | null {
  if (typeof name !== "string" || name === "" || name.length > LONGEST_NAME) return "bad-name";
  if (name === "." || name === ".." || /[\0/\\:<>"|?*]/.test(name)) return "bad-name";
  // Windows drops a dot or a space at the end, so such a name would reach another file.
  if (/[. ]$/.test(name)) return "bad-name";
  if (DEVICE_NAME.test(name)) return "device-name";
  return isDeniedName(name) ? "denied" : null;
}

/** For absolute paths that have been resolved: the parent itself counts as inside. */
export function isInside(parent: string, child: string, rules: PathRules = path): boolean {
  const fold = (value: string) => (rules.sep === "\\" ? value.toLowerCase() : value);
  const way = rules.relative(fold(parent), fold(child));
  return way !== ".." && !way.startsWith(`..${rules.sep}`) && !rules.isAbsolute(way);
}

/** Network shares, extended-length paths and devices. */
export function isUncLike(value: unknown): boolean {
  return typeof value === "string" && /^(?:\\\\|\/\/)/.test(value);
}

export const splitPath = (value: string): string[] => value.split(/[/\\]/);

export interface ProtectedPlaces {
  home?: string;
  userData?: string;
  appData?: string;
  localAppData?: string;
  platform?: string;
  env?: Environment;
}

export function protectedDirs(places: ProtectedPlaces, rules: PathRules = path): string[] {
  const { home, userData, appData, localAppData, env = {} } = places;
  const ofUser = [".ssh", ".claude", ".aws", ".gnupg", ".azure", ".kube", ".config"];
  const ofSystem =
    places.platform === "win32"
      ? [env.SystemRoot || "C:\\Windows", env.ProgramFiles, env["ProgramFiles(x86)"], env.ProgramData]
      : "/etc /usr /bin /sbin /lib /var /sys /proc /dev /boot /root /System /Library".split(" ");
  const all = [
    ...(home ? ofUser.map((name) => rules.join(home, name)) : []),
    userData,
    appData,
    localAppData,
    ...ofSystem,
  ];
  return all.flatMap((dir) => dir || []);
}

/** Null when the folder, given by its real path, may be bound. */
export function rootDenyReason(realRoot: unknown, places: ProtectedPlaces, rules: PathRules = path): RootDenial | null {
  if (typeof realRoot !== "string" || !rules.isAbsolute(realRoot)) return "root-not-absolute";
  if (isUncLike(realRoot)) return "root-unc";
  const { root } = rules.parse(realRoot);
  if (root === realRoot || root === realRoot + rules.sep) return "root-is-drive-root";
  if (places.home && isInside(realRoot, places.home, rules)) return "root-contains-home";
  const touches = (dir: string) => isInside(dir, realRoot, rules) || isInside(realRoot, dir, rules);
  return protectedDirs(places, rules).some(touches) ? "root-protected" : null;
}

export function looksBinary(bytes: Uint8Array): boolean {
  if (bytes.includes(0)) return true;
  try {
    new TextDecoder("utf-8", { fatal: true }).decode(bytes);
    return false;
  } catch {
    return true;
  }
}

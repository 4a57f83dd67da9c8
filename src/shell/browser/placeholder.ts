import { mkdirSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { pathToFileURL } from "node:url";

/** Stands in the address of each first page. */
export const MARK = "-tamberlyn-page-";
/**
 * While the program's pages are still on their way, the browser learns how names are sorted and reads what the pages have
 * stored. Both would otherwise hold up the first screen.
 */
const AHEAD = "''.localeCompare('');try{localStorage.length+sessionStorage.length}catch{}";
const PAGE = `<title>Tamberlyn</title><script>document.bgColor=location.hash.slice(1,7);${AHEAD}</script>`;
const FILE = "Tamberlyn.html";

/** A dot would part groups from each other in what the browser keeps under a window's name. */
const withoutDots = (url: string) => url.replaceAll(".", "%2E");

const FILE_ADDRESS = new RegExp(`^file:.*/${withoutDots(FILE)}#`);

/** Null where it can't be written. */
function fileIn(profile: string): string | null {
  const path = join(profile, FILE);
  try {
    if (readFileSync(path, "utf8") === PAGE) return path;
  } catch {
    // There is none yet.
  }
  try {
    mkdirSync(profile, { recursive: true, mode: 0o700 });
    writeFileSync(path, PAGE);
    return path;
  } catch {
    return null;
  }
}

/**
 * The browser names a window after what its first address says before the question mark, and shows that name until the
 * page has given a title. It remembers by it where windows of this kind stand.
 */
const dataAddress = (kind: string) => `data:text/html;Tamberlyn=${kind}?,${PAGE}`;

/**
 * The main window begins with a file, since the program's pages are files, too: the browser shows them in the process that
 * it has already started for the first one, where any other address would have it start a second.
 */
function addressOf(kind: string, profile: string): string {
  const file = kind === "main" && fileIn(profile);
  return file ? withoutDots(pathToFileURL(file).href) : dataAddress(kind);
}

const nameOf = (address: string) => `_${new URL(address).pathname}`;

/** Under which the browser keeps the place of such windows; the first one counts, and the others if there is none. */
export const windowNames = (kind: string, profile: string): [string, string] => [
  nameOf(addressOf(kind, profile)),
  nameOf(dataAddress(kind)),
];

/**
 * A window starts on this page of one colour, so nothing flashes before the real page has painted, and the key in its
 * address tells which of the windows being opened it is.
 */
export function placeholderUrl({ kind, backgroundColor }: Placeholder, key: string, profile: string): string {
  return `${addressOf(kind, profile)}${backgroundColor.slice(0, 7)}${MARK}${key}`;
}

export interface Placeholder {
  kind: string;
  /** "#RRGGBB" */
  backgroundColor: string;
}

export function placeholderKey(url: string): string | null {
  const [page = "", key] = url.split(MARK);
  return key && (page.startsWith("data:text/html;Tamberlyn=") || FILE_ADDRESS.test(page)) ? key : null;
}

import { rename, rm, writeFile } from "node:fs/promises";
import { basename, dirname, join, parse } from "node:path";
import type { DevToolsSession } from "./devtools";
import { letFail } from "./live-page";

/** What pages may hand over before their user does something there again. */
const MOST_AT_ONCE = 30;
/** How many came since then, by the browser's own session. */
const counts = new WeakMap<DevToolsSession, number>();

export function allowDownloads(root: DevToolsSession): void {
  if (counts.has(root)) counts.set(root, 0);
}

/**
 * Takes what pages hand to their user: `keep` gets each file once it is whole, or null when it could not be had, and the
 * name that the page gives it. `root` is the browser's own session.
 */
export async function takeDownloads(
  root: DevToolsSession,
  folder: string,
  keep: (file: string | null, name: string) => Promise<void>,
): Promise<void> {
  if (counts.has(root)) return;
  counts.set(root, 0);
  const names = new Map<string, string>();
  root.on("Browser.downloadWillBegin", ({ guid, suggestedFilename }) => {
    const count = (counts.get(root) ?? 0) + 1;
    counts.set(root, count);
    if (count > MOST_AT_ONCE) letFail(root.send("Browser.cancelDownload", { guid }));
    else names.set(guid, suggestedFilename);
  });
  root.on("Browser.downloadProgress", ({ guid, state }) => {
    if (state === "inProgress") return;
    const name = names.get(guid);
    names.delete(guid);
    const file = state === "completed" ? join(folder, guid) : null;
    if (name !== undefined) letFail(keep(file, basename(name.replaceAll("\\", "/")) || "download"));
    // A small one is whole before it can be called off.
    else if (file) letFail(rm(file, { force: true }));
  });
  // Until they are whole, files are named by their ids.
  const behavior = { behavior: "allowAndName", downloadPath: folder, eventsEnabled: true } as const;
  await root.send("Browser.setDownloadBehavior", behavior);
}

/** Under the name that a page gives it, it could take the place of a file of its user's. */
export async function putBeside(file: string | null, wanted: string): Promise<void> {
  if (!file) return;
  const folder = dirname(file);
  const { name, ext } = parse(wanted);
  for (let number = 0; ; number++) {
    const path = join(folder, number ? `${name} (${number})${ext}` : wanted);
    try {
      // Takes the name, if nothing has it.
      await writeFile(path, "", { flag: "wx" });
    } catch (error) {
      if (error instanceof Error && "code" in error && error.code === "EEXIST") continue;
      throw error;
    }
    return rename(file, path);
  }
}

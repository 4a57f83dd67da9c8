import { rename, rm, writeFile } from "node:fs/promises";
import { basename, join, parse } from "node:path";
import type { DevToolsSession } from "../browser/devtools";
import { letFail } from "../browser/live-page";

/** What a partition's tools may hand over before their user does something there again. */
const MOST_AT_ONCE = 30;
/** How many came since then, by the browser's own session. */
const counts = new WeakMap<DevToolsSession, number>();

export function allowDownloads(root: DevToolsSession): void {
  if (counts.has(root)) counts.set(root, 0);
}

/**
 * Puts what a partition's tools hand to their user beside what lies in the folder. Under the name that a page gives it,
 * the browser would write over a file of its user's without a word. `root` is the browser's own session.
 */
export async function takeDownloads(root: DevToolsSession, folder: string): Promise<void> {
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
    if (state !== "completed") return;
    // A small one is whole before it can be called off.
    if (name === undefined) letFail(rm(join(folder, guid), { force: true }));
    else letFail(nameFreely(folder, guid, basename(name.replaceAll("\\", "/")) || "download"));
  });
  // Until they are whole, files are named by their ids.
  const behavior = { behavior: "allowAndName", downloadPath: folder, eventsEnabled: true } as const;
  await root.send("Browser.setDownloadBehavior", behavior);
}

async function nameFreely(folder: string, from: string, wanted: string): Promise<void> {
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
    return rename(join(folder, from), path);
  }
}

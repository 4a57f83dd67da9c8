/*
 * Lets a user pick a folder, a file to open or a place to save, in dialogs drawn as HTML. `browse`
 * is the loop beneath all three: it reads a folder, asks, and follows the answer until something
 * is chosen or the dialog is left, which gives null. The open and save variants check the choice
 * themselves and, if it won't do, put it back into the dialog so that the user goes on from there.
 */
import { existsSync, statSync } from "node:fs";
import { readdir } from "node:fs/promises";
import { basename, dirname, extname, join } from "node:path";
import type { FileFilter } from "../types";
import { escapeHtml } from "./html";
import { type Ask, askMessage } from "./panels";

/** More of them would keep the page still for seconds. The name of another one can be typed, that of a folder can't. */
const MOST_FILES = 1_000;

interface Listing {
  folders: string[];
  files: string[];
  error?: string;
}

/**
 * A failure becomes a sentence in an empty listing, from which the user can still go up. Names
 * with a leading dot are left out, and so are symbolic links, which `readdir` reports as neither
 * file nor folder. Numbers sort by value: "a2" comes before "a10".
 */
async function list(folder: string): Promise<Listing> {
  try {
    const entries = (await readdir(folder, { withFileTypes: true })).filter(({ name }) => !name.startsWith("."));
    const { compare } = new Intl.Collator(undefined, { numeric: true });
    const names = (isWanted: (entry: (typeof entries)[number]) => boolean) =>
      entries
        .filter(isWanted)
        .map(({ name }) => name)
        .sort(compare);
    return { folders: names((entry) => entry.isDirectory()), files: names((entry) => entry.isFile()) };
  } catch {
    return { folders: [], files: [], error: "This folder cannot be read." };
  }
}

interface FileDialog {
  title: string;
  folder: string;
  action: string;
  /** With a name, also an empty one, the dialog is about a file; without, it chooses the folder itself. */
  fileName?: string;
}

function dialogHtml({ title, folder, action, fileName }: FileDialog, { folders, files, error }: Listing): string {
  // The answer carries an index into the listing, not the name, so `browse` has to look it up in
  // the same listing that was drawn: "folder:2" is its third folder.
  const entry = (kind: "folder" | "file", name: string, at: number) =>
    `<button data-answer="${kind}:${at}">${kind === "folder" ? "▸ " : ""}${escapeHtml(name)}</button>`;
  const offered = fileName === undefined ? [] : files;
  const rows = [
    ...folders.map((name, at) => entry("folder", name, at)),
    ...offered.slice(0, MOST_FILES).map((name, at) => entry("file", name, at)),
    ...(offered.length > MOST_FILES ? ["<p>Showing the first files only. Type the name of any other.</p>"] : []),
  ];
  const field = `<label>Name <input autofocus spellcheck="false" value="${escapeHtml(fileName ?? "")}"></label>`;
  return `<dialog aria-label="${escapeHtml(title)}"><div class="files">
    <h2>${escapeHtml(title)}</h2>
    <div class="path"><button class="btn" data-answer="folder:up" data-again${dirname(folder) === folder ? " disabled" : ""}>Up</button><span>&lrm;${escapeHtml(folder)}&lrm;</span></div>
    <div class="entries">${rows.join("") || `<p>${error ?? "Nothing in this folder."}</p>`}</div>
    ${fileName === undefined ? "<i></i>" : field}
    <div class="acts"><button class="btn" data-answer="cancel">Cancel</button>
    <button class="btn primary" data-answer="choose" data-enter${fileName === undefined ? " autofocus" : ""}>${action}</button></div>
  </div></dialog>`;
}

/** Goes through folders until the user chooses or leaves. */
async function browse(ask: Ask, dialog: FileDialog): Promise<{ folder: string; fileName: string } | null> {
  let { folder, fileName } = dialog;
  for (;;) {
    const listing = await list(folder);
    const chosen = await ask({ html: dialogHtml({ ...dialog, folder, fileName }, listing), staysFor: "f" });
    if (!chosen || chosen.answer === "cancel") return null;
    if (chosen.answer === "choose") return { folder, fileName: chosen.text.trim() };
    const [kind, at = ""] = chosen.answer.split(":");
    // A click on a file only fills in its name; it still takes the action button to choose it.
    if (kind === "file") fileName = listing.files[Number(at)] ?? fileName;
    else {
      folder = at === "up" ? dirname(folder) : join(folder, listing.folders[Number(at)] ?? "");
      // What was typed survives a change of folder. A folder dialog keeps its name undefined, else
      // it would turn into one about a file.
      if (fileName !== undefined) fileName = chosen.text;
    }
  }
}

export async function askFolder(ask: Ask, title: string, start: string): Promise<string | null> {
  return (await browse(ask, { title, folder: start, action: "Choose this folder" }))?.folder ?? null;
}

/** A file that is there. */
export async function askOpenPath(ask: Ask, title: string, start: string): Promise<string | null> {
  const dialog = { title, action: "Open", folder: nearestFolder(start), fileName: "" };
  for (;;) {
    const chosen = await browse(ask, dialog);
    if (!chosen) return null;
    Object.assign(dialog, chosen);
    const path = join(chosen.folder, basename(chosen.fileName));
    // An empty name would leave the folder itself as the path, and a missing file gives undefined
    // instead of throwing. Either way the dialog comes back.
    if (chosen.fileName && statSync(path, { throwIfNoEntry: false })?.isFile()) return path;
  }
}

/** The proposed folder need not exist, as a user without downloads has none for them. */
function nearestFolder(folder: string): string {
  // The root is its own parent, which ends the climb. For a missing "/home/a/Downloads" the result
  // is "/home/a" if that exists.
  return existsSync(folder) || dirname(folder) === folder ? folder : nearestFolder(dirname(folder));
}

export async function askSavePath(ask: Ask, defaultPath: string, filters: FileFilter[]): Promise<string | null> {
  const dialog = {
    title: "Save as",
    action: "Save",
    folder: nearestFolder(dirname(defaultPath)),
    fileName: basename(defaultPath),
  };
  for (;;) {
    const chosen = await browse(ask, dialog);
    if (!chosen) return null;
    Object.assign(dialog, chosen);
    // A name is no path: what stands before a slash would lead to another folder than the one shown.
    const name = basename(chosen.fileName);
    if (!name || name === "." || name === "..") continue;
    const ending = filters[0]?.extensions[0];
    // With "pdf" as the first ending, "report" becomes "report.pdf" while "notes.txt" stays as
    // typed. An ending of "*" adds nothing.
    const path = join(chosen.folder, extname(name) || !ending || ending === "*" ? name : `${name}.${ending}`);
    if (!existsSync(path)) return path;
    const answer = await askMessage(ask, {
      type: "warning",
      title: "Save as",
      message: `Replace “${basename(path)}”?`,
      detail: "A file of this name is already in the folder. Its content would be lost.",
      buttons: ["Cancel", "Replace"],
      defaultId: 0,
      cancelId: 0,
    });
    // 1 is the place of Replace among the buttons; any other answer returns to the dialog with the
    // name kept.
    if (answer === 1) return path;
  }
}

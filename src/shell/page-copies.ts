/*
 * Takes pictures, files and text out of pages and puts them into a file or on the clipboard. A
 * saved resource and a finished download go the same way: a save dialog proposes a place in the
 * downloads folder, an answer without a path writes nothing, and an error ends in a message box.
 * Copying asks nothing and reports a failure with a short notice instead.
 */
import { copyFile, rm, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { messageOf } from "../shared/message-of";
import type { DevToolsSession } from "./browser/devtools";
import { allowDownloads, takeDownloads } from "./browser/downloads";
import { askSavePath } from "./drawn/file-dialogs";
import type { Panels } from "./drawn/panels";
import { writePicture, writeText } from "./drawn/write-clipboard";
import type { PageMenus } from "./page-menus";
import { writeSystemClipboard } from "./system/clipboard";
import type { ShellPage } from "./types";
import type { DesktopWindow } from "./windows/desktop-window";
import type { OpenWindows } from "./windows/open-windows";
import { proposedName, readResource } from "./windows/page-resources";

export interface PageCopiesParts {
  windows: OpenWindows;
  panels: Panels;
  menus: PageMenus;
  downloads: () => string;
  /** Where files lie until their user has said where they belong. */
  aside: string;
  notice: (sentence: string) => void;
}

/** What the user takes out of a page: into a file, or the clipboard. */
export class PageCopies {
  constructor(private readonly parts: PageCopiesParts) {}

  async save(window: DesktopWindow, url: string, name?: string): Promise<void> {
    const { opened } = window;
    if (!opened) return;
    await this.tellFailure(window, async () => {
      // Read before the question is put, so a resource that can't be loaded is reported without
      // first asking for a place.
      const { bytes, mimeType } = await readResource(opened.live, url);
      const path = await this.askWhere(window, proposedName(url, mimeType, name));
      if (path) await writeFile(path, bytes);
    });
  }

  /**
   * Asks where to put what pages hand over. While the browser asked, it would take no closing of the window without a
   * question of its own. `root` is its own session.
   */
  async takeDownloads(root: DevToolsSession): Promise<void> {
    const { aside, windows } = this.parts;
    await takeDownloads(root, aside, async (file, name) => {
      const window = windows.front();
      await this.tellFailure(window, async () => {
        // Thrown in here and not earlier, so a download without a file ends in the same message
        // box as a failed copy.
        if (!file) throw new Error(`${name} could not be loaded.`);
        const path = await this.askWhere(window, name);
        if (path) await copyFile(file, path);
      });
      // Reached after a saved, a declined and a failed copy alike, since `tellFailure` catches the
      // error; the file set aside would otherwise stay behind.
      if (file) await rm(file, { force: true });
      allowDownloads(root);
    });
  }

  private askWhere(window: DesktopWindow | null, name: string): Promise<string | null> {
    const { panels, downloads } = this.parts;
    return panels.converse(window, (ask) => askSavePath(ask, join(downloads(), name), []));
  }

  private async tellFailure(window: DesktopWindow | null, save: () => Promise<void>): Promise<void> {
    try {
      await save();
    } catch (error) {
      const words = { title: "Save as", message: "The file was not saved.", detail: messageOf(error) };
      await this.parts.panels.messageBox({ type: "error", buttons: ["OK"], ...words }, window);
    }
  }

  async copyImage(page: ShellPage, x: number, y: number): Promise<void> {
    const { windows, menus, notice } = this.parts;
    const opened = windows.ofPage(page)?.opened;
    const url = menus.pictureAt(page, x, y);
    if (!opened || !url) return;
    try {
      const { bytes, mimeType } = await readResource(opened.live, url);
      // The bytes travel as text: a PNG of the bytes 1, 2, 3 would become
      // "data:image/png;base64,AQID".
      await opened.world.run(writePicture, `data:${mimeType};base64,${bytes.toString("base64")}`);
    } catch {
      notice("A picture could not be copied.");
    }
  }

  async copyText(text: string): Promise<void> {
    const world = this.parts.windows.focused()?.opened?.world;
    // Both outcomes become a boolean, so a refusal doesn't throw but leads on to the system's own
    // tool. Without a focused window `writing` is undefined, which counts as a refusal too.
    const writing = world?.run(writeText, text).then(
      () => true,
      () => false,
    );
    if (!(await writing) && !(await writeSystemClipboard(text)))
      this.parts.notice("Nothing on this system takes the copied text.");
  }
}

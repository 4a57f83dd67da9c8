import { writeFile } from "node:fs/promises";
import { join } from "node:path";
import { messageOf } from "../shared/message-of";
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
  notice: (sentence: string) => void;
}

/** What the user takes out of a page: into a file, or the clipboard. */
export class PageCopies {
  constructor(private readonly parts: PageCopiesParts) {}

  async save(window: DesktopWindow, url: string): Promise<void> {
    if (!window.opened) return;
    const { panels, downloads } = this.parts;
    try {
      const { bytes, mimeType } = await readResource(window.opened.live, url);
      const proposed = join(downloads(), proposedName(url, mimeType));
      const path = await panels.converse(window, (ask) => askSavePath(ask, proposed, []));
      if (path) await writeFile(path, bytes);
    } catch (error) {
      const words = { title: "Save as", message: "The file was not saved.", detail: messageOf(error) };
      await panels.messageBox({ type: "error", buttons: ["OK"], ...words }, window);
    }
  }

  async copyImage(page: ShellPage, x: number, y: number): Promise<void> {
    const { windows, menus, notice } = this.parts;
    const opened = windows.ofPage(page)?.opened;
    const url = menus.pictureAt(page, x, y);
    if (!opened || !url) return;
    try {
      const { bytes, mimeType } = await readResource(opened.live, url);
      await opened.world.run(writePicture, `data:${mimeType};base64,${bytes.toString("base64")}`);
    } catch {
      notice("A picture could not be copied.");
    }
  }

  async copyText(text: string): Promise<void> {
    const world = this.parts.windows.focused()?.opened?.world;
    const writing = world?.run(writeText, text).then(
      () => true,
      () => false,
    );
    if (!(await writing) && !(await writeSystemClipboard(text)))
      this.parts.notice("Nothing on this system takes the copied text.");
  }
}

/*
 * Turns messages from watched pages into menus, zooming, reloading and quitting. A right click is
 * moved from its frame's coordinates to those of the whole page, remembered as the last target and
 * then handed to listeners, who can open a menu with `popup`. The remembered target later answers
 * which picture lay at that point.
 */
import type { DevToolsSession } from "./browser/devtools";
import { letFail } from "./browser/live-page";
import type { Panels } from "./drawn/panels";
import type { ShellWorld } from "./drawn/shell-world";
import type { FromPage } from "./drawn/watch-page";
import { Emitter } from "./emitter";
import type { ContextMenuTarget, MenuItem, ShellPage, Unsubscribe } from "./types";
import type { DesktopWindow } from "./windows/desktop-window";
import { runRole } from "./windows/menu-roles";

/** A frame reports points within itself; its menu opens over the whole page. */
async function frameCorner(session: DevToolsSession, frameId: string): Promise<{ x: number; y: number }> {
  await session.send("DOM.enable");
  try {
    const { backendNodeId } = await session.send("DOM.getFrameOwner", { frameId });
    const { model } = await session.send("DOM.getBoxModel", { backendNodeId });
    // `content` lists the corners as x, y pairs from the top left on, so the first two numbers are
    // where the frame's content begins.
    return { x: model.content[0] ?? 0, y: model.content[1] ?? 0 };
  } finally {
    await session.send("DOM.disable");
  }
}

/** The application's menu, the menus under the pointer, and what their entries do. */
export class PageMenus {
  private readonly events = new Emitter<{ target: ContextMenuTarget }>();
  private applicationMenu: MenuItem[] = [];
  private last: ContextMenuTarget | null = null;

  constructor(
    private readonly panels: Panels,
    private readonly quit: () => void,
  ) {}

  setApplicationMenu(menu: MenuItem[]): void {
    this.applicationMenu = menu;
  }

  /** The address of the picture under the last right click, if that was here. */
  pictureAt(page: ShellPage, x: number, y: number): string | null {
    // The points must match exactly, in coordinates of the whole page as listeners received them.
    // Each new right click replaces the one before.
    const isSame = this.last?.page === page && this.last.x === x && this.last.y === y;
    return (isSame && this.last?.mediaType === "image" && this.last.srcUrl) || null;
  }

  onContextMenu(listener: (target: ContextMenuTarget) => void): Unsubscribe {
    return this.events.on("target", listener);
  }

  popup(items: MenuItem[], window: DesktopWindow | null, at: { x: number; y: number }, isBar = false): void {
    const choose = async () => {
      const item = await this.panels.menu(items, window, at, isBar);
      if (item) this.run(item, window);
    };
    void choose();
  }

  /**
   * An entry may have both: its role runs first, then its own `click`.
   */
  run({ role, click }: MenuItem, window: DesktopWindow | null): void {
    if (role) runRole(role, window, this.quit);
    click?.();
  }

  adopt(window: DesktopWindow, world: ShellWorld): void {
    world.events.on("message", ({ message, frameId }) => letFail(this.react(window, message, frameId)));
  }

  private async react(window: DesktopWindow, message: FromPage, frameId: string): Promise<void> {
    if (message[0] === "menu") {
      const [, target] = message;
      const live = window.opened?.live;
      // Points in the main frame already count from the page's corner and need no shift.
      const corner = live && frameId !== live.mainFrameId ? await frameCorner(live.session, frameId) : { x: 0, y: 0 };
      // A click at 10, 5 in a frame whose content begins at 40, 120 becomes 50, 125.
      const at = { x: target.x + corner.x, y: target.y + corner.y };
      // Set before the event goes out, so a listener that asks `pictureAt` at once finds this
      // click and not the last one.
      this.last = { ...target, ...at, page: window.page, window };
      this.events.emit("target", this.last);
    } else if (message[0] === "menu-bar") {
      if (this.applicationMenu.length) this.popup(this.applicationMenu, window, { x: 0, y: 0 }, true);
    } else if (message[0] === "zoom") window.zoom(message[1]);
    else if (message[0] === "quit") this.quit();
    else if (message[0] === "reload") runRole(message[1] ? "forceReload" : "reload", window, this.quit);
    else if (message[0] === "popup") window.popupAsked(message[1]);
  }
}

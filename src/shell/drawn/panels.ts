import { setTimeout as delay } from "node:timers/promises";
import type { BrowserProcess, OpenedPage } from "../browser/browser-process";
import { letFail } from "../browser/live-page";
import type { MenuItem, MessageBoxOptions } from "../types";
import type { DesktopWindow } from "../windows/desktop-window";
import { WindowFrame } from "../windows/window-frame";
import { itemAt, menuHtml } from "./menu-html";
import { menuKeys } from "./menu-keys";
import { messageBoxHtml } from "./message-box";
import { PANEL_CSS } from "./panel-css";
import { PageScriptError, ShellWorld } from "./shell-world";
import { type Panel, type PanelAnswer, showPanel } from "./show-panel";

const RELOAD_PAUSE_MS = 50;
const BACKGROUND = { dark: "#0c0f14", light: "#ffffff" };
const ALONE = { width: 460, height: 260 };

/** Shows one panel after the other to the same user and gives each answer; null once the place it stood in is gone. */
export type Ask = (panel: Pick<Panel, "html" | "staysFor">) => Promise<PanelAnswer | null>;

/** What the browser cannot draw: boxes and menus over a window's page, or in a small window where none is open. */
export class Panels {
  private readonly queues = new WeakMap<DesktopWindow, Promise<unknown>>();

  constructor(
    private readonly browser: BrowserProcess,
    private readonly isDark: () => boolean,
    private readonly frontWindow: () => DesktopWindow | null,
  ) {}

  /** Panels over the same window wait for each other. */
  async converse<Result>(
    over: DesktopWindow | null,
    talk: (ask: Ask, isAlone: boolean) => Promise<Result>,
  ): Promise<Result> {
    const window = over?.isVisible() ? over : this.frontWindow();
    if (!window) return this.converseAlone(talk);
    const before = this.queues.get(window) ?? Promise.resolve();
    const turn = before.then(() => talk((panel) => this.askOver(window, panel), false));
    this.queues.set(
      window,
      turn.catch(() => {}),
    );
    return turn;
  }

  private show(world: ShellWorld, panel: Pick<Panel, "html" | "staysFor" | "menuAt">): Promise<PanelAnswer | null> {
    return world.run(showPanel, { ...panel, css: PANEL_CSS, isDark: this.isDark() }, menuKeys);
  }

  private async askOver(window: DesktopWindow, panel: Pick<Panel, "html" | "staysFor">): Promise<PanelAnswer | null> {
    return this.askIn(async () => {
      await window.whenOpen();
      return window.opened?.world;
    }, panel);
  }

  /** A page that loads anew takes the panel with it; it is shown again, since its question still stands. */
  private async askIn(
    findWorld: () => Promise<ShellWorld | null | undefined>,
    panel: Pick<Panel, "html" | "staysFor">,
  ): Promise<PanelAnswer | null> {
    for (;;) {
      const world = await findWorld();
      if (!world) return null;
      try {
        return await this.show(world, panel);
      } catch (error) {
        if (error instanceof PageScriptError) throw error;
        await delay(RELOAD_PAUSE_MS);
      }
    }
  }

  private async converseAlone<Result>(talk: (ask: Ask, isAlone: boolean) => Promise<Result>): Promise<Result> {
    const backgroundColor = BACKGROUND[this.isDark() ? "dark" : "light"];
    const opened: OpenedPage = await this.browser.openPage({ kind: "box", backgroundColor, bounds: ALONE });
    let world: ShellWorld | null = new ShellWorld(opened.session, opened.targetId);
    void opened.ended.then(() => {
      world = null;
    });
    letFail(opened.session.send("Runtime.runIfWaitingForDebugger"));
    // The browser gives a further window the size of the last one.
    new WindowFrame(opened.session).setBounds(ALONE);
    try {
      return await talk((panel) => this.askIn(async () => world, panel), true);
    } finally {
      letFail(opened.session.send("Page.close"));
    }
  }

  async messageBox(options: MessageBoxOptions, over: DesktopWindow | null): Promise<number> {
    return this.converse(over, (ask, isAlone) => askMessage(ask, options, isAlone));
  }

  async menu(
    items: MenuItem[],
    over: DesktopWindow | null,
    at: { x: number; y: number },
    isBar = false,
  ): Promise<MenuItem | null> {
    const world = (over ?? this.frontWindow())?.opened?.world;
    if (!world) return null;
    const chosen = await this.show(world, { html: menuHtml(items, isBar), menuAt: at }).catch(() => null);
    return chosen ? (itemAt(items, chosen.answer) ?? null) : null;
  }
}

/** Gives the index of the chosen button; leaving the box counts as `cancelId`, and without one as the last button. */
export async function askMessage(ask: Ask, options: MessageBoxOptions, isAlone = false): Promise<number> {
  const left = options.cancelId ?? options.buttons.length - 1;
  const chosen = await ask({ html: messageBoxHtml({ ...options, cancelId: left }, isAlone) });
  return chosen ? Number(chosen.answer) : left;
}

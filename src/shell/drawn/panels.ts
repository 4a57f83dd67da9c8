import { randomUUID } from "node:crypto";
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
  private readonly queues = new WeakMap<DesktopWindow | Panels, Promise<unknown>>();
  /** The boxes that stand or wait, by what they say. */
  private readonly boxes = new Map<string, { place: DesktopWindow | null }>();
  /** Where each one stands, and how often all had been left when it was asked for. */
  private readonly standing = new Set<{ world: ShellWorld; since: number }>();
  /** How often all were left. */
  private leavings = 0;
  /** The small window of the panel that stands over none. */
  private alone: WindowFrame | null = null;

  constructor(
    private readonly browser: BrowserProcess,
    private readonly isDark: () => boolean,
    private readonly frontWindow: () => DesktopWindow | null,
  ) {}

  private placeFor(over: DesktopWindow | null): DesktopWindow | null {
    return over?.isVisible() ? over : this.frontWindow();
  }

  /** Panels over the same window wait for each other, and so do those over none. */
  async converse<Result>(
    over: DesktopWindow | null,
    talk: (ask: Ask, isAlone: boolean) => Promise<Result>,
    since = this.leavings,
  ): Promise<Result> {
    const window = this.placeFor(over);
    const place = window ?? this;
    const before = this.queues.get(place) ?? Promise.resolve();
    const turn = before.then(() => {
      if (window) return talk((panel) => this.askOver(window, panel, since), false);
      // A window may have come back while it waited.
      return this.placeFor(over) ? this.converse(over, talk, since) : this.converseAlone(talk, since);
    });
    this.queues.set(
      place,
      turn.catch(() => {}),
    );
    return turn;
  }

  /** Whoever was asked has gone: nothing that stands or waits is for who comes next. */
  leaveAll(): void {
    this.leavings++;
    for (const { world, since } of this.standing)
      if (since < this.leavings) letFail(world.run((page) => page.tamberlynPanel?.host.remove()));
  }

  private show(
    world: ShellWorld,
    panel: Pick<Panel, "html" | "staysFor" | "menuAt">,
    since = this.leavings,
  ): Promise<PanelAnswer | null> {
    const place = { world, since };
    this.standing.add(place);
    const ownName = `--${randomUUID()}-`;
    const css = PANEL_CSS.replaceAll("var(--", `var(${ownName}`);
    const answer = world.run(showPanel, { ...panel, css, ownName, isDark: this.isDark() }, menuKeys);
    return answer.finally(() => this.standing.delete(place));
  }

  private async askOver(
    window: DesktopWindow,
    panel: Pick<Panel, "html" | "staysFor">,
    since: number,
  ): Promise<PanelAnswer | null> {
    const findWorld = async () => {
      await window.whenOpen();
      return window.opened?.world;
    };
    return this.askIn(findWorld, panel, since);
  }

  /** A page that loads anew takes the panel with it; it is shown again, since its question still stands. */
  private async askIn(
    findWorld: () => Promise<ShellWorld | null | undefined>,
    panel: Pick<Panel, "html" | "staysFor">,
    since: number,
  ): Promise<PanelAnswer | null> {
    for (;;) {
      const world = await findWorld();
      if (!world || since < this.leavings) return null;
      try {
        return await this.show(world, panel, since);
      } catch (error) {
        if (error instanceof PageScriptError) throw error;
        await delay(RELOAD_PAUSE_MS);
      }
    }
  }

  private async converseAlone<Result>(
    talk: (ask: Ask, isAlone: boolean) => Promise<Result>,
    since: number,
  ): Promise<Result> {
    const backgroundColor = BACKGROUND[this.isDark() ? "dark" : "light"];
    const opened: OpenedPage = await this.browser.openPage({ kind: "box", backgroundColor, bounds: ALONE });
    let world: ShellWorld | null = new ShellWorld(opened.session, opened.targetId);
    void opened.ended.then(() => {
      world = null;
    });
    letFail(opened.session.send("Runtime.runIfWaitingForDebugger"));
    // The browser gives a further window the size of the last one.
    const frame = new WindowFrame(opened.session);
    frame.setBounds(ALONE);
    this.alone = frame;
    try {
      return await talk((panel) => this.askIn(async () => world, panel, since), true);
    } finally {
      this.alone = null;
      letFail(opened.session.send("Page.close"));
    }
  }

  /** Shows the panel that stands over no window, which another one may have covered. */
  bringToFront(): void {
    this.alone?.bringToFront();
  }

  /** The same box stands once in a place: whoever asks for it again hears that it was left, and it comes to the front. */
  async messageBox(options: MessageBoxOptions, over: DesktopWindow | null): Promise<number> {
    const place = this.placeFor(over);
    const text = JSON.stringify(options);
    if (this.boxes.get(text)?.place === place) {
      if (!place) this.bringToFront();
      return leftAnswer(options);
    }
    const box = { place };
    this.boxes.set(text, box);
    try {
      const since = options.isForAnybody ? Number.POSITIVE_INFINITY : this.leavings;
      return await this.converse(over, (ask, isAlone) => askMessage(ask, options, isAlone), since);
    } finally {
      if (this.boxes.get(text) === box) this.boxes.delete(text);
    }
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

/** Leaving a box counts as `cancelId`, and without one as the last button. */
const leftAnswer = ({ cancelId, buttons }: MessageBoxOptions): number => cancelId ?? buttons.length - 1;

/** Gives the index of the chosen button. */
export async function askMessage(ask: Ask, options: MessageBoxOptions, isAlone = false): Promise<number> {
  const left = leftAnswer(options);
  const chosen = await ask({ html: messageBoxHtml({ ...options, cancelId: left }, isAlone) });
  return chosen ? Number(chosen.answer) : left;
}

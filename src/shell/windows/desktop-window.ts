import { setTimeout as delay } from "node:timers/promises";
import { isDeepStrictEqual } from "node:util";
import type { BrowserProcess, OpenedPage } from "../browser/browser-process";
import { boundFrames } from "../browser/frame-memory";
import { type BridgeRequest, LivePage, LoadError, letFail } from "../browser/live-page";
import { ShellWorld } from "../drawn/shell-world";
import { leaveUnasked, type WindowReport } from "../drawn/watch-page";
import { Emitter } from "../emitter";
import type { PageConstants } from "../shell-settings";
import type { ConsoleEntry, RawImage, Rect, ShellWindow, TitleBarOverlay, Unsubscribe, WindowOptions } from "../types";
import { DesktopPage } from "./desktop-page";
import { type PageBearer, PageGuard } from "./page-guard";
import { grantPermissions } from "./permissions";
import { WindowFrame } from "./window-frame";

interface WindowEvents {
  "ready-to-show": undefined;
  /** What an earlier document of the page knew is gone; "loaded" follows when this one is whole. */
  "document-started": undefined;
  loaded: undefined;
  focus: undefined;
  blur: undefined;
  resized: undefined;
  hidden: undefined;
  ended: undefined;
  closed: undefined;
  console: ConsoleEntry;
  "load-failed": { code: number; description: string; url: string };
}

/** What a window needs of the shell around it. */
export interface WindowSurroundings {
  browser: BrowserProcess;
  pageConstants: PageConstants;
  isQuitting(): boolean;
  answer(window: DesktopWindow, request: BridgeRequest): void;
  /** Sets a page up that has just come to life, before it loads anything. */
  prepare(window: DesktopWindow, live: LivePage, world: ShellWorld): Promise<void>;
  bearerFor(window: DesktopWindow): PageBearer | null;
  saveDownload(window: DesktopWindow, url: string, name?: string): Promise<void>;
  openDevTools(targetId: string): void;
  /** Brings it to its user, or them to it, where it is on another virtual desktop. */
  fetch(window: DesktopWindow, place: { width: number; height: number }, wasAway: boolean): void;
  flash(window: DesktopWindow, on: boolean): void;
  setOverlayIcon(window: DesktopWindow, icon: RawImage | null, description: string): void;
  didNotOpen(error: Error): void;
  /** A window was closed, hidden or destroyed. */
  changed(): void;
}

/** All that exists only while the browser shows the window. */
interface Opened {
  live: LivePage;
  world: ShellWorld;
  guard: PageGuard;
  frame: WindowFrame;
  targetId: string;
}

/** The browser names its failures and gives no number; this one stands for a failed load in general. */
const LOAD_FAILED = -2;

const LEAVING_MS = 2_000;

/** What a press sets off may ask the engine first. */
const PRESS_COUNTS_FOR_MS = 5_000;

/** What a page may take to hear that it is to go. */
const BUSY_MS = 500;

/** Desktops draw none that is higher. */
const TITLE_BAR = 40;

const INLINE_DOCUMENTS = ["data:", "blob:"];

/** How much of the first lies in the second. */
function partWithin({ x, y, width, height }: Rect, area: Rect): number {
  const shared = (from: number, length: number, start: number, room: number) =>
    Math.max(0, Math.min(from + length, start + room) - Math.max(from, start)) / length;
  return shared(x, width, area.x, area.width) * shared(y, height, area.y, area.height);
}

export class DesktopWindow implements ShellWindow {
  readonly kind: WindowOptions["kind"];
  readonly page: DesktopPage;
  opened: Opened | null = null;
  workArea: Rect | null = null;
  pixelRatio = 1;
  private isPrinting = false;
  private readonly events = new Emitter<WindowEvents>();
  private place: Partial<Rect> & { width: number; height: number };
  private content: { width: number; height: number } | null = null;
  private backgroundColor: string;
  private zoomLevel = 0;
  private opening: Promise<void> | null = null;
  /** The address that the browser was last told to load. */
  private asked = "";
  private isShown = false;
  private hasFocus = false;
  private isSmall = false;
  private isLocked = false;
  /** It was closed or on the taskbar, until it is brought to the front. */
  private wasAway = false;
  /** Since when it is on its way to the taskbar. */
  private leavesSince = Number.NEGATIVE_INFINITY;
  /** A place that was given while it was minimised; the browser takes it once the window is back. */
  private comesTo: Partial<Rect> | null = null;
  private isGone = false;
  private pressed = Number.NEGATIVE_INFINITY;

  constructor(
    private readonly options: WindowOptions,
    private readonly around: WindowSurroundings,
  ) {
    this.kind = options.kind;
    this.place = { width: options.width, height: options.height };
    this.backgroundColor = options.backgroundColor;
    this.page = new DesktopPage({
      load: (url) => this.load(url),
      prepareReload: () => Promise.race([this.opened?.world.run(leaveUnasked), delay(BUSY_MS)]),
      saveDownload: (url, name) => around.saveDownload(this, url, name),
    });
  }

  // The browser shows a window as soon as it opens one, so a hidden one waits.
  private async load(url: string): Promise<void> {
    if (!this.asked) {
      await Promise.resolve();
      this.events.emit("ready-to-show", undefined);
    }
    if (this.opening || !this.opened) {
      if (this.isShown) await this.open();
      if (!this.opened || this.asked === url) return;
    }
    await this.navigate(this.opened.live, url);
  }

  private async navigate(live: LivePage, url: string): Promise<void> {
    this.asked = url;
    try {
      await live.load(url);
    } catch (error) {
      const description = error instanceof LoadError ? error.description : String(error);
      this.events.emit("load-failed", { code: LOAD_FAILED, description, url });
      throw error;
    }
  }

  private open(): Promise<void> {
    if (!this.opening) {
      this.page.isComing = true;
      this.opening = this.openPage().finally(() => {
        this.opening = null;
      });
    }
    return this.opening;
  }

  /** Resolves when the window is open or has no reason to be. */
  async whenOpen(): Promise<void> {
    await this.opening?.catch(() => {});
  }

  private async openPage(): Promise<void> {
    const { browser, pageConstants } = this.around;
    const { kind, bridge: hasBridge, policy } = this.options;
    const { backgroundColor } = this;
    const page = await browser.openPage({ kind, backgroundColor, bounds: this.place });
    const { session, targetId } = page;
    const frame = new WindowFrame(session);
    if (this.isGone) return frame.close();
    // The browser opens a further window where the last one of its kind stood.
    frame.setBounds(this.place);
    const guard = new PageGuard(page, policy, () => this.page.address(), this.around.bearerFor(this), hasBridge);
    const refusedSchemes = INLINE_DOCUMENTS.filter((url) => !policy.allowNavigation({ url, isMainFrame: false }));
    const world = new ShellWorld(session, targetId, refusedSchemes);
    const allowsWorker = (url: string) => guard.mayRead(url);
    const mayClose = () => this.isGone || this.around.isQuitting();
    const options = { hasBridge, pageConstants, backgroundColor, allowsWorker, mayClose };
    const setups = [guard.adopt, world.adopt, boundFrames(session, browser)];
    const live = new LivePage(session, targetId, options, setups);
    this.opened = { live, world, guard, frame, targetId };
    this.watch(this.opened, page);
    if (!this.isShown) this.putAway();
    try {
      await Promise.all([
        this.around.prepare(this, live, world),
        // By the browser's own session: what a page's session has said ends with that page, for all windows.
        browser.session().then((root) => root && grantPermissions(root, policy, this.page.address())),
        live.start(),
      ]);
      if (this.zoomLevel) frame.setZoom(this.zoomLevel);
      await this.navigate(live, this.page.address());
    } catch (error) {
      // Closed or hidden meanwhile: that is no failure.
      if (this.opened?.live === live) throw error;
    }
  }

  private watch({ live, world }: Opened, page: OpenedPage): void {
    this.page.connect(live);
    live.events.on("request", (request) => this.around.answer(this, request));
    live.events.on("popup", (url) => this.popupAsked(url));
    live.events.on("close-refused", () => this.hide());
    live.events.on("crashed", () => {
      const stopWaiting = live.events.on("document-started", () => {
        stopWaiting();
        // The browser gives the keyboard to the page that comes back only when the window comes to the front anew.
        if (this.hasFocus) this.opened?.frame.bringToFront();
      });
    });
    live.events.on("strayed", (url) => {
      this.options.policy.onNavigationRefused?.(url);
      letFail(this.navigate(live, this.page.address()));
    });
    live.events.on("console", (entry) => this.events.emit("console", entry));
    live.events.on("document-started", () => this.events.emit("document-started", undefined));
    live.events.on("loaded", () => this.events.emit("loaded", undefined));
    world.events.on("window", (report) => letFail(this.reported(report)));
    world.events.on("message", ({ message }) => {
      if (message[0] === "press") {
        this.pressed = performance.now();
        // Not every locker tells that it has ended.
        if (this.isLocked) this.setLocked(false);
      }
      if (message[0] === "print") this.isPrinting = message[1];
    });
    void page.ended.then((how) => this.pageEnded(how));
  }

  private async reported({ hasFocus, isVisible, workArea, pixelRatio, content }: WindowReport): Promise<void> {
    this.pixelRatio = pixelRatio;
    const isResized = content.width !== this.content?.width || content.height !== this.content.height;
    this.content = content;
    if (isResized) this.events.emit("resized", undefined);
    const { isHeadless } = this.around.browser;
    const { state, place } = (await this.opened?.frame.look()) ?? {};
    if (!place || this.isGone) return;
    // Its screen may have been unplugged. On the same one its user may let it hang over the edge.
    const isLost = !isDeepStrictEqual(workArea, this.workArea) && partWithin(place, workArea) < 0.5;
    const isNew = !this.workArea;
    this.workArea = workArea;
    if (state === "normal") this.place = place;
    if (state === "minimized") this.leavesSince = Number.NEGATIVE_INFINITY;
    // One that fills the screen becomes smaller first. Without a window manager none ever gets there.
    const isLeaving = performance.now() - this.leavesSince < LEAVING_MS;
    if (!isHeadless && !isLeaving) {
      this.isSmall = state === "minimized";
      // Its user brought it back from the taskbar.
      if (isVisible && !this.isSmall) this.isShown = true;
    }
    this.setFocus(hasFocus && this.isShown && !this.isLocked);
    if (state !== "normal") return;
    if ((isNew || isLost) && !isHeadless) this.fitScreen(place, workArea);
    else this.keepMinimum(place);
  }

  /** Nobody reads what comes while the screen is locked, though the window may still have the focus. */
  setLocked(isLocked: boolean): void {
    this.isLocked = isLocked;
    const expression = isLocked
      ? `document.hasFocus = () => false; dispatchEvent(new Event("blur"));`
      : `delete document.hasFocus; if (document.hasFocus()) dispatchEvent(new Event("focus"));`;
    if (this.opened) letFail(this.opened.live.session.send("Runtime.evaluate", { expression }));
  }

  /** Not every desktop does so with a new window, and its lower end would be out of reach. */
  private fitScreen(place: Rect, { x, y, ...area }: Rect): void {
    const { minWidth = 0, minHeight = 0 } = this.options;
    // A title bar that the desktop draws lies above the place that the browser tells.
    const top = Math.max(y, Math.min(place.y, y + TITLE_BAR));
    const bottom = y + area.height;
    const width = Math.max(minWidth, Math.min(place.width, area.width));
    const height = Math.max(minHeight, Math.min(place.height, bottom - top));
    const inside = {
      x: Math.max(x, Math.min(place.x, x + area.width - width)),
      y: Math.max(top, Math.min(place.y, bottom - height)),
      width,
      height,
    };
    if (!isDeepStrictEqual(inside, place)) this.setBounds(inside);
  }

  /** The browser knows no smallest size for its windows. */
  private keepMinimum({ width, height }: Rect): void {
    const { minWidth = 0, minHeight = 0 } = this.options;
    if (width < minWidth || height < minHeight)
      this.setBounds({ width: Math.max(width, minWidth), height: Math.max(height, minHeight) });
  }

  private pageEnded(how: "closed" | "lost"): void {
    this.opened?.live.events.emit("ended", undefined);
    this.opened = null;
    this.page.disconnect();
    this.setFocus(false);
    if (this.isGone || this.around.isQuitting()) return;
    this.events.emit("ended", undefined);
    if (how === "closed") this.markHidden();
    void this.whenOpen().then(() => this.comeBack());
  }

  /** Also hidden, the main page tells its user what their agents need. */
  private comeBack(): void {
    if (this.isShown) this.show();
    else if (this.kind === "main" && !this.opened && !this.isGone && !this.around.isQuitting()) this.reopen();
  }

  private reopen(): void {
    this.open().catch((error) => {
      if (error instanceof LoadError) return;
      this.markHidden();
      this.around.didNotOpen(error);
    });
  }

  /** The browser lets nobody close its preview but who sits there; it goes with the document. */
  leavePrinting(): void {
    if (this.isPrinting) this.page.reload();
    this.isPrinting = false;
  }

  popupAsked(url: string): void {
    this.options.policy.onPopup(url);
  }

  show(): void {
    if (this.isGone) return;
    this.isShown = true;
    if (this.opened) this.restore();
    else if (this.page.address()) this.reopen();
  }

  hide(): void {
    this.markHidden();
    this.putAway();
  }

  private markHidden(): void {
    if (!this.isShown) return;
    this.isShown = false;
    this.setFocus(false);
    this.events.emit("hidden", undefined);
    this.around.changed();
  }

  /** The browser can hide no window; a minimised one keeps its page. */
  private putAway(): void {
    if (!this.around.browser.isHeadless) this.minimize();
  }

  minimize(): void {
    this.isSmall = true;
    this.leavesSince = performance.now();
    this.opened?.frame.setState("minimized");
  }

  restore(): void {
    if (!this.isSmall) return;
    this.isSmall = false;
    this.wasAway = true;
    this.leavesSince = Number.NEGATIVE_INFINITY;
    const { comesTo } = this;
    this.comesTo = null;
    if (comesTo) letFail(this.opened?.frame.restoreTo(comesTo) ?? Promise.resolve());
    else this.opened?.frame.setState("normal");
  }

  async toggleFullScreen(): Promise<void> {
    const frame = this.opened?.frame;
    frame?.setState((await frame.look()).state === "fullscreen" ? "normal" : "fullscreen");
  }

  focus(): void {
    this.restore();
    if (!this.opened) return;
    this.opened.frame.bringToFront();
    this.around.fetch(this, this.place, this.wasAway);
    this.wasAway = false;
  }

  /** One step in or out; 0 goes back to the actual size. */
  zoom(step: -1 | 0 | 1): void {
    this.zoomLevel = step && this.zoomLevel + step;
    this.opened?.frame.setZoom(this.zoomLevel);
  }

  isVisible(): boolean {
    return this.isShown;
  }

  isFocused(): boolean {
    return this.hasFocus;
  }

  takePress(): boolean {
    const isNew = performance.now() - this.pressed < PRESS_COUNTS_FOR_MS;
    this.pressed = Number.NEGATIVE_INFINITY;
    return isNew;
  }

  private setFocus(hasFocus: boolean): void {
    if (hasFocus === this.hasFocus) return;
    this.hasFocus = hasFocus;
    this.events.emit(hasFocus ? "focus" : "blur", undefined);
  }

  isMinimized(): boolean {
    return this.isSmall;
  }

  isDestroyed(): boolean {
    return this.isGone;
  }

  destroy(): void {
    if (this.isGone) return;
    this.isGone = true;
    this.isShown = false;
    this.opened?.frame.close();
    this.page.destroy();
    this.events.emit("closed", undefined);
    this.around.changed();
  }

  bounds(): Rect {
    return { x: 0, y: 0, ...this.place };
  }

  contentSize(): { width: number; height: number } {
    return this.content ?? this.place;
  }

  setBounds(bounds: Partial<Rect>): void {
    this.place = { ...this.place, ...bounds };
    if (this.isSmall) this.comesTo = { ...this.comesTo, ...bounds };
    else this.opened?.frame.setBounds(bounds);
  }

  setBackgroundColor(color: string): void {
    this.backgroundColor = color;
    if (this.opened) letFail(this.opened.live.setBackgroundColor(color));
  }

  setTitleBarOverlay(_overlay: TitleBarOverlay): void {
    throw new Error("The browser draws the title bar itself");
  }

  flashFrame(on: boolean): void {
    this.around.flash(this, on);
  }

  setOverlayIcon(icon: RawImage | null, description: string): void {
    this.around.setOverlayIcon(this, icon, description);
  }

  openDevTools(): void {
    const open = async () => {
      await this.whenOpen();
      if (this.opened) this.around.openDevTools(this.opened.targetId);
    };
    letFail(open());
  }

  on<Name extends keyof WindowEvents>(event: Name, listener: (payload: WindowEvents[Name]) => void): Unsubscribe {
    return this.events.on(event, listener);
  }
}

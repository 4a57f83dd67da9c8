/*
 * Keeps one browser page per view and joins it to at most one window at a time. The first load or
 * evaluation opens the page, and later callers share the promise in `opening`, which also tells
 * the other methods whether a page exists. Pictures go from the page's session to a layer in the
 * window's page; input comes back from that layer as messages and is passed on in order. Bounds,
 * start script and address may be set before the page exists and outlast it. Detaching stops the
 * pictures but leaves the page running, while closing is final.
 */
import { randomUUID } from "node:crypto";
import { setTimeout as delay } from "node:timers/promises";
import type { BrowserProcess } from "../browser/browser-process";
import type { DevToolsSession } from "../browser/devtools";
import { allowDownloads, putBeside, takeDownloads } from "../browser/downloads";
import { type BridgeRequest, LivePage, letFail, type SessionSetup } from "../browser/live-page";
import type { PageWorld } from "../drawn/page-world";
import { Emitter } from "../emitter";
import type { PageConstants } from "../shell-settings";
import type { Rect, ShellView, ShellWindow, Unsubscribe, ViewEvents, ViewOptions } from "../types";
import { DesktopPage } from "../windows/desktop-page";
import type { DesktopWindow } from "../windows/desktop-window";
import { PageGuard } from "../windows/page-guard";
import { netErrorCode } from "./net-errors";
import { copiedText, cursorFor, type Point, passOn, type ViewInput } from "./view-input";
import { drawLayer, openLayer, placeLayer, pointOnLayer, removeLayer } from "./view-layer";

const PICTURE = { format: "jpeg", quality: 90 } as const;
/**
 * Holds only until the page is first filmed, which overrides it with the size of the view's place.
 */
const FIRST_SIZE = { width: 1024, height: 768 };
/**
 * Reported when a load is cancelled, for example because another one replaced it, so it does not
 * count as a failure.
 */
const ABORTED = "net::ERR_ABORTED";
const TITLE_HEIGHT = 32;
/** Boxes that a page may put up one after the other; more come only once its user has done something in it. */
const MOST_BOXES = 3;
/** A page that puts them up for ever keeps nobody but itself busy. */
const REFUSAL_MS = 1_000;

export interface ViewSurroundings {
  browser: BrowserProcess;
  /**
   * On null, attaching does nothing and the view stays where it was.
   */
  own(window: ShellWindow): DesktopWindow | null;
  copyText(text: string): void;
  /** The folder for what a tool hands to its user. */
  downloads(): string;
  /** A file that its user hands to the tool; null when they decline. */
  askFile(over: DesktopWindow | null): Promise<string | null>;
  /** For the client's own pages. */
  pageConstants: PageConstants;
  answer(view: WebView, request: BridgeRequest): void;
  /**
   * Calls `onChosen` to have the window's settings copied into the page again.
   */
  adoptTheme(live: LivePage, onChosen: () => void): Promise<void>;
  /** A box that the page itself put up. */
  answerBox(type: string, message: string, over: DesktopWindow | null): Promise<boolean>;
}

/** A page of a tool, painted by a browser without a display and shown as a picture over a window's page. */
export class WebView implements ShellView {
  readonly page: DesktopPage;
  /**
   * Names the layer in the window's page: every drawing call carries it, and messages from the
   * layer are matched against it.
   */
  private readonly id = randomUUID();
  private readonly events = new Emitter<ViewEvents>();
  /**
   * Null means that there is no page; otherwise it is on its way or open. It goes back to null
   * when opening fails or the page ends, so that the next call opens a new one.
   */
  private opening: Promise<LivePage> | null = null;
  private window: DesktopWindow | null = null;
  private stops: Unsubscribe[] = [];
  /**
   * Kept while detached too, so a view can be placed before it is shown.
   */
  private rect: Rect = { x: 0, y: 0, width: 0, height: 0 };
  private startScript = "";
  private startScriptId: string | null = null;
  /**
   * The newest place whose cursor has not been asked for yet; null when none is waiting.
   */
  private pointer: Point | null = null;
  private cursor = "";
  private isAskingCursor = false;
  /**
   * Counts the boxes since the last press or key; `take` sets it back to 0.
   */
  private boxes = 0;
  /** Each press opens one link at most. */
  private hasPressed = false;
  /** One after the other, as its user made them. */
  private inputs: Promise<unknown> = Promise.resolve();

  constructor(
    private readonly options: ViewOptions,
    private readonly around: ViewSurroundings,
  ) {
    this.page = new DesktopPage({
      load: async (url) => (await this.open()).load(url),
      prepareReload: async () => {},
      saveDownload: async () => {},
    });
  }

  private open(): Promise<LivePage> {
    if (this.page.isDestroyed()) return Promise.reject(new Error("The view was closed"));
    // Without this reset, one failed start would be handed to every later caller.
    this.opening ??= this.openPage().catch((error) => {
      this.opening = null;
      throw error;
    });
    return this.opening;
  }

  private async openPage(): Promise<LivePage> {
    const { backgroundColor = "#ffffff", policy, css } = this.options;
    const bounds = { x: 0, y: 0, ...FIRST_SIZE };
    const opened = await this.around.browser.openPage({ kind: "view", backgroundColor, bounds });
    const { session, targetId, ended } = opened;
    const guard = new PageGuard(opened, policy, () => this.page.address(), null, false);
    const hasBridge = this.options.bridge === true;
    const look = { hasBridge, pageConstants: this.around.pageConstants, backgroundColor };
    const allowsWorker = (url: string) => (hasBridge ? guard.mayRead(url) : !url.startsWith("file:"));
    const mayAll = { mayClose: () => true, allowsWorker };
    const live = new LivePage(session, targetId, { ...look, ...mayAll }, [guard.adopt, this.takeFiles]);
    this.page.connect(live);
    this.watch(session, targetId);
    if (hasBridge) {
      live.events.on("request", (request) => this.around.answer(this, request));
      live.events.on("popup", (url) => policy.onPopup(url));
    }
    // The event goes out before the disconnect, so that those waiting on the live page hear of its
    // end. A view that was closed on purpose is already destroyed here and reports no failure.
    void ended.then(() => {
      live.events.emit("ended", undefined);
      this.page.disconnect();
      this.opening = null;
      if (!this.page.isDestroyed()) this.events.emit("failed", { code: netErrorCode(""), description: "It ended" });
    });
    const root = await this.around.browser.session();
    // An identifier from an earlier page means nothing to this one, so it must be forgotten before
    // the start script is written.
    this.startScriptId = null;
    // `opening` resolves only after all of these, so the first address loads with scripts, styles
    // and download folder in place. The empty permission list grants nothing and has the browser
    // refuse the rest.
    await Promise.all([
      root?.send("Browser.grantPermissions", { permissions: [] }),
      root && takeDownloads(root, this.around.downloads(), putBeside),
      session.send("Network.enable"),
      session.send("Emulation.setFocusEmulationEnabled", { enabled: true }),
      this.writeStartScript(session),
      hasBridge && this.around.adoptTheme(live, () => letFail(this.shareSettings(session))),
      hasBridge && this.shareSettings(session),
      css && session.send("Page.addScriptToEvaluateOnNewDocument", { source: styled(css), worldName: "Tamberlyn" }),
      live.start(),
    ]);
    // `close` waits for `opening` to resolve before it ends the page, and the throw below makes it
    // reject, so the page has to be closed here.
    if (this.page.isDestroyed()) {
      letFail(session.send("Page.close"));
      throw new Error("The view was closed");
    }
    // A view attached before its page existed has only had its layer placed; the pictures start
    // now.
    if (this.window) await this.film(session);
    return live;
  }

  /**
   * Turns the session's network and page events into the view's own. `document` holds the request
   * of the main frame's latest document, and events of other requests are dropped by comparing
   * with it.
   */
  private watch(session: DevToolsSession, mainFrameId: string): void {
    let document = "";
    let hasFailed = false;
    session.on("Network.requestWillBeSent", ({ requestId, type, frameId }) => {
      if (type !== "Document" || frameId !== mainFrameId) return;
      // A redirect comes as a further event with the same request id, so a chain of redirects
      // gives one "loading".
      if (requestId !== document) this.events.emit("loading", undefined);
      document = requestId;
      hasFailed = false;
    });
    session.on("Network.responseReceived", ({ requestId, response }) => {
      if (requestId === document) this.events.emit("navigated", { url: response.url, status: response.status });
    });
    session.on("Network.loadingFailed", ({ requestId, errorText }) => {
      if (requestId !== document || errorText === ABORTED) return;
      hasFailed = true;
      // "net::ERR_NAME_NOT_RESOLVED" is described as "ERR_NAME_NOT_RESOLVED".
      this.events.emit("failed", { code: netErrorCode(errorText), description: errorText.replace("net::", "") });
    });
    session.on("Page.loadEventFired", () => {
      // The browser's error page fires a load event as well, which must not pass for success.
      if (document && !hasFailed) this.events.emit("loaded", undefined);
    });
    // A page that asks by itself could lay question after question over the window.
    session.on("Page.windowOpen", ({ url, userGesture }) => {
      if (userGesture && this.window) this.options.policy.onPopup(url);
    });
    // A middle click, or one with a key held down.
    session.on("Page.frameRequestedNavigation", ({ url, disposition }) => {
      if (!this.hasPressed || !this.window || !/^new(Tab|Window)$/.test(disposition)) return;
      this.hasPressed = false;
      this.options.policy.onPopup(url);
    });
    session.on("Page.javascriptDialogOpening", ({ type, message }) => {
      if (type === "beforeunload") return;
      const answer = async () => {
        // While attached, counts 0, 1 and 2 are shown and the fourth box is refused. Without a
        // window the count stays as it is.
        const isSeen = this.window !== null && this.boxes++ < MOST_BOXES;
        // The page's script stands still until its box is answered, so the wait slows a loop of
        // boxes down. `ref: false` keeps the timer from holding the process open.
        if (!isSeen) await delay(REFUSAL_MS, undefined, { ref: false });
        const accept = isSeen && (await this.around.answerBox(type, message, this.window).catch(() => false));
        await session.send("Page.handleJavaScriptDialog", { accept });
      };
      letFail(answer());
    });
    session.on("Page.screencastFrame", ({ data, sessionId }) => {
      const show = async () => {
        // The next picture comes once this one has been drawn.
        await this.window?.opened?.world.run(drawLayer, this.id, data).catch(() => {});
        // Sent even when drawing failed or no window is there, because the browser stops sending
        // pictures when they go unacknowledged.
        await session.send("Page.screencastFrameAck", { sessionId });
      };
      letFail(show());
    });
  }

  /** The browser without a display can show nobody a list of files. */
  private readonly takeFiles: SessionSetup = (session) => {
    session.on("Page.fileChooserOpened", ({ backendNodeId }) => {
      const choose = async () => {
        const file = this.window && (await this.around.askFile(this.window));
        if (file) await session.send("DOM.setFileInputFiles", { files: [file], backendNodeId });
      };
      letFail(choose());
    });
    return session.send("Page.setInterceptFileChooserDialog", { enabled: true });
  };

  /** What the client's pages keep for all who use this computer lies in the window's browser, and this one is another. */
  private async shareSettings(session: DevToolsSession): Promise<void> {
    const settings = await this.window?.opened?.world.run((page) => ({ ...page.localStorage }));
    if (!settings) return;
    // The function travels as its source text, so it may use nothing from this module but its two
    // arguments.
    const source = `(${takeSettings})(globalThis, ${JSON.stringify(settings)})`;
    await session.send("Page.addScriptToEvaluateOnNewDocument", { source, runImmediately: true });
  }

  private async writeStartScript(session: DevToolsSession): Promise<void> {
    // The old script is removed before the new one is added; otherwise both would run in each new
    // document.
    const before = this.startScriptId;
    this.startScriptId = null;
    if (before) await session.send("Page.removeScriptToEvaluateOnNewDocument", { identifier: before });
    if (!this.startScript) return;
    const script = { source: this.startScript, worldName: "Tamberlyn" };
    this.startScriptId = (await session.send("Page.addScriptToEvaluateOnNewDocument", script)).identifier;
  }

  async setStartScript(source: string): Promise<void> {
    if (source === this.startScript) return;
    this.startScript = source;
    // Without a page it is enough to keep the source, since opening one writes it.
    if (this.opening) await this.writeStartScript((await this.opening).session);
  }

  /** Sizes the page as its place on the screen, and has its pictures come. */
  private async film(session: DevToolsSession): Promise<void> {
    const { world } = this.window?.opened ?? {};
    if (!world) return;
    const deviceScaleFactor = await world.run(placeLayer, this.id, this.rect);
    // A size of 0 would switch the override off, hence at least 1. A place of 800 by 600 with a
    // title gives a page of 800 by 568; one of 0 by 0 gives 1 by 1.
    const width = Math.max(1, this.rect.width);
    const height = Math.max(1, this.rect.height - (this.options.title === undefined ? 0 : TITLE_HEIGHT));
    await session.send("Emulation.setDeviceMetricsOverride", { width, height, deviceScaleFactor, mobile: false });
    await session.send("Page.startScreencast", PICTURE);
  }

  attach(window: ShellWindow): void {
    const own = this.around.own(window);
    if (!own || this.page.isDestroyed() || this.window === own) return;
    this.detach();
    this.window = own;
    // A new layer has no cursor set, so the remembered one must not suppress the first update.
    this.cursor = "";
    const hear = own.opened?.world.events.on("message", ({ message }) => {
      if (message[0] === "view" && message[1] === this.id) this.take(message[2]);
    });
    // The page that it lay on is gone; whoever shows it again asks for it again.
    this.stops = [own.on("document-started", () => this.detach()), ...(hear ? [hear] : [])];
    const look = {
      id: this.id,
      label: this.options.label,
      backgroundColor: this.options.backgroundColor ?? "transparent",
      title: this.options.title ?? null,
      isCard: this.options.bridge === true,
    };
    letFail(own.opened?.world.run(openLayer, look) ?? Promise.resolve());
    this.refilm();
    // A page opened while no window was attached found no settings to copy.
    if (this.options.bridge && this.opening) letFail(this.opening.then((live) => this.shareSettings(live.session)));
  }

  private refilm(): void {
    if (this.opening) letFail(this.opening.then((live) => this.film(live.session)));
    else letFail(this.window?.opened?.world.run(placeLayer, this.id, this.rect) ?? Promise.resolve());
  }

  isAttached(): boolean {
    return this.window !== null;
  }

  detach(): void {
    const { window } = this;
    if (!window) return;
    // Cleared first, so that work still under way finds no window to draw on.
    this.window = null;
    for (const stop of this.stops.splice(0)) stop();
    letFail(window.opened?.world.run(removeLayer, this.id) ?? Promise.resolve());
    letFail(this.opening?.then((live) => live.session.send("Page.stopScreencast")) ?? Promise.resolve());
  }

  setBounds(rect: Rect): void {
    this.rect = rect;
    if (this.window) this.refilm();
  }

  private take(input: ViewInput): void {
    if (input[0] === "close") {
      this.close();
      return;
    }
    // Only a press or a key counts as the user's doing; moving the mouse neither renews the boxes
    // nor allows downloads.
    const isDeed = input[1] === "mousePressed" || input[1] === "keyDown";
    if (isDeed) this.boxes = 0;
    const act = async () => {
      const root = isDeed && (await this.around.browser.session());
      if (root) allowDownloads(root);
      const session = (await this.opening)?.session;
      if (!session) return;
      const copied = await copiedText(session, input);
      if (copied) this.around.copyText(copied);
      // Set before the input is passed on, because the navigation it causes may be reported before
      // that call returns.
      if (isDeed) this.hasPressed = true;
      await passOn(session, input);
      if (input[0] === "mouse") letFail(this.showCursor(session, input[2]));
    };
    // A failed input is swallowed here, or the rejected chain would skip all that follow.
    this.inputs = this.inputs.then(act).catch(() => {});
  }

  /** One question at a time; the last place that was passed meanwhile is asked for next. */
  private async showCursor(session: DevToolsSession, at: Point): Promise<void> {
    // If the pointer passes A, B and C while A is being asked about, C overwrites B and is asked
    // for next; B never is.
    this.pointer = at;
    if (this.isAskingCursor) return;
    this.isAskingCursor = true;
    try {
      while (this.pointer) {
        const { pointer } = this;
        this.pointer = null;
        const cursor = await cursorFor(session, pointer);
        if (cursor === this.cursor) continue;
        this.cursor = cursor;
        await this.window?.opened?.world.run(pointOnLayer, this.id, cursor);
      }
    } finally {
      // Released after a failure too, or the cursor would never be asked for again.
      this.isAskingCursor = false;
    }
  }

  /**
   * Where the page has ended or never opened, the last known address is loaded instead, which
   * opens a page.
   */
  reload(): void {
    if (this.opening) this.page.reload();
    else if (this.page.address()) letFail(this.page.loadUrl(this.page.address()));
  }

  /**
   * Opens the page if need be. The result comes back as a copy by value, and a promise is not
   * waited for.
   */
  async evaluate(expression: string): Promise<unknown> {
    const { session } = await this.open();
    const { result, exceptionDetails } = await session.send("Runtime.evaluate", { expression, returnByValue: true });
    if (exceptionDetails) throw new Error(exceptionDetails.text);
    return result.value;
  }

  close(): void {
    if (this.page.isDestroyed()) return;
    this.detach();
    // Marked as destroyed before the page is told to close, so its end is not reported as a
    // failure and nothing opens it again.
    this.page.destroy();
    letFail(this.opening?.then((live) => live.session.send("Page.close")) ?? Promise.resolve());
    this.events.emit("closed", undefined);
  }

  on<Name extends keyof ViewEvents>(event: Name, listener: (payload: ViewEvents[Name]) => void): Unsubscribe {
    return this.events.on(event, listener);
  }
}

/** Runs in the page as text. Tells those who listen for what another window has changed. */
function takeSettings(page: PageWorld, settings: { [name: string]: string }): void {
  for (const [key, newValue] of Object.entries(settings)) {
    // Equal values are skipped, so repeated copying raises no needless events. Keys that only this
    // page has are left alone.
    if (page.localStorage[key] === newValue) continue;
    page.localStorage[key] = newValue;
    page.dispatchEvent(new page.StorageEvent("storage", { key, newValue }));
  }
}

/** The page's own styles come before these, and no policy of the page keeps them out. */
const styled = (css: string) => `{
  const sheet = new CSSStyleSheet();
  sheet.replaceSync(${JSON.stringify(css)});
  document.adoptedStyleSheets = [...document.adoptedStyleSheets, sheet];
}`;

import type { EmbeddedViewState, Refusal, ViewAnswer, ViewBounds, ViewMountResult } from "../../shared/bridge";
import { messageOf } from "../../shared/message-of";
import { desktop, type PagePolicy, type ShellView, type ShellWindow } from "../../shell";
import { loadUrl } from "../egress/egress";
import { currentUser } from "../session/app-identity-broker";
import { sanitizeUid } from "../session/logout-hygiene";
import { type GetMainWindow, liveMainWindow } from "../windows/main-window-rule";
import type { MountPlace, SignedIn } from "./mount-place";

/** What one tool does differently from the others. */
export interface Tool {
  label: string;
  defaultBase: string;
  css: string;
  /** Runs when a document of the tool is there, after its colours. */
  readyScript?: string;
  /** Gives the address to mount, or raises. */
  readBase(given: string, current: string): string;
  partition(uid: string): string;
  /** A view made for another one is closed, and a new one takes its place. */
  viewKey(base: string, partition: string): string;
  policy(base: string, openWindow: (url: string) => void): PagePolicy;
  target(base: string, path: string): string;
  defaultPath: string;
  signIn(place: MountPlace, isFresh: boolean): Promise<SignedIn>;
  /** "first": before there is a view, so that its very first request is signed in; "shown": while it can be seen already. */
  signsIn: "first" | "shown" | "before-load";
  /** Keeps the page that is shown, whatever path is asked for, and loads it anew after another sign-in. */
  keepsPage?: boolean;
  reload: { signsIn: boolean; loadsTarget: boolean; tellsSignIn: boolean };
  /** How long after a load its page should show a text. */
  checkAfterMs?: number;
  tell?(state: EmbeddedViewState): void;
  navigated?(url: string): void;
  /** What lies beside it goes with it. */
  hidden?(): void;
  /** Drops what it knows of the user. */
  forget(): void;
}

interface Mount {
  base: string;
  path?: string;
  rect?: ViewBounds;
}

const OK = { ok: true } as const;
/** Of the tools in the client's colours, so that nothing flashes while one starts. */
const BACKGROUND = "#252525";
const SIGNED_OUT: Refusal = { ok: false, error: "signed out" };
/** A page with less than that shows nothing but its frame. */
const FEW_LETTERS = 20;
const TEXT_LENGTH = `(document.body?.innerText ?? "").trim().length`;

const whole = ({ x, y, width, height }: ViewBounds): ViewBounds => ({
  x: Math.round(x),
  y: Math.round(y),
  width: Math.max(0, Math.round(width)),
  height: Math.max(0, Math.round(height)),
});

/** One tool's view over the main window's page, from its first mount to the user's sign-out and on to the next user. */
export class ToolView {
  private view: ShellView | null = null;
  private viewKey = "";
  private base: string;
  private partition = "";
  private loadedUrl = "";
  private loadedStamp = "";
  private lastStatus = 0;
  private hasFailed = false;
  private endings = 0;
  /** As the panel last asked for it, also while a sign-in is under way. */
  private rect: ViewBounds = { x: 0, y: 0, width: 0, height: 0 };
  private isWanted = false;
  private state: EmbeddedViewState | null = null;
  private check: NodeJS.Timeout | undefined;
  private heardWindow: ShellWindow | null = null;
  /** Windows that the tool opened. */
  private readonly opened = new Set<ShellView>();
  /**
   * Another view has taken their place. They close once that one has a page: with the last page its browser forgets the
   * sign-in that was planted for the next.
   */
  private readonly replaced = new Set<ShellView>();

  constructor(
    private readonly tool: Tool,
    private readonly getMainWindow: GetMainWindow,
  ) {
    this.base = tool.defaultBase;
  }

  private place(): MountPlace {
    const { endings, base, partition } = this;
    return {
      base,
      cookies: desktop().cookies(partition),
      hasEnded: () => this.endings !== endings,
      hasMoved: () => this.base !== base || this.partition !== partition,
    };
  }

  async mount({ base, path, rect }: Mount): Promise<ViewMountResult> {
    const { tool } = this;
    try {
      this.base = tool.readBase(base, this.base);
      this.partition = tool.partition(sanitizeUid(currentUser()?.id));
      if (this.view && this.viewKey !== tool.viewKey(this.base, this.partition)) this.detach();
      if (rect) this.rect = whole(rect);
      this.isWanted = true;
      this.hearWindow();
      const place = this.place();

      let signedIn: SignedIn | null = null;
      if (tool.signsIn === "first") signedIn = await tool.signIn(place, false);
      if (place.hasEnded()) return SIGNED_OUT;
      const view = this.ensureView();
      this.showWhatIsWanted();
      const target = this.target(path);
      const isElsewhere = this.loadedUrl === "" || (!tool.keepsPage && this.loadedUrl !== target);
      const needsLoad = isElsewhere || this.hasFailed || this.lastStatus >= 400;
      if (tool.signsIn === "shown" || (tool.signsIn === "before-load" && needsLoad))
        signedIn = await tool.signIn(place, false);
      if (place.hasEnded()) return SIGNED_OUT;
      const stamp = signedIn?.stamp ?? this.loadedStamp;
      if (signedIn?.startScript !== undefined) await view.setStartScript(signedIn.startScript);
      if (place.hasEnded()) return SIGNED_OUT;
      // A later mount may have put another view there, which that one loads.
      if (view === this.view) {
        if (needsLoad) this.load(target, stamp);
        else if (stamp !== this.loadedStamp) this.loadAnew(target, stamp);
        // Whoever shows the view again has heard nothing of it yet.
        else if (this.state) tool.tell?.(this.state);
      }
      if (!signedIn || tool.signsIn === "before-load") return OK;
      return { ok: true, sso: signedIn.sso, reason: signedIn.reason };
    } catch (error) {
      return { ok: false, error: messageOf(error) };
    }
  }

  /** A page that begins anew has no panel yet, and a mount that waits for its sign-in was asked for by the one before. */
  private hearWindow(): void {
    const window = liveMainWindow(this.getMainWindow);
    if (!window || window === this.heardWindow) return;
    this.heardWindow = window;
    window.on("document-started", () => {
      this.isWanted = false;
    });
  }

  address(): string {
    return this.base;
  }

  private target(path: string | undefined): string {
    const given = path || this.tool.defaultPath;
    return this.tool.target(this.base, given.startsWith("/") ? given : `/${given}`);
  }

  private loadAnew(target: string, stamp: string): void {
    if (this.tool.keepsPage) {
      this.loadedStamp = stamp;
      this.view?.reload();
    } else this.load(target, stamp);
  }

  /** Nobody waits for it: its failure is told as a state, and its error would quote an address that can hold a secret. */
  private load(target: string, stamp = this.loadedStamp): void {
    if (!this.view) return;
    this.loadedUrl = target;
    this.loadedStamp = stamp;
    this.lastStatus = 0;
    this.hasFailed = false;
    loadUrl(this.view, target).catch(() => {});
  }

  private ensureView(): ShellView {
    const { tool, base, partition } = this;
    const key = tool.viewKey(base, partition);
    if (this.view && this.viewKey === key) return this.view;
    for (const view of [this.view, ...this.opened]) if (view) this.replaced.add(view);
    this.forgetView();
    const { label, css } = tool;
    const policy = tool.policy(base, (url) => this.openWindow(url));
    const view = desktop().createView({ partition, label, css, backgroundColor: BACKGROUND, policy });
    this.view = view;
    this.viewKey = key;
    this.watch(view);
    return view;
  }

  private watch(view: ShellView): void {
    const { tool } = this;
    const on: ShellView["on"] = (event, listener) =>
      view.on(event, (payload) => {
        if (view === this.view) listener(payload);
      });
    on("loading", () => {
      this.closeReplaced();
      clearTimeout(this.check);
      this.tell({ status: "loading" });
    });
    on("navigated", ({ url, status }) => {
      this.lastStatus = status;
      tool.navigated?.(url);
    });
    on("failed", ({ code, description }) => {
      clearTimeout(this.check);
      this.hasFailed = true;
      this.tell({ status: "failed", code, desc: description });
    });
    on("loaded", () => {
      this.hasFailed = false;
      if (tool.readyScript) view.evaluate(tool.readyScript).catch(() => {});
      clearTimeout(this.check);
      if (tool.checkAfterMs) this.check = setTimeout(() => void this.lookAtText(view), tool.checkAfterMs);
    });
  }

  private async lookAtText(view: ShellView): Promise<void> {
    const { check } = this;
    const letters = await view.evaluate(TEXT_LENGTH).catch(() => null);
    if (view !== this.view || check !== this.check) return;
    const isEmpty = typeof letters === "number" && letters <= FEW_LETTERS;
    this.tell({ status: isEmpty ? "empty" : "ready" });
  }

  private tell(state: EmbeddedViewState): void {
    this.state = state;
    this.tool.tell?.(state);
  }

  /** For a sign-in page, which the tool's own storage has to hear of. It lies over the tool, with a cross. */
  private openWindow(url: string): void {
    const { label } = this.tool;
    const title = new URL(url).hostname;
    const { onPopup } = this.tool.policy(this.base, (next) => this.openWindow(next));
    const policy: PagePolicy = { allowNavigation: () => true, onPopup, allowPermission: () => false };
    const view = desktop().createView({ partition: this.partition, label: `${title}, ${label}`, title, policy });
    this.opened.add(view);
    view.on("closed", () => this.opened.delete(view));
    this.showWhatIsWanted();
    loadUrl(view, url).catch(() => {});
  }

  private showWhatIsWanted(): void {
    const window = liveMainWindow(this.getMainWindow);
    if (!this.isWanted || !window) return;
    for (const view of [this.view, ...this.opened]) {
      view?.setBounds(this.rect);
      view?.attach(window);
    }
  }

  bounds(rect: ViewBounds): ViewAnswer {
    this.rect = whole(rect);
    for (const view of [this.view, ...this.opened]) view?.setBounds(this.rect);
    return OK;
  }

  hide(): ViewAnswer {
    this.isWanted = false;
    this.detach();
    return OK;
  }

  private detach(): void {
    this.tool.hidden?.();
    for (const view of [this.view, ...this.opened]) view?.detach();
  }

  show(path: string): ViewAnswer {
    if (this.view) this.load(this.target(path));
    return OK;
  }

  async reload(): Promise<ViewMountResult> {
    const { view, tool } = this;
    if (!view) return OK;
    try {
      const place = this.place();
      const signedIn = tool.reload.signsIn ? await tool.signIn(place, true) : null;
      if (place.hasEnded()) return SIGNED_OUT;
      if (signedIn?.startScript !== undefined) await view.setStartScript(signedIn.startScript);
      if (view !== this.view) return OK;
      if (tool.reload.loadsTarget) this.load(this.loadedUrl || `${this.base}/`, signedIn?.stamp);
      else {
        this.loadedStamp = signedIn?.stamp ?? this.loadedStamp;
        view.reload();
      }
      return signedIn && tool.reload.tellsSignIn ? { ok: true, sso: signedIn.sso, reason: signedIn.reason } : OK;
    } catch {
      return OK;
    }
  }

  /** Signs in again and goes back to what was being loaded, when the tool sent its user to its sign-in page instead. */
  async signInAgain(signIn: (place: MountPlace) => Promise<{ ok: boolean }>): Promise<void> {
    const place = this.place();
    const { ok } = await signIn(place);
    if (ok && this.loadedUrl && !place.hasEnded() && !place.hasMoved()) this.load(this.loadedUrl);
  }

  private closeReplaced(): void {
    for (const view of this.replaced) view.close();
    this.replaced.clear();
  }

  private forgetView(): void {
    clearTimeout(this.check);
    this.opened.clear();
    this.view = null;
    this.state = null;
    this.loadedUrl = "";
    this.loadedStamp = "";
    this.lastStatus = 0;
    this.hasFailed = false;
  }

  /** For a sign-out: the next mount begins with nothing. */
  end(): void {
    this.endings++;
    this.isWanted = false;
    this.tool.forget();
    for (const view of [...this.opened, this.view]) view?.close();
    this.closeReplaced();
    this.forgetView();
  }
}

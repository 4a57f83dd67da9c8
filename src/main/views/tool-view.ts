import type { Refusal, ViewAnswer, ViewBounds, ViewMountResult } from "../../shared/bridge";
import { messageOf } from "../../shared/message-of";
import { desktop, type PagePolicy, type ShellView, type ShellWindow } from "../../shell";
import { loadUrl } from "../egress/egress";
import { currentUser } from "../session/app-identity-broker";
import { sanitizeUid } from "../session/logout-hygiene";
import { type GetMainWindow, liveMainWindow } from "../windows/main-window-rule";
import type { MountPlace, SignedIn } from "./mount-place";
import { ToolPage, type ToolPageNeeds } from "./tool-page";

/** What one tool does differently from the others. */
export interface Tool extends ToolPageNeeds {
  label: string;
  defaultBase: string;
  css: string;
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

const whole = ({ x, y, width, height }: ViewBounds): ViewBounds => ({
  x: Math.round(x),
  y: Math.round(y),
  width: Math.max(0, Math.round(width)),
  height: Math.max(0, Math.round(height)),
});

/** One tool's view over the main window's page, from its first mount to the user's sign-out and on to the next user. */
export class ToolView {
  private page: ToolPage | null = null;
  private base: string;
  private partition = "";
  private endings = 0;
  /** As the panel last asked for it, also while a sign-in is under way. */
  private rect: ViewBounds = { x: 0, y: 0, width: 0, height: 0 };
  private isWanted = false;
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
      if (this.page && this.page.key !== tool.viewKey(this.base, this.partition)) this.detach();
      if (rect) this.rect = whole(rect);
      this.isWanted = true;
      this.hearWindow();
      const place = this.place();

      let signedIn: SignedIn | null = null;
      if (tool.signsIn === "first") signedIn = await tool.signIn(place, false);
      if (place.hasEnded()) return SIGNED_OUT;
      const page = this.ensurePage();
      this.showWhatIsWanted();
      const target = this.target(path);
      const isElsewhere = page.loadedUrl === "" || (!tool.keepsPage && page.loadedUrl !== target);
      const needsLoad = isElsewhere || page.isBroken();
      if (tool.signsIn === "shown" || (tool.signsIn === "before-load" && needsLoad))
        signedIn = await tool.signIn(place, false);
      if (place.hasEnded()) return SIGNED_OUT;
      const stamp = signedIn?.stamp ?? page.stamp;
      if (signedIn?.startScript !== undefined) await page.view.setStartScript(signedIn.startScript);
      if (place.hasEnded()) return SIGNED_OUT;
      // A later mount may have put another one there, which that one loads.
      if (page === this.page) {
        if (!needsLoad && stamp === page.stamp) page.tellAgain();
        else if (!needsLoad && tool.keepsPage) page.reload(stamp);
        else page.load(target, stamp);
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

  private ensurePage(): ToolPage {
    const { tool, base, partition } = this;
    const key = tool.viewKey(base, partition);
    if (this.page?.key === key) return this.page;
    for (const view of this.views()) this.replaced.add(view);
    this.forgetPage();
    const { label, css } = tool;
    const policy = tool.policy(base, (url) => this.openWindow(url));
    const view = desktop().createView({ partition, label, css, backgroundColor: BACKGROUND, policy });
    this.page = new ToolPage(view, key, tool, () => this.closeReplaced());
    return this.page;
  }

  /** The tool's own, and the windows that it opened. */
  private views(): ShellView[] {
    return [...(this.page ? [this.page.view] : []), ...this.opened];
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
    for (const view of this.views()) {
      view.setBounds(this.rect);
      view.attach(window);
    }
  }

  bounds(rect: ViewBounds): ViewAnswer {
    this.rect = whole(rect);
    for (const view of this.views()) view.setBounds(this.rect);
    return OK;
  }

  hide(): ViewAnswer {
    this.isWanted = false;
    this.detach();
    return OK;
  }

  private detach(): void {
    this.tool.hidden?.();
    for (const view of this.views()) view.detach();
  }

  show(path: string): ViewAnswer {
    this.page?.load(this.target(path));
    return OK;
  }

  async reload(): Promise<ViewMountResult> {
    const { page, tool } = this;
    if (!page) return OK;
    try {
      const place = this.place();
      const signedIn = tool.reload.signsIn ? await tool.signIn(place, true) : null;
      if (place.hasEnded()) return SIGNED_OUT;
      if (signedIn?.startScript !== undefined) await page.view.setStartScript(signedIn.startScript);
      if (page !== this.page) return OK;
      if (tool.reload.loadsTarget) page.load(page.loadedUrl || `${this.base}/`, signedIn?.stamp);
      else page.reload(signedIn?.stamp);
      return signedIn && tool.reload.tellsSignIn ? { ok: true, sso: signedIn.sso, reason: signedIn.reason } : OK;
    } catch {
      return OK;
    }
  }

  /** Signs in again and goes back to what was being loaded, when the tool sent its user to its sign-in page instead. */
  async signInAgain(signIn: (place: MountPlace) => Promise<{ ok: boolean }>): Promise<void> {
    const place = this.place();
    const { ok } = await signIn(place);
    if (ok && this.page?.loadedUrl && !place.hasEnded() && !place.hasMoved()) this.page.load(this.page.loadedUrl);
  }

  private closeReplaced(): void {
    for (const view of this.replaced) view.close();
    this.replaced.clear();
  }

  private forgetPage(): void {
    this.opened.clear();
    this.page?.end();
    this.page = null;
  }

  /** For a sign-out: the next mount begins with nothing. */
  end(): void {
    this.endings++;
    this.isWanted = false;
    this.tool.forget();
    for (const view of this.views()) view.close();
    this.closeReplaced();
    this.forgetPage();
  }
}

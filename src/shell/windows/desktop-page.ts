import { randomUUID } from "node:crypto";
import { BRIDGE_SUBSCRIPTIONS } from "../../shared/bridge-channels";
import type { ToPage } from "../bridge/page-bridge";
import { Push } from "../bridge/push";
import { type LivePage, letFail } from "../browser/live-page";
import type { ShellPage } from "../types";

const NAVIGATION_CHANNELS = new Set<string>(
  Object.entries(BRIDGE_SUBSCRIPTIONS)
    .filter(([member]) => member.startsWith("onNavigate"))
    .map(([, channel]) => channel),
);

/** What the page needs of its window. */
export interface PageHolder {
  /** Resolves once the document is there, or at once while the window is hidden. */
  load(url: string): Promise<void>;
  saveDownload(url: string): Promise<void>;
}

export class DesktopPage implements ShellPage {
  readonly id = randomUUID();
  live: LivePage | null = null;
  /** A document is on its way: the window opens, or its page loads anew. */
  isComing = false;
  private url = "";
  private isGone = false;
  private early: ToPage[] = [];

  constructor(private readonly holder: PageHolder) {}

  address(): string {
    return this.url;
  }

  isDestroyed(): boolean {
    return this.isGone;
  }

  destroy(): void {
    this.isGone = true;
    this.live = null;
  }

  disconnect(): void {
    this.live = null;
    this.isComing = false;
  }

  connect(live: LivePage): void {
    this.live = live;
    live.events.on("navigated", (url) => {
      this.url = url;
    });
    live.events.on("document-started", () => {
      this.isComing = false;
      for (const message of this.early.splice(0)) live.post(message);
    });
  }

  send(channel: string, ...args: unknown[]): void {
    this.take(new Push(channel, args));
  }

  take(push: Push): void {
    if (this.live?.hasDocument) this.live.postEncoded(push.encoded());
    // Whoever clicks a notification while the window is closed wants to get to what it tells of.
    else if (this.isComing && NAVIGATION_CHANNELS.has(push.channel)) this.early.push(["held", push.channel, push.args]);
  }

  async loadUrl(url: string): Promise<void> {
    this.url = url;
    await this.holder.load(url);
  }

  downloadUrl(url: string): void {
    letFail(this.holder.saveDownload(url));
  }

  reload({ ignoreCache = false } = {}): void {
    if (this.live) letFail(this.live.session.send("Page.reload", { ignoreCache }));
  }
}

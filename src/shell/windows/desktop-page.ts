import { randomUUID } from "node:crypto";
import { Push } from "../bridge/push";
import { type LivePage, letFail } from "../browser/live-page";
import { Emitter } from "../emitter";
import type { ShellPage, Unsubscribe } from "../types";

/** What the page needs of its window. */
export interface PageHolder {
  /** Resolves once the document is there, or at once while the window is hidden. */
  load(url: string): Promise<void>;
  /** Is done before the page goes for itself. */
  prepareReload(): Promise<void>;
  saveDownload(url: string, name?: string): Promise<void>;
}

export class DesktopPage implements ShellPage {
  readonly id = randomUUID();
  live: LivePage | null = null;
  /** The window opens or is open, so that a document is there or on its way. */
  isComing = false;
  private url = "";
  private isGone = false;
  private early: Push[] = [];
  private readonly events = new Emitter<{ left: undefined }>();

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
    const leave = () => this.events.emit("left", undefined);
    live.events.on("ended", leave);
    live.events.on("document-started", () => {
      leave();
      for (const push of this.early.splice(0)) live.postEncoded(push.encoded());
    });
  }

  onLeft(listener: () => void): Unsubscribe {
    return this.events.on("left", listener);
  }

  send(channel: string, ...args: unknown[]): void {
    this.take(new Push(channel, args));
  }

  take(push: Push): void {
    if (this.live?.hasDocument) this.live.postEncoded(push.encoded());
    else if (this.isComing && push.waits) this.early.push(push);
  }

  async loadUrl(url: string): Promise<void> {
    this.url = url;
    await this.holder.load(url);
  }

  downloadUrl(url: string, name?: string): void {
    letFail(this.holder.saveDownload(url, name));
  }

  reload({ ignoreCache = false } = {}): void {
    const { live } = this;
    const go = () => live?.session.send("Page.reload", { ignoreCache });
    if (live) letFail(this.holder.prepareReload().then(go, go));
  }
}

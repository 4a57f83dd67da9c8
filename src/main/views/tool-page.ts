import type { EmbeddedViewState } from "../../shared/bridge";
import type { ShellView } from "../../shell";
import { loadUrl } from "../egress/egress";

/** A page with less than that shows nothing but its frame. */
const FEW_LETTERS = 20;
const TEXT_LENGTH = `(document.body?.innerText ?? "").trim().length`;

export interface ToolPageNeeds {
  /** Runs when a document of the tool is there, after its colours. */
  readyScript?: string;
  /** How long after a load its page should show a text. */
  checkAfterMs?: number;
  tell?(state: EmbeddedViewState): void;
  navigated?(url: string): void;
}

/** What one view of a tool shows, what that was loaded with, and how it went. */
export class ToolPage {
  loadedUrl = "";
  /** Of the sign-in with which it was loaded. */
  stamp = "";
  private lastStatus = 0;
  private hasFailed = false;
  private hasEnded = false;
  private state: EmbeddedViewState | null = null;
  private check: NodeJS.Timeout | undefined;

  constructor(
    readonly view: ShellView,
    /** Another address or user needs another view. */
    readonly key: string,
    private readonly needs: ToolPageNeeds,
    onLoading: () => void,
  ) {
    const on: ShellView["on"] = (event, listener) =>
      view.on(event, (payload) => {
        if (!this.hasEnded) listener(payload);
      });
    on("loading", () => {
      onLoading();
      clearTimeout(this.check);
      this.tell({ status: "loading" });
    });
    on("navigated", ({ url, status }) => {
      this.lastStatus = status;
      needs.navigated?.(url);
    });
    on("failed", ({ code, description }) => {
      clearTimeout(this.check);
      this.hasFailed = true;
      this.tell({ status: "failed", code, desc: description });
    });
    on("loaded", () => {
      this.hasFailed = false;
      if (needs.readyScript) view.evaluate(needs.readyScript).catch(() => {});
      clearTimeout(this.check);
      if (needs.checkAfterMs) this.check = setTimeout(() => void this.lookAtText(), needs.checkAfterMs);
    });
  }

  /** It shows an error, or nothing. */
  isBroken(): boolean {
    return this.hasFailed || this.lastStatus >= 400;
  }

  private async lookAtText(): Promise<void> {
    const { check } = this;
    const letters = await this.view.evaluate(TEXT_LENGTH).catch(() => null);
    if (this.hasEnded || check !== this.check) return;
    const isEmpty = typeof letters === "number" && letters <= FEW_LETTERS;
    this.tell({ status: isEmpty ? "empty" : "ready" });
  }

  private tell(state: EmbeddedViewState): void {
    this.state = state;
    this.needs.tell?.(state);
  }

  /** Whoever shows the view again has heard nothing of it yet. */
  tellAgain(): void {
    if (this.state) this.needs.tell?.(this.state);
  }

  /** Nobody waits for it: its failure is told as a state, and its error would quote an address that can hold a secret. */
  load(url: string, stamp = this.stamp): void {
    this.loadedUrl = url;
    this.stamp = stamp;
    this.lastStatus = 0;
    this.hasFailed = false;
    loadUrl(this.view, url).catch(() => {});
  }

  reload(stamp = this.stamp): void {
    this.stamp = stamp;
    this.view.reload();
  }

  /** Nothing more is heard of it; the view is closed by whoever has it. */
  end(): void {
    this.hasEnded = true;
    clearTimeout(this.check);
  }
}

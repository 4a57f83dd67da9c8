import type { ViewAnswer } from "../../shared/bridge";
import { desktop, type ShellPage, type ShellView, type Unsubscribe } from "../../shell";
import { bestEffort } from "../best-effort";
import { loadUrl } from "../egress/egress";
import { openExternalGuarded } from "../links/external-link-guard";
import { devServerUrl, rendererContext } from "../store/app-settings";
import { appPagePolicy } from "../windows/main-window-policy";
import { type GetMainWindow, liveMainWindow } from "../windows/main-window-rule";
import { WINDOW_BG } from "../windows/theme-chrome";
import { currentChromeKey } from "../windows/theme-chrome-mode";

const SIZE = { width: 380, height: 520 };
const GAP = 16;
const OK = { ok: true } as const;

/** In the lower right corner, and never off the left or upper edge. */
const popupPlace = (content: { width: number; height: number }) => ({
  x: Math.max(0, content.width - SIZE.width - GAP),
  y: Math.max(0, content.height - SIZE.height - GAP),
  ...SIZE,
});

const open = new Set<ChatPopup>();
/** From the start: the last run may have ended with its user signed in. */
let hasTraces = true;
/** Another after each sign-out, so that nobody waits for the last one to be cleared away. */
let partition = 1;

/** The chat beside a tool: one of the client's own pages, which lies over the tool's and lives on while it is hidden. */
export class ChatPopup {
  private view: ShellView | null = null;
  private stopFollowing: Unsubscribe = () => {};

  constructor(
    /** Names the page by its fragment. */
    private readonly kind: "n8n" | "loomcart" | "skarvel",
    private readonly label: string,
    private readonly getMainWindow: GetMainWindow,
  ) {}

  owns(page: ShellPage): boolean {
    return this.view?.page === page;
  }

  show(): ViewAnswer {
    const window = liveMainWindow(this.getMainWindow);
    if (!window) return { ok: false, error: "There is no main window." };
    const place = () => this.view?.setBounds(popupPlace(window.contentSize()));
    const isNew = this.view === null;
    this.view ??= this.create();
    // Once more on top, should the tool have been laid over it.
    this.view.detach();
    place();
    this.view.attach(window);
    this.stopFollowing();
    this.stopFollowing = window.on("resized", () => bestEffort(place));
    if (isNew) {
      const entry = devServerUrl()?.replace(/\/+$/, "") ?? rendererContext().productionEntryUrl;
      // Closed again before it was there, it has nothing to say.
      loadUrl(this.view, `${entry}#/${this.kind}-chat-widget`).catch(() => {});
    }
    return OK;
  }

  private create(): ShellView {
    open.add(this);
    hasTraces = true;
    return desktop().createView({
      partition: `chats-${partition}`,
      label: this.label,
      bridge: true,
      backgroundColor: WINDOW_BG[currentChromeKey()],
      policy: appPagePolicy((url) => void openExternalGuarded(url)),
    });
  }

  hide(): ViewAnswer {
    this.stopFollowing();
    this.view?.detach();
    return OK;
  }

  end(): void {
    this.hide();
    this.view?.close();
    this.view = null;
    open.delete(this);
    if (open.size || !hasTraces) return;
    hasTraces = false;
    desktop()
      .clearPartition(`chats-${partition++}`)
      .catch(() => {});
  }
}

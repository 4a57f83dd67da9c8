import { setTimeout as delay } from "node:timers/promises";
import type { Protocol } from "puppeteer-core";
import type { DevToolsSession } from "../browser/devtools";
import { letFail } from "../browser/live-page";
import type { Rect } from "../types";

/** The steps of the browser's own zoom, in powers of 1.2. */
const ZOOM_BASE = 1.2;
const ZOOM_LIMIT = 7;

const PAUSE_MS = 20;
const MOST_TRIES = 100;

/** The native window around a live page. Its commands take effect in the order in which they are given. */
export class WindowFrame {
  constructor(private readonly session: DevToolsSession) {}

  private async window(): Promise<Protocol.Browser.GetWindowForTargetResponse> {
    return this.session.send("Browser.getWindowForTarget");
  }

  private async set(bounds: Protocol.Browser.Bounds): Promise<void> {
    const { windowId, bounds: before } = await this.window();
    const send = (next: Protocol.Browser.Bounds) =>
      this.session.send("Browser.setWindowBounds", { windowId, bounds: next });
    // The browser minimises no window that fills the screen. Sent without a pause, both keep their place in the order.
    const isFirstLeaving = before.windowState === "fullscreen" && bounds.windowState === "minimized";
    await Promise.all([isFirstLeaving && send({ windowState: "normal" }), send(bounds)]);
  }

  async look(): Promise<{ state: Protocol.Browser.WindowState; place: Rect }> {
    const { left: x = 0, top: y = 0, width = 0, height = 0, windowState = "normal" } = (await this.window()).bounds;
    return { state: windowState, place: { x, y, width, height } };
  }

  setState(windowState: Protocol.Browser.WindowState): void {
    letFail(this.set({ windowState }));
  }

  setBounds({ x: left, y: top, width, height }: Partial<Rect>): void {
    letFail(this.set({ left, top, width, height }));
  }

  /** Brings it back from the taskbar to a place; the browser moves no window that is still on its way. */
  async restoreTo(place: Partial<Rect>): Promise<void> {
    const { x: left, y: top, width, height } = place;
    await this.set({ windowState: "normal" });
    for (let tries = 0; tries < MOST_TRIES; tries++) {
      if ((await this.look()).state !== "minimized") return this.set({ left, top, width, height });
      await delay(PAUSE_MS);
    }
  }

  /** In its order, too: a "normal" that met a window already back in front would undo its maximising. */
  bringToFront(): void {
    letFail(this.window().then(() => this.session.send("Page.bringToFront")));
  }

  close(): void {
    letFail(this.session.send("Page.close"));
  }

  /** Without a size of its own, the override scales the page and goes on following the window. */
  setZoom(level: number): void {
    const scale = ZOOM_BASE ** Math.max(-ZOOM_LIMIT, Math.min(ZOOM_LIMIT, level));
    const metrics = { width: 0, height: 0, deviceScaleFactor: 0, mobile: false, scale };
    letFail(
      level === 0
        ? this.session.send("Emulation.clearDeviceMetricsOverride")
        : this.session.send("Emulation.setDeviceMetricsOverride", metrics),
    );
  }
}

import { spawn } from "node:child_process";
import { randomUUID } from "node:crypto";
import type { Browser, CDPSession, Connection, Protocol } from "puppeteer-core";
import { findBrowser } from "../find-browser";
import type { Rect } from "../types";
import { launchFlags, sandboxFlags } from "./launch-flags";
import { placeholderKey, placeholderUrl } from "./placeholder";
import { writeFirstPreferences } from "./preferences";

const START_TIMEOUT_MS = 30_000;
const CLOSE_TIMEOUT_MS = 3_000;

export interface BrowserOptions {
  profile: string;
  isHeadless: boolean;
  debugPort: number | null;
  /** Null: the first installed one. */
  browserPath: string | null;
  /** A page asked for a window of its own, which is closed again. */
  onPopup(openerId: string, url: string): void;
  /** Its user asked the browser itself for a window, which is closed again. */
  onBlankWindow(): void;
}

export interface OpenedPage {
  session: CDPSession;
  targetId: string;
  /** "closed" by its user or by us; "lost" with the whole browser. */
  ended: Promise<"closed" | "lost">;
}

export interface PageRequest {
  title: string;
  backgroundColor: string;
  bounds: Partial<Rect>;
}

interface Running {
  browser: Browser;
  root: CDPSession;
  connection: Connection;
}

const RESUME = "Runtime.runIfWaitingForDebugger";

/** The browser under the client. It starts with the first window and again after its end, whenever a window is opened. */
export class BrowserProcess {
  version = "";
  pid: number | null = null;
  private running: Promise<Running> | null = null;
  private readonly expected = new Map<string, (page: OpenedPage) => void>();
  private readonly endings = new Map<string, (how: "closed" | "lost") => void>();

  constructor(private readonly options: BrowserOptions) {}

  get isHeadless(): boolean {
    return this.options.isHeadless;
  }

  async openPage(request: PageRequest): Promise<OpenedPage> {
    const key = randomUUID();
    const url = placeholderUrl({ key, title: request.title, backgroundColor: request.backgroundColor });
    const opened = new Promise<OpenedPage>((resolve, reject) => {
      const timer = setTimeout(() => {
        this.expected.delete(key);
        reject(new Error("The browser did not open a window"));
      }, START_TIMEOUT_MS);
      this.expected.set(key, (page) => {
        clearTimeout(timer);
        resolve(page);
      });
    });
    // Its failure is the caller's to see through the first await below, should the browser itself not start.
    opened.catch(() => {});
    const { width, height, x: left, y: top } = request.bounds;
    const size = width && height ? { width, height } : {};
    const place = left !== undefined && top !== undefined ? { left, top } : {};
    if (this.options.isHeadless) {
      const { root } = await this.start([]);
      await root.send("Target.createTarget", { url, newWindow: true, ...size, ...place });
    } else {
      const flags = [
        `--app=${url}`,
        ...(width && height ? [`--window-size=${width},${height}`] : []),
        ...(left !== undefined && top !== undefined ? [`--window-position=${left},${top}`] : []),
      ];
      if (this.running) {
        await this.running;
        this.openInRunning(flags);
      } else await this.start(flags);
    }
    return opened;
  }

  /** The same program started again hands its command line to the one that runs on the profile. */
  private openInRunning(flags: string[]): void {
    const args = [`--user-data-dir=${this.options.profile}`, ...sandboxFlags(), ...flags];
    spawn(this.path(), args, { stdio: "ignore" }).on("error", () => {});
  }

  private path(): string {
    const path = this.options.browserPath ?? findBrowser();
    if (!path) throw new Error("No Chromium, Chrome, Edge or Brave is installed");
    return path;
  }

  private start(flags: string[]): Promise<Running> {
    if (!this.running) {
      this.running = this.launch(flags);
      this.running.catch(() => {
        this.running = null;
      });
    }
    return this.running;
  }

  private async launch(flags: string[]): Promise<Running> {
    const { default: puppeteer } = await import("puppeteer-core");
    writeFirstPreferences(this.options.profile, !this.options.isHeadless);
    const browser = await puppeteer.launch({
      executablePath: this.path(),
      ignoreDefaultArgs: true,
      args: [...launchFlags(this.options), ...flags],
      pipe: true,
      defaultViewport: null,
      waitForInitialPage: false,
      // The pages are driven through sessions of our own; a second one would hold each of them up.
      targetFilter: () => false,
      handleSIGINT: false,
      handleSIGTERM: false,
      handleSIGHUP: false,
      timeout: START_TIMEOUT_MS,
    });
    this.pid = browser.process()?.pid ?? null;
    browser.on("disconnected", () => {
      this.pid = null;
      this.running = null;
      for (const end of this.endings.values()) end("lost");
      this.endings.clear();
    });
    const root = await browser.target().createCDPSession();
    const connection = root.connection();
    if (!connection) throw new Error("The browser ended while it started");
    root.on("Target.attachedToTarget", (event) => this.attached(root, connection, event));
    root.on("Target.detachedFromTarget", ({ sessionId }) => {
      this.endings.get(sessionId)?.("closed");
      this.endings.delete(sessionId);
    });
    await root.send("Target.setAutoAttach", { autoAttach: true, waitForDebuggerOnStart: true, flatten: true });
    this.version = await browser.version();
    return { browser, root, connection };
  }

  private attached(root: CDPSession, connection: Connection, event: Protocol.Target.AttachedToTargetEvent): void {
    const { targetId, type, url, openerId } = event.targetInfo;
    const session = connection.session(event.sessionId);
    if (!session) return;
    const key = type === "page" ? placeholderKey(url) : null;
    const open = key && this.expected.get(key);
    if (open) {
      this.expected.delete(key);
      const ended = new Promise<"closed" | "lost">((resolve) => this.endings.set(event.sessionId, resolve));
      open({ session, targetId, ended });
      return;
    }
    // Other tools that hold the debugging port may open pages for themselves.
    const isStranger = type === "page" && !url.startsWith("devtools:") && (openerId || !this.options.debugPort);
    if (isStranger) {
      if (openerId) this.options.onPopup(openerId, url);
      else this.options.onBlankWindow();
      root.send("Target.closeTarget", { targetId }).catch(() => {});
    } else session.send(RESUME).catch(() => {});
  }

  /** Gives the browser's own session while it runs. */
  async session(): Promise<CDPSession | null> {
    return (await this.running?.catch(() => null))?.root ?? null;
  }

  async close(): Promise<void> {
    const running = await this.running?.catch(() => null);
    if (!running) return;
    const { browser } = running;
    const process = browser.process();
    const timer = setTimeout(() => process?.kill("SIGKILL"), CLOSE_TIMEOUT_MS);
    await browser.close().catch(() => {});
    clearTimeout(timer);
  }
}

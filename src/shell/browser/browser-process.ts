import { type ChildProcess, spawn } from "node:child_process";
import { randomUUID } from "node:crypto";
import { once } from "node:events";
import type { Protocol } from "puppeteer-core";
import { childEnvironment } from "../system/child-environment";
import { DevTools, type DevToolsSession } from "./devtools";
import { endHeadStart, type HeadStart, rememberLook, takeHeadStart } from "./head-start";
import { type BrowserSettings, sandboxFlags } from "./launch-flags";
import { placeholderKey, placeholderUrl } from "./placeholder";
import { type FirstWindow, forgetPlaces, forgetTypedTexts } from "./preferences";
import { pathOf, prepareProfile, startBrowser } from "./start-browser";

const OPEN_TRIES = 2;
const START_TIMEOUT_MS = 30_000;
const CLOSE_TIMEOUT_MS = 3_000;

export interface BrowserOptions extends BrowserSettings {
  isDark(): boolean;
  /** Its pages are foreign ones, without the bridge. */
  isForTools?: boolean;
  /** A page asked for a window of its own, which is closed again. */
  onPopup(openerId: string, url: string): void;
  /** Its user asked the browser itself for a window, which is closed again. */
  onBlankWindow(): void;
}

export interface OpenedPage {
  session: DevToolsSession;
  targetId: string;
  /** Of the empty page that it begins with. */
  url: string;
  /** "closed" by its user or by us; "lost" with the whole browser. */
  ended: Promise<"closed" | "lost">;
}

interface Running {
  child: ChildProcess;
  /** The browser's own session. */
  root: DevToolsSession;
}

/** Windows come back after their browser died, but not for ever. */
const DEATHS_BORNE = 3;
const DEATHS_WITHIN_MS = 60_000;

const RESUME = "Runtime.runIfWaitingForDebugger";

/** The browser under the client. It starts with the first window and again after its end, whenever a window is opened. */
export class BrowserProcess {
  version = "";
  pid: number | null = null;
  private running: Promise<Running> | null = null;
  private closing = Promise.resolve();
  private deaths: number[] = [];
  private readonly expected = new Map<string, (page: OpenedPage | null) => void>();
  private readonly endings = new Map<string, (how: "closed" | "lost") => void>();
  /** Windows that nobody here opened, by their targets. */
  private readonly strangers = new Set<string>();

  constructor(
    private readonly options: BrowserOptions,
    private headStart: HeadStart | null = null,
  ) {}

  get isHeadless(): boolean {
    return this.options.isHeadless;
  }

  async openPage(window: FirstWindow): Promise<OpenedPage> {
    for (let tries = 0; tries < OPEN_TRIES; tries++) {
      const page = await this.tryToOpen(window);
      if (page) return page;
    }
    throw new Error("The browser opened none");
  }

  /** Null when the browser that was asked has ended instead. */
  private async tryToOpen(window: FirstWindow): Promise<OpenedPage | null> {
    const key = this.headStart?.key ?? randomUUID();
    const url = placeholderUrl(window, key, this.options.profile);
    let give: (page: OpenedPage | null) => void = () => {};
    const opened = new Promise<OpenedPage | null>((resolve) => {
      give = resolve;
    });
    const timer = setTimeout(give, START_TIMEOUT_MS, null);
    this.expected.set(key, give);
    try {
      const flag = `--app=${url}`;
      const isRunning = this.running !== null;
      const { root } = await this.start(window, [flag]);
      if (isRunning && this.options.isHeadless) {
        const { width, height, x: left, y: top } = window.bounds;
        await root.send("Target.createTarget", { url, newWindow: true, width, height, left, top });
      } else if (isRunning) this.handOver(flag, () => give(null));
      return await opened;
    } finally {
      clearTimeout(timer);
      this.expected.delete(key);
    }
  }

  /**
   * The same program started again hands its command line to the one that runs on the profile. Where none runs any more it
   * ends by itself, since nobody holds the other end of its pipe.
   */
  private handOver(flag: string, onNobody: () => void): void {
    const args = [`--user-data-dir=${this.options.profile}`, "--remote-debugging-pipe", ...sandboxFlags(), flag];
    const child = spawn(pathOf(this.options), args, {
      env: childEnvironment(),
      stdio: ["ignore", "ignore", "ignore", "pipe", "pipe"],
    });
    for (const end of child.stdio) end?.destroy();
    child.on("error", onNobody);
    child.on("exit", (code) => code !== 0 && onNobody());
  }

  private start(window: FirstWindow, flags: string[]): Promise<Running> {
    if (!this.running) {
      this.running = this.launch(window, flags);
      this.running.catch(() => {
        this.running = null;
      });
    }
    return this.running;
  }

  private async launch(window: FirstWindow, flags: string[]): Promise<Running> {
    const { headStart, options } = this;
    this.headStart = null;
    await this.closing;
    const own = this.running;
    this.deaths = this.deaths.filter((at) => performance.now() - at < DEATHS_WITHIN_MS);
    if (this.deaths.length > DEATHS_BORNE) {
      // Nothing comes back by itself now. Whoever asks for a window may have mended what ended it.
      this.deaths = [];
      throw prepareProfile(options, window) ?? new Error("The browser keeps ending by itself");
    }
    const look = { ...window, isDark: options.isDark() };
    const ahead = headStart && (await takeHeadStart(headStart, look));
    const { path, child, trouble } = ahead ?? startBrowser(options, look, flags);
    if (!ahead && window.kind === "main") rememberLook(options, look);
    const devTools = new DevTools(child);
    const root = devTools.browser;
    root.on("Target.attachedToTarget", (event) => this.attached(root, event));
    root.on("Fetch.requestPaused", ({ requestId, frameId }) => {
      const answer = this.strangers.has(frameId)
        ? root.send("Fetch.failRequest", { requestId, errorReason: "Aborted" })
        : root.send("Fetch.continueRequest", { requestId });
      answer.catch(() => {});
    });
    root.on("Target.detachedFromTarget", ({ sessionId }) => {
      this.endings.get(sessionId)?.("closed");
      this.endings.delete(sessionId);
      // Some systems would keep a browser without windows running, others end it in its own time.
      if (!this.options.isHeadless && !this.endings.size && !this.expected.size) void this.close();
    });
    await this.greet(child, root).catch((cause) => {
      child.kill("SIGKILL");
      if (trouble) throw trouble;
      throw new Error(`${path} does not start. Open it by itself to see why.`, { cause });
    });
    this.pid = child.pid ?? null;
    void devTools.ended.then(() => {
      if (this.endings.size) this.deaths.push(performance.now());
      for (const end of this.endings.values()) end("lost");
      this.endings.clear();
      if (this.running !== own) return;
      this.running = null;
      this.pid = null;
      for (const give of this.expected.values()) give(null);
    });
    return { child, root };
  }

  /** What it is told waits in the pipe until it listens. */
  private async greet(child: ChildProcess, root: DevToolsSession): Promise<void> {
    const patience = AbortSignal.timeout(START_TIMEOUT_MS);
    const failed = once(child, "exit", { signal: patience }).then(([code]) => {
      throw new Error(`It ended with the code ${code}`);
    });
    const [, { product }] = await Promise.race([
      Promise.all([
        root.send("Target.setAutoAttach", { autoAttach: true, waitForDebuggerOnStart: true, flatten: true }),
        root.send("Browser.getVersion"),
        // A window that a link opens asks for its document before it can be closed.
        root.send("Fetch.enable", { patterns: [{ urlPattern: "http*", resourceType: "Document" }] }),
      ]),
      failed,
    ]);
    this.version = product;
  }

  private attached(root: DevToolsSession, event: Protocol.Target.AttachedToTargetEvent): void {
    const { targetId, type, url, openerId } = event.targetInfo;
    const session = root.attached(event.sessionId);
    if (!session) return;
    const key = type === "page" ? placeholderKey(url) : null;
    const open = key && this.expected.get(key);
    if (open) {
      this.expected.delete(key);
      const ended = new Promise<"closed" | "lost">((resolve) => this.endings.set(event.sessionId, resolve));
      open({ session, targetId, url, ended });
      return;
    }
    // Other tools that hold the debugging port may open pages for themselves.
    const isStranger = type === "page" && !url.startsWith("devtools:") && (openerId || !this.options.debugPort);
    if (isStranger) {
      this.strangers.add(targetId);
      if (openerId) this.options.onPopup(openerId, url);
      else this.options.onBlankWindow();
      root.send("Target.closeTarget", { targetId }).catch(() => {});
    }
    // A page that keeps hold of its window waits until that runs. One of the client's own never does, unless it was taken
    // over, and would then find in there what it has been denied.
    if (!isStranger || this.options.isForTools) session.send(RESUME).catch(() => {});
  }

  /** Starts the browser without a window, which only one without a display can do. Gives its own session. */
  async wake(): Promise<DevToolsSession> {
    return (await this.start({ kind: "view", backgroundColor: "#000000", bounds: {} }, ["--no-startup-window"])).root;
  }

  /** The browser goes on with its file, which nobody finds any more. Some systems hold on to it until its end. */
  forgetTypedTexts(): void {
    forgetTypedTexts(this.options.profile);
  }

  /** Gives the browser's own session while it runs. */
  async session(): Promise<DevToolsSession | null> {
    return (await this.running?.catch(() => null))?.root ?? null;
  }

  close(): Promise<void> {
    const { running, headStart } = this;
    this.running = null;
    this.headStart = null;
    if (running) this.closing = this.end(running);
    else if (headStart) this.closing = endHeadStart(headStart);
    return this.closing;
  }

  private async end(running: Promise<Running>): Promise<void> {
    const started = await running.catch(() => null);
    if (!started) return;
    const { root, child } = started;
    const ended = child.exitCode === null && child.signalCode === null && once(child, "exit");
    const timer = setTimeout(() => child.kill("SIGKILL"), CLOSE_TIMEOUT_MS);
    await root.send("Browser.close").catch(() => {});
    await ended;
    clearTimeout(timer);
    forgetTypedTexts(this.options.profile);
    forgetPlaces(this.options.profile);
  }
}

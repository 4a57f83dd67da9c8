import { randomBytes } from "node:crypto";
import { setTimeout as delay } from "node:timers/promises";
import type { Protocol } from "puppeteer-core";
import { bridgeScript, codec } from "../bridge/bridge-script";
import { Outbox } from "../bridge/outbox";
import type { ToHost, ToPage } from "../bridge/page-bridge";
import { Emitter } from "../emitter";
import type { PageConstants } from "../shell-settings";
import type { ConsoleEntry } from "../types";
import { consoleEntry, exceptionEntry } from "./console-entry";
import type { DevToolsSession } from "./devtools";
import { placeholderKey } from "./placeholder";
import { boundMemory } from "./worker-memory";

export interface BridgeRequest {
  channel: string;
  args: unknown[];
  /** Reaches the document that asked, and no later one. */
  answer(outcome: { value: unknown } | { error: string }): void;
}

interface LivePageEvents {
  /** The address in the page's bar; also after a change of the fragment alone. */
  navigated: string;
  /** To a document that the page made itself, which nobody could refuse. */
  strayed: string;
  "document-started": undefined;
  loaded: undefined;
  crashed: undefined;
  request: BridgeRequest;
  popup: string;
  /** Its user asked to close the window, and the page stayed. */
  "close-refused": undefined;
  console: ConsoleEntry;
  ended: undefined;
}

export interface LivePageOptions {
  /** The page gets `qor`. */
  hasBridge: boolean;
  pageConstants: PageConstants;
  backgroundColor: string;
  /** Asked when the window is to close, not when the page goes elsewhere or loads anew. */
  mayClose(): boolean;
  /** A worker whose script is refused stays held up before its first line. */
  allowsWorker(url: string): boolean;
}

/** For commands whose failure means only that the page has gone meanwhile. */
export function letFail(work: Promise<unknown>): void {
  work.catch(() => {});
}

/** Sets up one of a page's sessions; all commands are sent at once, while the browser still holds the frame up. */
export type SessionSetup = (session: DevToolsSession) => Promise<unknown>;

export class LoadError extends Error {
  constructor(
    readonly description: string,
    readonly url: string,
  ) {
    super(`${description} loading ${url}`);
  }
}

/** No page here speaks to others directly, and what it would send for that passes every guard and content policy. */
const WITHOUT_DIRECT_CONNECTIONS = `for (const name of ["RTCPeerConnection", "webkitRTCPeerConnection"]) delete globalThis[name];`;

/**
 * What frames and workers say to the console goes through the browser, and so does whatever else is named here. A loop without
 * end would fill its memory and cut it off from its host. Nobody needs more of each than this.
 */
const WITH_FEW_CALLS = `{
  const { apply, construct } = Reflect;
  const bound = (owner, names) => {
    let left = 1000;
    const handler = {
      apply: (...given) => (left-- > 0 ? apply(...given) : undefined),
      construct: (...given) => (left-- > 0 ? construct(...given) : {}),
    };
    for (const name of names) if (typeof owner[name] === "function") owner[name] = new Proxy(owner[name], handler);
  };
  bound(console, Object.keys(console));
  for (const name of ["reportError", "open", "alert", "confirm", "prompt", "print", "focus", "BroadcastChannel"])
    bound(globalThis, [name]);
}`;

/** For each frame. The browser stands still while one makes thousands of others, even of such as show nothing. */
const [MOST_FRAMES, WITHIN_MS] = [100, 5000];

const QUESTION_STANDS_AFTER_MS = 400;

/** The browser would lay a script's text over everything in the window, the host's questions too. No page here uses that. */
const WITHOUT_BUBBLES = `for (const name of ["Button", "FieldSet", "Input", "Object", "Output", "Select", "TextArea"])
  delete globalThis["HTML" + name + "Element"].prototype.reportValidity;
delete ElementInternals.prototype.reportValidity;`;

/**
 * A search of the browser's answers what stands in a question of the host, such as the names of files. The pages edit text
 * with the commands that are left. Nothing is asked of the command that a page could have changed.
 */
const WITHOUT_SEARCH = `delete globalThis.find;
{
  const { apply } = Reflect;
  const run = Document.prototype.execCommand;
  Document.prototype.execCommand = function (command, _, text) {
    const isEdit = command === "insertText" || command === "insertHTML" || command === "delete";
    return isEdit && apply(run, this, [command, false, text]);
  };
}`;

/** What listeners set off without waiting for anybody has left a turn later. What takes longer they tell `waitUntil`. */
const LEAVE = `{
  const works = [new Promise((resolve) => setTimeout(resolve))];
  const waitUntil = (work) => works.push(work);
  dispatchEvent(Object.assign(new PageTransitionEvent("pagehide"), { waitUntil }));
  Promise.all(works);
}`;
/** For a busy page to hear of it, and then for its work. */
const BUSY_MS = 2_500;
const LAST_WORK_MS = 5_000;
/** For services to hear what it wrote. */
const GOODBYE_MS = 300;

const atMost = <T>(ms: number, work: Promise<T>): Promise<T | undefined> =>
  Promise.race([work.catch(() => undefined), delay(ms, undefined)]);

/** "#RRGGBB" or "#RRGGBBAA". */
function parseColor(hex: string): Protocol.DOM.RGBA {
  const [r = 0, g = 0, b = 0, a = 255] = (hex.match(/[0-9a-f]{2}/gi) ?? []).map((pair) => Number.parseInt(pair, 16));
  return { r, g, b, a: a / 255 };
}

/**
 * One page for as long as the browser shows it, with its bridge. Frames that the browser gives a process of their own,
 * as it does with every sandboxed one, have sessions of their own.
 */
export class LivePage {
  readonly events = new Emitter<LivePageEvents>();
  readonly sessions = new Set<DevToolsSession>();
  /** It is on its way to another document, or to itself again. */
  private isLeaving = false;
  /** False while the window still shows the placeholder that it opened on. */
  private hasBegun = false;
  private hasLoaded = false;
  /** `begun`: what has come of a message that is on its way. */
  private context: { id: number; uniqueId: string; outbox: Outbox; begun: string } | null = null;
  private readonly binding = `q${randomBytes(8).toString("hex")}`;
  private readonly receiver = `r${randomBytes(8).toString("hex")}`;

  constructor(
    readonly session: DevToolsSession,
    /** A page's main frame has the target's own id. */
    readonly mainFrameId: string,
    private readonly options: LivePageOptions,
    private readonly setups: SessionSetup[],
  ) {
    session.on("Runtime.executionContextCreated", ({ context }) => {
      if (!this.hasBegun || !context.auxData?.isDefault || context.auxData.frameId !== mainFrameId) return;
      const { id, uniqueId } = context;
      const outbox = new Outbox(this.receiver, (expression) =>
        session.send("Runtime.evaluate", { expression, uniqueContextId: uniqueId, silent: true }),
      );
      this.context = { id, uniqueId, outbox, begun: "" };
      this.events.emit("document-started", undefined);
    });
    session.on("Runtime.executionContextDestroyed", ({ executionContextUniqueId }) => {
      if (this.context?.uniqueId === executionContextUniqueId) this.context = null;
    });
    session.on("Runtime.executionContextsCleared", () => {
      this.context = null;
    });
    session.on("Runtime.bindingCalled", ({ name, payload, executionContextId }) => {
      // The browser offers the binding to every frame; only the page itself is answered.
      if (name !== this.binding || executionContextId !== this.context?.id) return;
      const line = this.context.begun + payload;
      const isWhole = payload.endsWith("\n");
      this.context.begun = isWhole ? "" : line;
      if (isWhole) this.receive(line);
    });
    session.on("Page.frameNavigated", ({ frame }) => {
      if (frame.id !== mainFrameId || frame.unreachableUrl) return;
      this.hasBegun ||= placeholderKey(frame.url + (frame.urlFragment ?? "")) === null;
      if (frame.url.startsWith("blob:")) this.events.emit("strayed", frame.url);
      else if (this.hasBegun) this.events.emit("navigated", frame.url + (frame.urlFragment ?? ""));
    });
    // The browser tells of a navigation before it asks the page, and of the end of a window not at all.
    const leaves = (isLeaving: boolean) => (event: { frameId: string }) => {
      if (event.frameId === mainFrameId) this.isLeaving = isLeaving;
    };
    session.on("Page.frameRequestedNavigation", leaves(true));
    session.on("Page.frameStartedNavigating", leaves(true));
    session.on("Page.frameStoppedLoading", leaves(false));
    session.on("Page.javascriptDialogOpening", ({ type }) => {
      if (type !== "beforeunload") return;
      if (this.isLeaving || this.options.mayClose())
        letFail(session.send("Page.handleJavaScriptDialog", { accept: true }));
      else letFail(this.refuseToClose());
    });
    session.on("Page.navigatedWithinDocument", ({ frameId, url }) => {
      if (frameId === mainFrameId) this.events.emit("navigated", url);
    });
    session.on("Page.loadEventFired", () => {
      if (!this.hasBegun) return;
      if (!this.hasLoaded) {
        this.hasLoaded = true;
        // A mouse's back button would lead to the placeholder, from which no click leads on.
        letFail(session.send("Page.resetNavigationHistory"));
      }
      this.events.emit("loaded", undefined);
    });
    session.on("Runtime.consoleAPICalled", (event) => this.events.emit("console", consoleEntry(event)));
    session.on("Runtime.exceptionThrown", (event) => this.events.emit("console", exceptionEntry(event)));
    // A page whose process died starts anew at its address.
    session.on("Inspector.targetCrashed", () => {
      letFail(session.send("Page.reload"));
      this.events.emit("crashed", undefined);
    });
  }

  /**
   * The browser dims a window for its question. One that is minimised stays dim for good when the answer comes before the
   * question stands.
   */
  private async refuseToClose(): Promise<void> {
    const { bounds } = await this.session.send("Browser.getWindowForTarget");
    this.events.emit("close-refused", undefined);
    if (bounds.windowState === "minimized") await delay(QUESTION_STANDS_AFTER_MS);
    await this.session.send("Page.handleJavaScriptDialog", { accept: false });
  }

  /** Holds up whatever the page starts until it is watched too. */
  private holdChildren(session: DevToolsSession): Promise<unknown> {
    session.on("Target.attachedToTarget", ({ sessionId, targetInfo: { type, url } }) => {
      const child = session.attached(sessionId);
      if (!child) return;
      if (type === "worker") {
        if (this.options.allowsWorker(url)) letFail(this.startWorker(child));
        return;
      }
      if (type === "iframe") letFail(this.adopt(child));
      letFail(child.send("Runtime.runIfWaitingForDebugger"));
    });
    return session.send("Target.setAutoAttach", { autoAttach: true, waitForDebuggerOnStart: true, flatten: true });
  }

  /**
   * The page's guard sees no request of a worker, so a worker reads no files at all: the page hands it what it needs. One
   * that cannot be kept from them never runs.
   */
  private async startWorker(worker: DevToolsSession): Promise<void> {
    const files = "file:*";
    await Promise.all([
      this.holdChildren(worker),
      worker.send("Runtime.evaluate", { expression: WITH_FEW_CALLS }),
      worker.send("Network.enable"),
      // Browsers know the one list or the other, by their age.
      worker.send("Network.setBlockedURLs", { urls: [files], urlPatterns: [{ urlPattern: files, block: true }] }),
    ]);
    await worker.send("Runtime.runIfWaitingForDebugger");
    if (this.options.hasBridge) await boundMemory(worker);
  }

  private endFloodOfFrames(session: DevToolsSession): void {
    let newOnes = 0;
    session.on("Page.frameAttached", () => {
      setTimeout(() => newOnes--, WITHIN_MS).unref();
      if (++newOnes === MOST_FRAMES) letFail(session.send("Page.crash"));
    });
  }

  private async adopt(session: DevToolsSession): Promise<void> {
    this.sessions.add(session);
    if (session !== this.session) this.endFloodOfFrames(session);
    session.on("Target.detachedFromTarget", ({ sessionId }) => {
      const child = [...this.sessions].find((known) => known.id === sessionId);
      if (child) this.sessions.delete(child);
    });
    await Promise.all([
      this.holdChildren(session),
      session.send("Page.enable"),
      session.send("Runtime.enable"),
      session.send("Page.addScriptToEvaluateOnNewDocument", {
        source: WITHOUT_DIRECT_CONNECTIONS + (session === this.session ? "" : WITH_FEW_CALLS),
        // A frame with a process of its own has its document by now.
        runImmediately: true,
      }),
      ...this.setups.map((setUp) => setUp(session)),
    ]);
  }

  async start(): Promise<void> {
    const { session } = this;
    const { hasBridge, pageConstants, backgroundColor } = this.options;
    const names = { binding: this.binding, receiver: this.receiver };
    await Promise.all([
      this.adopt(session),
      session.send("Inspector.enable"),
      ...(hasBridge
        ? [
            session.send("Runtime.addBinding", { name: this.binding }),
            session.send("Page.addScriptToEvaluateOnNewDocument", { source: bridgeScript(names, pageConstants) }),
            session.send("Page.addScriptToEvaluateOnNewDocument", { source: WITHOUT_BUBBLES }),
            session.send("Page.addScriptToEvaluateOnNewDocument", { source: WITHOUT_SEARCH }),
          ]
        : []),
      this.setBackgroundColor(backgroundColor),
      session.send("Runtime.runIfWaitingForDebugger"),
    ]);
    await this.placeholderStands();
  }

  /** The browser does not always tell of a document that overtakes the one before it. */
  private async placeholderStands(): Promise<void> {
    let stand = () => {};
    const stands = new Promise<void>((resolve) => {
      stand = resolve;
    });
    const stops = [this.session.on("Page.frameNavigated", stand), this.events.on("ended", stand)];
    try {
      const { frame } = (await this.session.send("Page.getFrameTree")).frameTree;
      if (!placeholderKey(frame.url + (frame.urlFragment ?? ""))) await stands;
    } finally {
      for (const stop of stops) stop();
    }
  }

  /** Resolves when the document has loaded whole, or has ended before. */
  async load(url: string): Promise<void> {
    let hasLeft = false;
    let finish = () => {};
    const finished = new Promise<void>((resolve) => {
      finish = resolve;
    });
    const stops = [
      this.events.on("navigated", () => {
        hasLeft = true;
      }),
      this.events.on("loaded", () => hasLeft && finish()),
      this.events.on("ended", finish),
    ];
    try {
      const { errorText, loaderId } = await this.session.send("Page.navigate", { url });
      if (errorText) throw new LoadError(errorText, url);
      // Without a loader only the fragment changed.
      if (loaderId) await finished;
    } finally {
      for (const stop of stops) stop();
    }
  }

  async setBackgroundColor(color: string): Promise<void> {
    await this.session.send("Emulation.setDefaultBackgroundColorOverride", { color: parseColor(color) });
  }

  /** Has the page do what it still has to before it goes. False when it stands still. */
  async finishWork(): Promise<boolean> {
    const { session, context } = this;
    if (!context) return false;
    const leaving = session.send("Runtime.evaluate", { expression: LEAVE, uniqueContextId: context.uniqueId });
    const promiseObjectId = (await atMost(BUSY_MS, leaving))?.result.objectId;
    if (!promiseObjectId) return false;
    await atMost(LAST_WORK_MS, session.send("Runtime.awaitPromise", { promiseObjectId }));
    return true;
  }

  /**
   * The browser ends without telling its pages, and takes along what they are sending. Told here, the page stays in sight;
   * resolves when it has done what it still had to, and what it wrote to a service has arrived, or when that takes too long.
   */
  async sayGoodbye(): Promise<void> {
    if (!this.context) return;
    const { session } = this;
    const underWay = new Set<string>();
    let hasLeft = false;
    let finish = () => {};
    const finished = new Promise<void>((resolve) => {
      finish = resolve;
    });
    const isOver = ({ requestId }: { requestId: string }) => {
      underWay.delete(requestId);
      if (hasLeft && !underWay.size) finish();
    };
    session.on("Network.requestWillBeSent", ({ requestId, request }) => {
      if (!hasLeft && request.method !== "GET" && request.method !== "OPTIONS") underWay.add(requestId);
    });
    session.on("Network.responseReceived", isOver);
    session.on("Network.loadingFailed", isOver);
    letFail(session.send("Network.enable"));
    // A page that stands still does nothing more.
    if (!(await this.finishWork())) return;
    hasLeft = true;
    if (underWay.size) await atMost(GOODBYE_MS, finished);
  }

  get hasDocument(): boolean {
    return this.context !== null;
  }

  private answer(message: ToPage): void {
    this.context?.outbox.add(codec.encode(message), true);
  }

  postEncoded(message: string): void {
    this.context?.outbox.add(message);
  }

  private receive(payload: string): void {
    const message = codec.decode<ToHost>(payload);
    if (message[0] === "open") {
      this.events.emit("popup", message[1]);
      return;
    }
    const [, id, channel, args] = message;
    const asking = this.context;
    const answer: BridgeRequest["answer"] = (outcome) => {
      if (this.context !== asking) return;
      if ("error" in outcome) this.answer(["error", id, outcome.error]);
      else this.answer(["ok", id, outcome.value]);
    };
    this.events.emit("request", { channel, args, answer });
  }
}

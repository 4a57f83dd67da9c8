import type { DevToolsSession } from "../browser/devtools";
import { letFail, type SessionSetup } from "../browser/live-page";
import { MARK } from "../browser/placeholder";
import { Emitter } from "../emitter";
import type { PageWorld } from "./page-world";
import { type FromPage, reportWindow, type WindowReport, watchPage } from "./watch-page";

const WORLD = "Tamberlyn shell";
const BINDING = "tellShell";

interface WorldEvents {
  window: WindowReport;
  message: { message: FromPage; frameId: string };
}

/** A fault in one of the shell's own scripts, in contrast to a document that ended under it. */
export class PageScriptError extends Error {}

/** The shell's own script world in a page and its frames: no script of theirs can see or call what runs there. */
export class ShellWorld {
  readonly events = new Emitter<WorldEvents>();
  private top: { id: number; uniqueId: string } | null = null;

  constructor(
    private readonly session: DevToolsSession,
    private readonly mainFrameId: string,
    /** Schemes, colon included, whose documents are not shown: they come without a request that could be refused. */
    private readonly refusedSchemes: string[] = [],
  ) {}

  readonly adopt: SessionSetup = (session) => {
    const frames = new Map<number, string>();
    session.on("Runtime.executionContextCreated", ({ context }) => {
      if (context.name !== WORLD) return;
      const frameId: string = context.auxData?.frameId ?? "";
      frames.set(context.id, frameId);
      if (frameId === this.mainFrameId) this.top = context;
    });
    session.on("Runtime.executionContextDestroyed", ({ executionContextId, executionContextUniqueId }) => {
      frames.delete(executionContextId);
      if (this.top?.uniqueId === executionContextUniqueId) this.top = null;
    });
    session.on("Runtime.executionContextsCleared", () => {
      frames.clear();
      if (session === this.session) this.top = null;
    });
    session.on("Runtime.bindingCalled", ({ name, payload, executionContextId }) => {
      const frameId = frames.get(executionContextId);
      if (name !== BINDING || frameId === undefined) return;
      const message: FromPage = JSON.parse(payload);
      if (message[0] === "window") letFail(this.reportWindow());
      else this.events.emit("message", { message, frameId });
    });
    const args = [BINDING, this.refusedSchemes, MARK].map((arg) => JSON.stringify(arg));
    const source = `(${watchPage})(globalThis, ${args.join(", ")})`;
    return Promise.all([
      session.send("Runtime.addBinding", { name: BINDING, executionContextName: WORLD }),
      session.send("Page.addScriptToEvaluateOnNewDocument", { source, worldName: WORLD, runImmediately: true }),
    ]);
  };

  private async reportWindow(): Promise<void> {
    this.events.emit("window", await this.run(reportWindow));
  }

  /**
   * Runs a function in the page's top frame, as text, and gives what it resolves to, however long that takes. Fails when
   * the document ends first.
   */
  async run<Args extends unknown[], Result>(
    script: (page: PageWorld, ...args: Args) => Result | Promise<Result>,
    ...args: Args
  ): Promise<Result> {
    // The placeholder was there before the world's script; it gets the world when first asked.
    const uniqueContextId = this.top?.uniqueId;
    const contextId = uniqueContextId ? undefined : await this.createWorld();
    const list = [
      "globalThis",
      ...args.map((arg) => (typeof arg === "function" ? `${arg}` : JSON.stringify(arg))),
    ].join(", ");
    const { result, exceptionDetails } = await this.session.send("Runtime.evaluate", {
      expression: `(${script})(${list})`,
      uniqueContextId,
      contextId,
      awaitPromise: true,
      returnByValue: true,
      userGesture: true,
    });
    if (exceptionDetails) throw new PageScriptError(exceptionDetails.exception?.description ?? exceptionDetails.text);
    return result.value;
  }

  private async createWorld(): Promise<number> {
    const world = { frameId: this.mainFrameId, worldName: WORLD };
    return (await this.session.send("Page.createIsolatedWorld", world)).executionContextId;
  }
}

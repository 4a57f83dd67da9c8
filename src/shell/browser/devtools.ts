/*
 * Carries the DevTools protocol over a child process's pipes and shares one connection among many
 * sessions. A session's `send` goes through `ask`, which writes a numbered message and keeps a
 * question under that number; `receive` settles it when the answer with the same number arrives.
 * Messages without a number are events and go to the emitter of the session they name. Attach and
 * detach events, which each session listens for, add to and remove from the shared map of
 * sessions. Questions that can no longer be answered are rejected through `giveUp`.
 */
import type { ChildProcess } from "node:child_process";
import { Readable, Writable } from "node:stream";
import type { CDPEvents, CDPSession } from "puppeteer-core";
import { Emitter } from "../emitter";
import type { Unsubscribe } from "../types";

type Answer = { result: unknown } | { error: { message: string } };
type FromBrowser =
  ({ id: number } & Answer) | { method: keyof CDPEvents; params: CDPEvents[keyof CDPEvents]; sessionId?: string };

/**
 * Kept from the moment of asking until the answer comes, or until its session or the browser ends.
 */
interface Question {
  sessionId: string | undefined;
  method: string;
  resolve(result: unknown): void;
  reject(error: Error): void;
}

/** A conversation with the browser itself, or with one of its pages, frames or workers. */
export class DevToolsSession {
  readonly events = new Emitter<CDPEvents>();

  constructor(
    private readonly devTools: DevTools,
    /** The browser's own has none. */
    readonly id?: string,
  ) {
    // Each session listens, not just the browser's own, so targets that are announced within a
    // page's session get a session too.
    this.on("Target.attachedToTarget", ({ sessionId }) => devTools.begin(sessionId));
    this.on("Target.detachedFromTarget", ({ sessionId }) => devTools.end(sessionId));
  }

  readonly send: CDPSession["send"] = (method, params) => this.devTools.ask(this.id, method, params);

  on<Name extends keyof CDPEvents>(event: Name, listener: (payload: CDPEvents[Name]) => void): Unsubscribe {
    return this.events.on(event, listener);
  }

  /** One that "Target.attachedToTarget" has told of; undefined when it has ended since. */
  attached(sessionId: string): DevToolsSession | undefined {
    return this.devTools.session(sessionId);
  }
}

/** Speaks with a browser over the two pipes that it was started with. Each message ends with a zero byte. */
export class DevTools {
  /**
   * Built before the fields below have their values. That works because the session's constructor
   * just keeps the reference and adds listeners; it must not call back into this object.
   */
  readonly browser = new DevToolsSession(this);
  private readonly sessions = new Map<string, DevToolsSession>();
  /** When the browser has ended. */
  readonly ended: Promise<void>;
  private readonly questions = new Map<number, Question>();
  private readonly toBrowser: Writable;
  private lastId = 0;

  constructor({ stdio }: ChildProcess) {
    const [, , , toBrowser, fromBrowser] = stdio;
    if (!(toBrowser instanceof Writable && fromBrowser instanceof Readable)) throw new Error("The browser has no pipe");
    this.toBrowser = toBrowser;
    // Pieces of a message whose zero byte hasn't come yet. They stay bytes until the message is
    // whole, since a part may end in the middle of a character.
    let begun: Buffer[] = [];
    fromBrowser.on("data", (part: Buffer) => {
      let start = 0;
      // If "ab" is followed by "c\0d\0e", the second part completes "abc", then gives "d", and
      // leaves "e" in `begun` for the next part.
      for (let end = part.indexOf(0); end !== -1; end = part.indexOf(0, start)) {
        const message = Buffer.concat([...begun, part.subarray(start, end)]).toString();
        begun = [];
        start = end + 1;
        // Whoever awaits a message acts on it before the next one comes.
        setImmediate(() => this.receive(JSON.parse(message)));
      }
      if (start < part.length) begun.push(part.subarray(start));
    });
    // The end of the browser is told by "close".
    for (const pipe of [toBrowser, fromBrowser]) pipe.on("error", () => {});
    // By the time this resolves, the open questions have been rejected, and the destroyed pipe
    // makes `ask` refuse new ones.
    this.ended = new Promise((resolve) => {
      fromBrowser.on("close", () => {
        toBrowser.destroy();
        this.giveUp(() => true);
        resolve();
      });
    });
  }

  ask<Result>(sessionId: string | undefined, method: string, params: unknown): Promise<Result> {
    return new Promise((resolve, reject) => {
      const question: Question = { sessionId, method, resolve, reject };
      if (this.toBrowser.destroyed) return reject(ended(question));
      const id = ++this.lastId;
      this.questions.set(id, question);
      // JSON.stringify leaves out an undefined `sessionId`, which addresses the browser itself. It
      // also escapes control characters, so the zero byte can't occur within a message.
      this.toBrowser.write(`${JSON.stringify({ id, method, params, sessionId })}\0`);
    });
  }

  private receive(message: FromBrowser): void {
    if ("id" in message) {
      // Undefined if the question was given up before its answer was handled; the answer is then
      // dropped.
      const question = this.questions.get(message.id);
      this.questions.delete(message.id);
      if ("result" in message) question?.resolve(message.result);
      else question?.reject(new Error(`${question.method}: ${message.error.message}`));
      return;
    }
    const { method, params, sessionId } = message;
    // An event for a session that has ended, or was never announced, goes nowhere.
    const session = sessionId ? this.sessions.get(sessionId) : this.browser;
    session?.events.emit(method, params);
  }

  session(id: string): DevToolsSession | undefined {
    return this.sessions.get(id);
  }

  begin(sessionId: string): void {
    this.sessions.set(sessionId, new DevToolsSession(this, sessionId));
  }

  end(sessionId: string): void {
    this.sessions.delete(sessionId);
    this.giveUp((question) => question.sessionId === sessionId);
  }

  private giveUp(isOver: (question: Question) => boolean): void {
    // A Map allows the current entry to be deleted while it is being iterated.
    for (const [id, question] of this.questions) {
      if (!isOver(question)) continue;
      this.questions.delete(id);
      question.reject(ended(question));
    }
  }
}

const ended = ({ method }: Question) => new Error(`${method}: what was asked has ended`);

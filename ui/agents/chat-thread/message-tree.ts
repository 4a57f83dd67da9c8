import type { ThreadMessage } from "./thread-message";
import type { UnheardQuestions } from "./unheard-questions";

interface Branches {
  keys: string[];
  chosen: string;
}

const ROOT = "";

/** The messages of a thread. Where one was written or answered again, each version goes on in a branch of its own. */
export class MessageTree {
  private readonly messages = new Map<string, ThreadMessage>();
  private readonly parents = new Map<string, string>();
  /** By the message that they follow. */
  private readonly branches = new Map<string, Branches>();

  constructor(messages: readonly ThreadMessage[]) {
    const shown = messages.filter(({ follows }) => follows === undefined);
    this.goOnWith(shown);
    for (const { follows, ...message } of messages) {
      const after = follows === undefined ? undefined : this.endOf(follows);
      if (after !== undefined && after !== shown.at(-1)?.key) this.add(message, after);
    }
    this.goOnWith(shown);
  }

  private goOnWith(messages: readonly ThreadMessage[]): void {
    let parent: string | null = null;
    for (const message of messages) {
      this.add(message, parent);
      parent = message.key;
    }
  }

  /** The last answer to a question, or what stands before the first one; undefined where that question is not here. */
  private endOf(question: string | null): string | null | undefined {
    if (question !== null && !this.messages.has(question)) return undefined;
    let end = question;
    for (;;) {
      const next = this.branches.get(end ?? ROOT)?.chosen;
      if (next === undefined || this.messages.get(next)?.role !== "assistant") return end;
      end = next;
    }
  }

  /** Puts a message after another one, or first, and goes on with it. */
  add(message: ThreadMessage, after: string | null): void {
    const parent = after ?? ROOT;
    this.messages.set(message.key, message);
    this.parents.set(message.key, parent);
    const keys = this.branches.get(parent)?.keys.filter((key) => key !== message.key) ?? [];
    this.branches.set(parent, { keys: [...keys, message.key], chosen: message.key });
  }

  /** Puts questions, each with its reply, below another message. What followed them closes up. */
  carry(pairs: UnheardQuestions, after: string): void {
    let at = after;
    for (const [question, reply] of pairs) {
      const parent = this.parents.get(question.key) ?? ROOT;
      const old = this.branches.get(parent);
      const below = this.branches.get(reply.key) ?? { keys: [], chosen: "" };
      for (const key of below.keys) this.parents.set(key, parent);
      this.branches.delete(reply.key);
      const keys = old?.keys.flatMap((key) => (key === question.key ? below.keys : key)) ?? [];
      const chosen = old?.chosen === question.key ? below.chosen || keys.at(-1) : old?.chosen;
      if (chosen) this.branches.set(parent, { keys, chosen });
      else this.branches.delete(parent);
      this.add(question, at);
      at = reply.key;
    }
  }

  replace(message: ThreadMessage): void {
    this.messages.set(message.key, message);
  }

  get(key: string): ThreadMessage | undefined {
    return this.messages.get(key);
  }

  /** By its id, in any version of the thread. */
  has(id: string): boolean {
    return [...this.messages.values()].some((message) => message.id === id);
  }

  parentOf(key: string): string | null {
    return this.parents.get(key) || null;
  }

  /** The chosen messages from the first on, up to and with the given one. */
  path(until?: string): ThreadMessage[] {
    const path: ThreadMessage[] = [];
    for (let at = this.branches.get(ROOT)?.chosen; at !== undefined; at = this.branches.get(at)?.chosen) {
      const message = this.messages.get(at);
      if (message) path.push(message);
      if (at === until) break;
    }
    return path;
  }

  /** The newest version of each message, whichever is shown. */
  newestPath(): ThreadMessage[] {
    const path: ThreadMessage[] = [];
    for (let at = this.branches.get(ROOT)?.keys.at(-1); at !== undefined; at = this.branches.get(at)?.keys.at(-1)) {
      const message = this.messages.get(at);
      if (message) path.push(message);
    }
    return path;
  }

  /**
   * Other versions of the questions that are shown, with what followed them. What stands below the answer to `asked` never
   * arrived.
   */
  aside(asked?: string): ThreadMessage[] {
    const shown = new Set(this.path());
    return [...this.messages.values()].filter((message) => {
      let first: ThreadMessage | undefined;
      let at: ThreadMessage | undefined = message;
      while (at && !shown.has(at)) {
        first = at;
        at = this.messages.get(this.parents.get(at.key) ?? ROOT);
      }
      if (first?.role !== "assistant") return first !== undefined;
      // What followed another answer to the same question is taken back once something else follows the new one.
      const question = this.parents.get(first.key) ?? ROOT;
      const { chosen = "" } = this.branches.get(question) ?? {};
      return message !== first && question !== asked && this.branches.has(chosen);
    });
  }

  /** All versions of a message, the oldest first. */
  versionsOf(key: string): ThreadMessage[] {
    const keys = this.branches.get(this.parents.get(key) ?? ROOT)?.keys ?? [];
    return keys.flatMap((version) => this.messages.get(version) ?? []);
  }

  /** Which of the versions of a message is shown, counted from 1. */
  branchOf(key: string): { number: number; count: number } {
    const keys = this.branches.get(this.parents.get(key) ?? ROOT)?.keys ?? [];
    return { number: keys.indexOf(key) + 1, count: keys.length };
  }

  /** Shows the version before (-1) or after (1); false when there is none. */
  step(key: string, by: 1 | -1): boolean {
    const branches = this.branches.get(this.parents.get(key) ?? ROOT);
    const next = branches?.keys[branches.keys.indexOf(key) + by];
    if (!branches || !next) return false;
    branches.chosen = next;
    return true;
  }
}

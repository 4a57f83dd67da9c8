import { createStore, type StoreApi } from "zustand/vanilla";
import type { ChatAttachment } from "../attachments";
import { type Fields, isText } from "../wire-values";
import { applyStreamEvent } from "./apply-stream-event";
import { MessageTree } from "./message-tree";
import { readEventStream } from "./read-event-stream";
import {
  emptyReply,
  messageText,
  type ReplyStatus,
  type SentAttachment,
  type ThreadMessage,
  userMessage,
} from "./thread-message";
import { type UnheardQuestions, unheardQuestions } from "./unheard-questions";

export interface Turn {
  /** The thread up to the message that is to be answered. */
  messages: readonly ThreadMessage[];
  /** The reply that is to be made anew. */
  replaces?: string;
  /** By id, what its user no longer says: other versions of the questions, with what followed them. */
  aside: readonly string[];
  signal: AbortSignal;
}

export interface ThreadState {
  /** The messages of the chosen branches. */
  messages: readonly ThreadMessage[];
  running: boolean;
  /** The agent answers, though this page does not read along: the line to it broke, or the page was loaded anew. */
  awaited: boolean;
}

/** What stands in the message box. */
export interface ThreadDraft {
  text: string;
  files: readonly ChatAttachment[];
}

export const NO_DRAFT: ThreadDraft = { text: "", files: [] };

export interface ThreadConnection {
  /** Gives null when the message was not sent at all. */
  send: (turn: Turn) => Promise<Response | null>;
  /** Gets every event of a reply's stream. */
  onEvent?: (event: Fields) => void;
  onRunEnd?: (reply: ThreadMessage) => void;
}

export const UNREACHED = "The message could not be delivered. Check your connection, then retry.";
/** The agent goes on without its reader. */
export const CUT_OFF = "The connection broke off before the reply was complete.";
/** So the engine says that a message sent again has its answer already. */
const DELIVERED = "already_delivered";
const REPLY_TO_COME = [CUT_OFF, UNREACHED, DELIVERED, "idempotency_in_progress"];

/** Whether a turn that has failed so goes on elsewhere, or may do so, and its reply is still to come. */
export const isReplyToCome = (error: string): boolean => REPLY_TO_COME.some((text) => error.includes(text));

/** Some of what an agent's reply says of its own end. */
const endOf = ({ type, errorText }: Fields): ReplyStatus | null => {
  if (type === "finish") return { type: "complete" };
  if (type === "abort") return { type: "cancelled" };
  return type === "error" ? { type: "failed", error: String(errorText ?? "") } : null;
};

/**
 * One conversation with an agent on this page: its messages, and the turn that is under way. One turn runs at a time.
 * Messages that the page itself sends meanwhile wait for its end.
 */
export class ChatThread {
  /** By which the engine knows turns of this thread that name no conversation. */
  readonly id = crypto.randomUUID();
  readonly state: StoreApi<ThreadState>;
  readonly draft = createStore(() => NO_DRAFT);
  /** Has taken its place and its draft: an upload that ends only now is that one's. */
  successor: ChatThread | null = null;
  /** What was said before could not be had. */
  lacksPast = false;
  /** Its user wanted no more of the last answer, whichever way it was to come. */
  isStopped = false;

  private tree: MessageTree;
  private readonly held: string[] = [];
  private abort: AbortController | null = null;
  private stopAwaited: (() => void) | null = null;
  private connection: ThreadConnection | null = null;

  constructor(messages: readonly ThreadMessage[]) {
    this.tree = new MessageTree(messages);
    this.state = createStore(() => ({ messages: this.tree.path(), running: false, awaited: false }));
  }

  /** Takes the conversation's messages, which came after the chat was on screen. What was said here meanwhile follows them. */
  load(messages: readonly ThreadMessage[]): void {
    const own = this.tree.path();
    const at = messages.findIndex(({ id }) => own.some((message) => message.id === id));
    this.tree = new MessageTree([...messages.slice(0, at === -1 ? undefined : at), ...own]);
    this.lacksPast = false;
    this.publish();
  }

  /** Takes the conversation's messages in place of its own, unless it is just making one. */
  reload(messages: readonly ThreadMessage[]): void {
    if (this.isRunning) return;
    this.tree = new MessageTree(messages);
    this.lacksPast = false;
    this.publish();
  }

  connect(connection: ThreadConnection): void {
    this.connection = connection;
  }

  get isRunning(): boolean {
    return this.abort !== null;
  }

  get isBusy(): boolean {
    return this.isRunning || this.stopAwaited !== null;
  }

  /** An answer comes by another way, and until then nothing else is sent. Ends by the function that this gives. */
  awaitReply(stop: () => void): () => void {
    this.stopAwaited = stop;
    this.publish();
    return () => {
      if (this.stopAwaited !== stop) return;
      this.stopAwaited = null;
      this.publish();
    };
  }

  setDraft(text: string): void {
    this.draft.setState({ text });
  }

  addToDraft(text: string): void {
    this.setDraft([this.draft.getState().text.trimEnd(), text].filter(Boolean).join("\n\n"));
  }

  changeFiles(change: (files: ThreadDraft["files"]) => ThreadDraft["files"]): void {
    if (this.successor) this.successor.changeFiles(change);
    else this.draft.setState(({ files }) => ({ files: change(files) }));
  }

  /** Sends what the user has written; false while the agent answers. */
  send(text: string, attachments?: readonly SentAttachment[]): boolean {
    if (this.isBusy || !text.trim()) return false;
    const undelivered = attachments?.length ? undefined : this.undelivered(text);
    if (undelivered) this.regenerate(undelivered.key);
    else this.askNext(userMessage(text, attachments));
    return true;
  }

  /**
   * The reply to the same words, if they seem to be undelivered since the agent's last answer. They may have arrived all the
   * same: only as the same message are they not carried out twice.
   */
  private undelivered(text: string): ThreadMessage | undefined {
    const messages = this.tree.path();
    const isLost = ({ status }: ThreadMessage) => status.type === "failed" && status.error === UNREACHED;
    const answered = messages.findLastIndex((message) => message.role === "assistant" && !isLost(message));
    return messages.find((reply, at) => {
      const asked = reply.role === "assistant" && at > answered ? messages[at - 1] : undefined;
      return asked?.role === "user" && !asked.attachments?.length && messageText(asked) === text;
    });
  }

  /** Sends what the page says for the user, such as an answer to a question, as soon as no turn runs. */
  append(text: string): void {
    if (this.isRunning) this.held.push(text);
    else if (text.trim()) this.askNext(userMessage(text));
  }

  /** Sends another version of a message, in a branch of its own. */
  edit(key: string, text: string): void {
    const before = this.tree.get(key);
    if (!before || this.isRunning || !text.trim()) return;
    // Nobody wants an answer to the first version any more.
    this.stopAwaited?.();
    this.ask(userMessage(text, before.attachments), this.tree.parentOf(key), this.unheardBelow(key));
  }

  /** Has a reply made anew, in a branch of its own. */
  regenerate(key: string): void {
    const asked = this.tree.parentOf(key);
    const reply = this.tree.get(key);
    if (asked && reply && !this.isBusy) void this.run(asked, reply);
  }

  cancel(): void {
    this.isStopped = true;
    this.abort?.abort();
    this.stopAwaited?.();
  }

  /** Whether the last answer is to take the place of this one. */
  isReplaced(id: string): boolean {
    const last = this.tree.path().at(-1);
    return last !== undefined && this.tree.versionsOf(last.key).some((other) => other !== last && other.id === id);
  }

  /** Whether something was said in the conversation that is not here, whichever version is shown. */
  lacksSomeOf(stored: readonly ThreadMessage[]): boolean {
    const said = stored.filter(({ follows }) => follows === undefined);
    return !this.isAside(stored) && !said.every(({ id }) => this.tree.has(id));
  }

  /** Whether the conversation ends with another version of a question that is shown here: nobody here awaits its answer. */
  isAside(stored: readonly ThreadMessage[]): boolean {
    const asked = stored.findLast(({ role }) => role === "user");
    return this.tree.aside().some(({ id }) => id === asked?.id);
  }

  /** What a reply answers. */
  questionTo(key: string): ThreadMessage | undefined {
    return this.tree.get(this.tree.parentOf(key) ?? "");
  }

  /** What may never have got there, also where an older version of it is shown. */
  unheard(): UnheardQuestions {
    const shown = this.tree.path();
    const hidden = unheardQuestions(this.tree.newestPath()).filter(([question]) => !shown.includes(question));
    return [...unheardQuestions(shown), ...hidden];
  }

  branchOf(key: string) {
    return this.tree.branchOf(key);
  }

  showBranch(key: string, by: 1 | -1): void {
    if (this.isBusy) return;
    const unheard = this.unheardBelow(key);
    if (!this.tree.step(key, by)) return;
    this.tree.carry(unheard, this.tree.path().at(-1)?.key ?? key);
    this.publish();
  }

  private askNext(message: ThreadMessage): void {
    this.ask(message, this.tree.path().at(-1)?.key ?? null);
  }

  private ask(message: ThreadMessage, after: string | null, unheard: UnheardQuestions = []): void {
    this.tree.add(message, after);
    this.tree.carry(unheard, message.key);
    void this.run(message.key);
  }

  /** What never got there is part of no answer: it goes along when the thread goes on in another branch. */
  private unheardBelow(key: string): UnheardQuestions {
    const messages = this.tree.path();
    return unheardQuestions(messages.slice(messages.findIndex((message) => message.key === key) + 1));
  }

  private publish(): void {
    const awaited = this.stopAwaited !== null;
    this.state.setState({ messages: this.tree.path(), running: this.isRunning, awaited });
  }

  private async run(asked: string, before?: ThreadMessage): Promise<void> {
    const abort = new AbortController();
    this.abort = abort;
    this.isStopped = false;
    let reply = emptyReply();
    const change = (changes: Partial<ThreadMessage>) => {
      reply = { ...reply, ...changes };
      this.tree.replace(reply);
      this.publish();
    };
    const messages = this.tree.path(asked);
    // The engine keeps the newest version that has words.
    const kept = before && this.tree.versionsOf(before.key).findLast((version) => messageText(version).trim());
    const replaces = (kept ?? before)?.id;
    if (before?.parts.length === 0) {
      // What never began is no version of its own, and what was written below it stays there.
      reply = { ...reply, key: before.key, id: before.key };
      this.tree.replace(reply);
    } else {
      const unheard = this.unheardBelow(asked);
      this.tree.add(reply, asked);
      this.tree.carry(unheard, reply.key);
    }
    this.publish();

    const aside = this.tree.aside(asked).map(({ id }) => id);
    const status = await this.read({ messages, replaces, aside, signal: abort.signal }, (events) => {
      let { id, parts } = reply;
      for (const event of events) {
        if (event["type"] === "start" && isText(event["messageId"])) id = event["messageId"];
        parts = applyStreamEvent(parts, event);
        this.connection?.onEvent?.(event);
      }
      if (id !== reply.id || parts !== reply.parts) change({ id, parts });
    });
    this.abort = null;
    change({ status });
    this.connection?.onRunEnd?.(reply);
    const next = this.held.shift();
    if (next !== undefined) this.append(next);
  }

  /** Runs a turn to its end and tells how it ended. */
  private async read(turn: Turn, onEvents: (events: Fields[]) => void): Promise<ReplyStatus> {
    let answered = false;
    try {
      const response = await this.connection?.send(turn);
      if (!response) return { type: "failed", error: UNREACHED };
      answered = true;
      if (!response.ok || !response.body) return { type: "failed", error: await response.text() };
      for await (const events of readEventStream(response.body)) {
        onEvents(events);
        for (const event of events) {
          const end = endOf(event);
          if (end) return end;
        }
      }
      return { type: "failed", error: CUT_OFF };
    } catch {
      if (turn.signal.aborted) return { type: "cancelled" };
      return { type: "failed", error: answered ? CUT_OFF : UNREACHED };
    }
  }
}

import { messageOf } from "../../src/shared/message-of";
import type { Answer, Occasion, Said, ToolOutcome, Turn } from "../agents/agent-mind";
import type { Approval } from "../agents/approvals";
import { LiveRun } from "../agents/live-run";
import { fitting } from "../agents/post-reply";
import type { OpenQuestion } from "../agents/questions";
import { reportOn } from "../agents/report";
import { lettersIn, mostOpen, withinReach } from "../agents/turn-limits";
import { newId } from "../core/ids";
import { type Records, recordsOf } from "../core/records";
import type { Engine } from "../engine";
import { HostFailure } from "../hosting/host-failure";
import type { Run } from "../runs/run";
import { ChatReply } from "./chat-reply";
import { ChatStage } from "./chat-stage";
import type { Conversation } from "./conversations";

export interface ChatTurn extends Omit<Turn, "occasion"> {
  occasion: Occasion;
  /** In whose name the agent works, and so what it may read; nobody's where others have written the words. */
  startedBy: string | null;
  /** Null for a turn that is kept nowhere. */
  conversation: Conversation | null;
  /** What it answers. */
  messageId?: string;
  /** The reply that this one is to replace. */
  inPlaceOf?: string;
  isReadOnly: boolean;
}

/** In letters. A page gets those of hundreds of messages at once. */
const longestCalls = 100_000;

/** The newest calls that have room in a message: what an agent proposes comes last. */
function storedCalls(calls: object[]): string | null {
  const kept: string[] = [];
  let room = longestCalls;
  for (const call of calls.toReversed()) {
    const text = JSON.stringify(call);
    if (text.length > room) continue;
    room -= text.length;
    kept.unshift(text);
  }
  return kept.length ? `[${kept}]` : null;
}

class Stopped extends Error {}

function failureText(failure: unknown): string {
  if (failure instanceof HostFailure) return failure.text;
  return messageOf(failure);
}

/** Lets agents answer in conversations. */
export class Chats {
  private readonly stages = new Set<ChatStage>();
  /** Those whose mind waits for the answer to a question. */
  private readonly waiting = new Map<string, ChatStage>();
  private readonly running = new Set<Promise<void>>();

  /** What replies hold so far, by their runs. */
  private readonly words: Records<{ id: string; text: string }>;

  constructor(private readonly engine: Engine) {
    this.words = recordsOf(engine.store, "chat_words");
  }

  /** Answers in the given reply; done when it has ended. */
  async answer(turn: ChatTurn, reply: ChatReply): Promise<void> {
    this.begin(turn, reply);
    await reply.ended;
  }

  private begin(turn: ChatTurn, reply: ChatReply, continues?: string): void {
    const { agent, startedBy, conversation, messageId, occasion, isReadOnly } = turn;
    const place = { channelId: null, parentId: null, conversationId: conversation?.id ?? null };
    const origin = { agent, startedBy, ...place, messageId };
    const run = new LiveRun(this.engine, origin, occasion.kind === "message" ? occasion.text : "", continues);
    const stage = new ChatStage(this.engine, run, reply, {
      isReadOnly,
      onQuestion: (question) => {
        this.waiting.set(question.id, stage);
        this.endReply(stage, turn, question.payload.title);
      },
      onWords: () => this.keepWords(stage, turn),
    });
    this.stages.add(stage);
    const work = this.perform(stage, turn);
    this.running.add(work);
    work.finally(() => this.running.delete(work));
  }

  /** Who has asked something does nothing until it is answered, and that may never be. */
  isAtWork(conversationId: string): boolean {
    const asking = new Set(this.waiting.values());
    return [...this.stages].some((stage) => stage.run.origin.conversationId === conversationId && !asking.has(stage));
  }

  private async perform(stage: ChatStage, turn: ChatTurn): Promise<void> {
    let failure: unknown;
    try {
      await this.engine.mind.answer(turn, stage);
    } catch (error) {
      if (!stage.signal.aborted) failure = error;
    }
    this.stages.delete(stage);
    for (const [questionId, asking] of this.waiting) if (asking === stage) this.waiting.delete(questionId);
    if (this.engine.closing.aborted) {
      if (stage.reply.isOpen) this.keepWords(stage, turn);
      return stage.reply.cutOff();
    }
    try {
      stage.run.end(stage.reply.text, lettersIn(turn.history?.() ?? []), failure);
      this.endReply(stage, turn, "", failure);
    } catch (error) {
      console.error(`The reply of ${turn.agent.slug} could not be kept:`, error);
      stage.reply.end("The reply could not be stored.");
      const { store, runs, closing } = this.engine;
      const close = () => {
        this.words.remove(stage.run.id);
        runs.close(stage.run.id, "canceled", "interrupted");
      };
      await store.writeInTime(close, closing).catch(() => {});
    }
  }

  private keepWords({ run, reply }: ChatStage, { conversation }: ChatTurn): void {
    if (conversation && reply.text) this.words.put(conversation.id, { id: run.id, text: reply.text });
  }

  /** Keeps what was written, in the place of what it replaces, and lets the page go on. */
  private endReply(stage: ChatStage, turn: ChatTurn, fallback: string, failure?: unknown): void {
    const { reply } = stage;
    const { conversations, runs, store } = this.engine;
    this.words.remove(stage.run.id);
    // Somebody who went on without the reply finds no error of it on the page.
    const isLate = !reply.isOpen && failure instanceof HostFailure;
    if (isLate) reply.text += `I could not finish this: ${failure.message}`;
    const content = fitting(this.engine, turn.startedBy, reply.text.trim() ? reply.text : fallback);
    if (turn.conversation && content && conversations.get(turn.conversation.id)) {
      const { id } = turn.conversation;
      store.write(() => {
        conversations.keep(
          id,
          {
            id: reply.id,
            role: "assistant",
            content,
            thinking_text: reply.thoughts || null,
            tool_calls: storedCalls([...reply.calls.values()]),
          },
          turn.inPlaceOf,
          // The newest that it went on with.
          runs.get(stage.run.id)?.message_id,
        );
        conversations.change(id, "unread", 1);
      });
      turn.inPlaceOf = undefined;
    }
    if (failure instanceof HostFailure) reply.neverBegan = failure.neverBegan;
    reply.end(failure === undefined ? undefined : failureText(failure));
  }

  /** Goes on with the answer to a question, in a new reply; also when the engine was restarted in between. */
  async goOn(question: OpenQuestion, answer: Answer, turn: ChatTurn, reply: ChatReply): Promise<void> {
    const stage = this.waiting.get(question.id);
    this.waiting.delete(question.id);
    this.engine.turns.questions.close(question, answer, "");
    if (stage) {
      stage.reply = reply;
      stage.run.goOnWith(turn.messageId);
      this.engine.turns.questions.waiting.settle(question.id, answer);
    } else {
      this.engine.runs.endSteps(question.traceId, answer, false);
      this.begin(
        { ...turn, occasion: { kind: "answer", question: question.payload, answer } },
        reply,
        question.traceId,
      );
    }
    await reply.ended;
  }

  /**
   * False when too many agents are at work for this person. Of questions that were left aside the oldest makes room: it is
   * answered later as after a restart.
   */
  makeRoomFor(personId: string): boolean {
    const isTheirs = ({ run }: ChatStage) => run.origin.startedBy === personId;
    if ([...this.stages].filter(isTheirs).length < mostOpen) return true;
    const [left] = [...this.waiting].filter(([, stage]) => isTheirs(stage));
    if (!left) return false;
    const [questionId, stage] = left;
    this.waiting.delete(questionId);
    stage.run.stop(new Stopped());
    return true;
  }

  /** The person pressed Stop, or nobody could read the reply any more. */
  stop(reply: ChatReply): void {
    for (const stage of this.stages) if (stage.reply === reply && reply.isOpen) stage.run.stop(new Stopped());
  }

  /** Ends what was begun for these messages, also where it waits for a person: nobody wants an answer to them any more. */
  takeBack({ id }: Conversation, messageIds: string[]): void {
    const { runs, turns } = this.engine;
    const isMeant = (runId: string) => messageIds.includes(runs.get(runId)?.message_id ?? "");
    for (const { run } of this.stages) if (run.origin.conversationId === id && isMeant(run.id)) run.stop(new Stopped());
    const held = turns.approvals.pendingIn(id).map(({ trace_id }) => trace_id);
    const asking = turns.questions.inConversation(id).map(({ traceId }) => traceId);
    for (const runId of new Set([...held, ...asking])) if (isMeant(runId)) turns.stopRun(runId);
  }

  /** What became of a call whose turn is over. An agent that was stopped with its engine takes up what it was about. */
  keepOutcome(approval: Approval, outcome: ToolOutcome): void {
    const { agents, conversations, runs } = this.engine;
    const { agent_id, principal_id, tool_name, tool_args, trace_id } = approval;
    const conversation = conversations.get(approval.conversation_id ?? "");
    const agent = agents.find(agent_id);
    const history = conversation ? this.historyOf(conversation, agent?.name) : [];
    if (conversation)
      conversations.keep(conversation.id, {
        id: newId("msg"),
        role: "tool",
        content: reportOn(tool_name, outcome),
        tool_calls: storedCalls([{ tool: tool_name, args: tool_args, result: outcome.result }]),
      });
    if (!conversation || !agent || runs.get(trace_id)?.status !== "waiting") {
      runs.close(trace_id, "completed");
      return;
    }
    // Nobody reads along: the reply is found in the conversation.
    const reply = new ChatReply({ part() {}, end() {} });
    const { text } = this.words.get(trace_id) ?? {};
    if (text) reply.write(`${text}\n\n`);
    const occasion = { kind: "decision", toolName: tool_name, outcome } as const;
    this.begin(
      { agent, startedBy: principal_id, conversation, occasion, history: () => history, isReadOnly: false },
      reply,
      trace_id,
    );
  }

  private historyOf({ id }: Conversation, agent = "Agent"): Said[] {
    const authors: Record<string, string> = { assistant: agent, tool: "Tool" };
    const said = this.engine.conversations.messages(id, 60, true);
    return withinReach(said.map(({ role, content }) => ({ author: authors[role] ?? "User", text: content })));
  }

  /** Without a word the person would wait for a reply that never comes. */
  tellOfInterrupted({ id, conversation_id }: Run): void {
    const { conversations } = this.engine;
    const { text = "" } = this.words.get(id) ?? {};
    this.words.remove(id);
    const conversation = conversations.get(conversation_id ?? "");
    if (!conversation) return;
    const content = `${text}${text && "\n\n"}I could not finish this: the engine was stopped.`;
    conversations.keep(conversation.id, { id: newId("msg"), role: "assistant", content });
    conversations.change(conversation.id, "unread", 1);
  }

  /** Deletes a conversation, with what an agent still does or waits for in it. */
  remove(conversationId: string): void {
    const { approvals, questions } = this.engine.turns;
    this.engine.store.write(() => {
      for (const stage of this.stages)
        if (stage.run.origin.conversationId === conversationId) stage.run.stop(new Stopped());
      for (const { id } of approvals.pendingIn(conversationId)) approvals.decide(id, "cancelled", null);
      for (const question of questions.inConversation(conversationId))
        questions.close(question, { kind: "skipped" }, "");
      this.engine.conversations.remove(conversationId);
    });
  }

  async close(): Promise<void> {
    for (const stage of this.stages) stage.run.stop(new Stopped());
    await Promise.allSettled(this.running);
  }
}

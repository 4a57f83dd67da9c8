/*
 * Carries what an agent does during one chat turn to two places: the run, which executes and
 * records, and the reply, which the person sees. A tool call goes to both under one id, so that
 * its start, approval card and result meet in the same place. The reply can be exchanged while the
 * stage lives, because a turn that waits for an answer outlasts the reply that asked. Methods that
 * write, call or ask check the run's signal first, so a stopped turn breaks off by throwing.
 */
import {
  type Answer,
  type Question,
  type SessionPlan,
  type Stage,
  type ToolOutcome,
  takeStep,
} from "../agents/agent-mind";
import type { Approval } from "../agents/approvals";
import type { LiveRun } from "../agents/live-run";
import { stillFitting } from "../agents/post-reply";
import type { OpenQuestion } from "../agents/questions";
import { elapsed } from "../core/clock";
import { newId } from "../core/ids";
import type { Engine } from "../engine";
import type { ArtifactKind } from "../files/artifacts";
import type { HostFailure } from "../hosting/host-failure";
import type { ChatReply } from "./chat-reply";

/**
 * The least time between two calls of onWords that come from writing.
 */
const KEPT_EVERY_MS = 500;

/**
 * A conversation as the stage of one turn. A question ends the reply; the mind waits for the person's next message and
 * goes on in the reply to that.
 */
export class ChatStage implements Stage {
  readonly signal: AbortSignal;
  private keptAt = 0;

  constructor(
    private readonly engine: Engine,
    readonly run: LiveRun,
    public reply: ChatReply,
    private readonly options: {
      /**
       * Passed to the run with calls made through callTool; nothing else in this class looks at
       * it.
       */
      isReadOnly: boolean;
      /** Told when the reply ends with a question. */
      onQuestion(question: OpenQuestion): void;
      /** Told now and then while it writes, so that a killed engine leaves the words behind. */
      onWords(): void;
    },
  ) {
    this.signal = run.signal;
  }

  /** Conversations have no place for this. */
  step(): void {
    // Even so, a stopped turn breaks off here.
    this.signal.throwIfAborted();
  }

  think(text: string): void {
    this.signal.throwIfAborted();
    this.reply.think(text);
  }

  write(words: string): void {
    this.signal.throwIfAborted();
    const text = stillFitting(this.reply.text, words);
    // When nothing is left to add, neither the reply nor the stored words are touched.
    if (!text) return;
    this.reply.write(text);
    // After a save at 1000 ms, words at 1300 only stream, and those at 1600 are saved along with
    // them.
    if (elapsed() - this.keptAt < KEPT_EVERY_MS) return;
    this.keptAt = elapsed();
    this.options.onWords();
  }

  note(report: { kind: string }): void {
    this.signal.throwIfAborted();
    this.reply.note(report);
  }

  /** The text stands for itself here. */
  show(): void {}

  /**
   * Saves at once, whatever time has passed since the last save.
   */
  private showCall(callId: string, toolName: string, args: Record<string, unknown>): void {
    // It may take long, with nothing written meanwhile.
    this.options.onWords();
    this.reply.beginCall(callId, toolName, args);
  }

  /**
   * For a tool that runs elsewhere: this only reports it. The caller has to call the returned
   * function with the result, or the call stays open in both run and reply.
   */
  reportTool(toolName: string, args: Record<string, unknown>) {
    const callId = newId("call");
    const end = this.run.beginCall(toolName, args, callId);
    this.showCall(callId, toolName, args);
    return (result: unknown, isError = false) => {
      end(result, isError);
      this.reply.endCall(callId, result, isError);
    };
  }

  async callTool(toolName: string, args: Record<string, unknown>): Promise<ToolOutcome> {
    this.signal.throwIfAborted();
    const callId = newId("call");
    this.showCall(callId, toolName, args);
    // If approval is needed, the card becomes the call's result for the time being. The real
    // outcome, sent under the same id below, takes its place.
    const outcome = await this.run.callTool(toolName, args, callId, {
      onApproval: (approval) => this.reply.endCall(callId, cardOf(approval)),
      keepsWaiting: true,
      isReadOnly: this.options.isReadOnly,
    });
    this.reply.endCall(callId, outcome.result, outcome.isError);
    return outcome;
  }

  async ask(payload: Question): Promise<Answer> {
    this.signal.throwIfAborted();
    // Without a conversation there is nowhere to answer.
    if (!this.run.origin.conversationId) return { kind: "skipped" };
    const { questions } = this.engine.turns;
    const question = questions.ask({ ...this.run.origin, traceId: this.run.id }, payload);
    const callId = newId("call");
    this.reply.beginCall(callId, "ask_user", { ...payload });
    // The call is ended at once with a waiting status, which carries the question and its id. The
    // person's answer does not come back as this call's result but through the wait below.
    this.reply.endCall(callId, { status: "waiting_for_user", request_id: question.id, payload });
    return this.run.waitForPerson("awaiting_input", { id: question.id, kind: "step", step_type: "ask_user" }, () => {
      // Told before the wait begins, since the reply has to end for the person to answer.
      this.options.onQuestion(question);
      return questions.waiting.wait(question.id, this.signal);
    });
  }

  async requestPermission(toolName: string, description: string): Promise<boolean> {
    // The description travels as the tool's command, and the approval that this call gets is the
    // answer.
    const { approved } = await this.callTool(toolName, { command: description });
    return approved;
  }

  saveFile(file: { title: string; kind: ArtifactKind; content: string }): string {
    // The run saves first, as the note needs the id.
    const id = this.run.saveFile(file);
    this.reply.note({ kind: "artifact_created", title: file.title, artifact_id: id, artifact_type: file.kind });
    return id;
  }

  /**
   * Steps run strictly one after another. One that throws ends the session there, is not marked
   * done, and leaves the later ones unstarted.
   */
  async runSession(plan: SessionPlan): Promise<"completed" | "cancelled"> {
    this.run.setPlan(plan.steps.map(({ title }) => title));
    for (const [index, step] of plan.steps.entries()) {
      this.run.planStep(index, "running");
      // The step gets this stage, so its words and calls pass through the methods above.
      const output = await takeStep(this, step);
      this.run.planStep(index, "done");
      // A step without output is noted by its title; an empty text counts as output.
      this.reply.note({ kind: "step_completed", step_index: index, step_text: output ?? step.title });
    }
    return "completed";
  }

  thread() {
    const { conversationId } = this.run.origin;
    return conversationId ? { channelId: conversationId, parentId: null } : null;
  }

  hostNews(state: "queued" | "running"): void {
    this.reply.tellOfHost(state);
  }

  /**
   * With a text the reply ends as failed; one that has ended already stays as it is.
   */
  leave(reason: HostFailure): void {
    this.reply.end(reason.text);
  }

  heard = (): string[] => this.run.heard();

  pause(ms: number): Promise<void> {
    return this.run.pause(ms);
  }
}

/** The tool result that the pages show as an approval card. */
const cardOf = (approval: Approval) => ({
  approval_required: true,
  approval_id: approval.id,
  tool_call_id: approval.tool_call_id,
  session_id: approval.session_id,
  tool_name: approval.tool_name,
  message: approval.message,
  args_preview: approval.tool_args,
  on_behalf_of_label: approval.on_behalf_of_label,
  actor_type: approval.actor_type,
  scope_label: approval.scope_label,
  resolved_call: approval.resolved_call,
  action_location: approval.action_location,
  decision_scopes: approval.decision_scopes,
  step_context: approval.step_context,
});

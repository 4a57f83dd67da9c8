import { setTimeout as sleep } from "node:timers/promises";
import { messageOf } from "../../src/shared/message-of";
import { orAborted } from "../../src/shared/or-aborted";
import { elapsed } from "../core/clock";
import { newId } from "../core/ids";
import type { Engine } from "../engine";
import type { ArtifactKind } from "../files/artifacts";
import type { Agent } from "../people/agents";
import { isOpenStep, type PendingEffect, type PlanStep, type Run, type RunStatus, type RunStep } from "../runs/run";
import type { ToolOutcome } from "./agent-mind";
import type { Approval } from "./approvals";
import { isReading, phaseOf, runTool, tooMuchAtOnce } from "./tools";
import { mostOpen } from "./turn-limits";

/** Where a run takes place, and for whom. */
export interface Origin {
  agent: Agent;
  /** The person who set it off; null when nobody did. */
  startedBy: string | null;
  channelId: string | null;
  /** The thread in the channel, or null for the channel itself. */
  parentId: string | null;
  conversationId: string | null;
  /** The message that called the agent. */
  messageId?: string | undefined;
  /** The task on the boards that it works on. */
  taskId?: string;
  /** The workflow whose steps it takes. */
  flowId?: string;
  /** The channel in which it asks for approvals, though it takes place in none. */
  asksIn?: string;
  /** The scheduled task of a channel that it carries out. */
  scheduledTaskId?: string;
}

interface CallOptions {
  /** Told when the call has to wait for a person's decision. */
  onApproval?(approval: Approval): void;
  /** What happens around the wait for a person, such as letting other turns go first. */
  aside?<T>(wait: () => Promise<T>): Promise<T>;
  /** Whether a decision can still come when the run has been stopped. */
  keepsWaiting?: boolean;
  /** Changes nothing: only tools that read may run. */
  isReadOnly?: boolean;
  /** How long a decision can take; an hour, unless it says so. */
  minutes?: number;
}

const LONGEST_INPUT = 10_000;

/** About how many tokens a text of that many letters takes. */
const tokensIn = (letters: number): number => Math.ceil(letters / 4);

/** A run under way. What the agent does is written down step by step, wherever its words go. */
export class LiveRun {
  toolCalls = 0;
  readonly runningCalls = new Set<PendingEffect>();
  private callsUnderWay = 0;
  private readonly record: Run;
  private readonly stopping = new AbortController();
  readonly signal = this.stopping.signal;
  private readonly begunAt = elapsed();
  /** Milliseconds that people took to answer. */
  private waited = 0;
  /** For what it stands still; a workflow can wait for several things at a time. */
  private readonly waits = new Set<{ status: RunStatus }>();
  /** Steps that were open when the engine was stopped; who does one of them again goes on with its record. */
  private readonly leftOpen: RunStep[];
  private readonly guidance: string[] = [];
  /** Told when the run begins to wait for a person, and when it goes on. */
  onStandstill?: (stands: boolean) => void;
  /** The work in steps of which it is in the middle. */
  sessionId?: string;
  /** A person has cancelled its work in steps; it may still say so. */
  isCancelled = false;

  /** `continues` is the id of a run that could not wait for a person's answer and goes on with it now. */
  constructor(
    private readonly engine: Engine,
    readonly origin: Origin,
    input: string,
    continues?: string,
  ) {
    const { agent, startedBy, channelId, conversationId, messageId, taskId, flowId } = origin;
    const now = new Date().toISOString();
    const known = continues ? engine.runs.get(continues) : undefined;
    this.leftOpen = known ? engine.runs.steps(known.id).filter(isOpenStep) : [];
    this.record = known
      ? { ...known, ...(messageId && { message_id: messageId }), status: "running", last_activity_at: now }
      : {
          id: continues ?? newId("trc"),
          agent_id: agent.id,
          agent_name: agent.name,
          execution_type: flowId ? "flow" : taskId ? "task" : channelId ? "channel" : "chat",
          status: "running",
          started_by: startedBy,
          channel_id: channelId,
          conversation_id: conversationId,
          task_id: taskId,
          flow_id: flowId,
          message_id: messageId,
          // Lists of runs bring it along. That of an automation ends with where it came from.
          input_text: flowId ? input : input.slice(0, LONGEST_INPUT),
          created_at: now,
          last_activity_at: now,
          total_steps: 0,
          tokens_input: 0,
          tokens_output: 0,
          plan: [],
          criteria: [],
        };
    engine.runs.save(this.record);
    void engine.bridges.runCards.tellOf(this, input);
  }

  get id(): string {
    return this.record.id;
  }

  /** Goes on with what another message says. */
  goOnWith(messageId: string | undefined): void {
    this.save({ message_id: messageId });
  }

  /** Tells the agent something while it works. */
  guide(text: string): void {
    this.guidance.push(text);
  }

  /** What it was told since it last asked. */
  heard = (): string[] => this.guidance.splice(0);

  stop(reason: Error): void {
    this.stopping.abort(reason);
  }

  /** Takes as long as a thought of that many milliseconds takes at this engine's speed. */
  async pause(ms: number): Promise<void> {
    await this.engine.agentControl.free(this.origin.agent.id, this.signal);
    const time = ms / this.engine.speed;
    if (time >= 1) await sleep(time, undefined, { signal: this.signal });
    await this.engine.line.next(this.origin.startedBy ?? "");
    this.signal.throwIfAborted();
  }

  private save(changes: Partial<Run>): void {
    Object.assign(this.record, changes, { last_activity_at: new Date().toISOString() });
    this.engine.runs.save(this.record);
  }

  /** Begins a step; the answered function ends it. */
  begin(step: Pick<RunStep, "id" | "kind" | "step_type" | "status" | "phase"> & Partial<RunStep>) {
    const begun = elapsed();
    const known = this.leftOpen.find(({ id }) => id === step.id);
    const number = known?.step_number ?? this.record.total_steps + 1;
    const stored: RunStep = { at: new Date().toISOString(), ...step, step_number: number };
    this.engine.store.write(() => {
      this.save({ total_steps: Math.max(number, this.record.total_steps) });
      this.engine.runs.saveStep(this.record, stored);
    });
    return (result: unknown, isError: boolean) => {
      const output_text = typeof result === "string" ? result : JSON.stringify(result);
      this.engine.runs.saveStep(this.record, {
        ...stored,
        status: isError ? "failed" : "success",
        duration_ms: elapsed() - begun,
        tokens: {
          input: tokensIn(JSON.stringify(step.tool_args ?? {}).length),
          output: tokensIn(output_text?.length ?? 0),
        },
        output_text,
      });
    };
  }

  /** Writes down a call that the mind makes by itself. */
  beginCall(toolName: string, args: Record<string, unknown>, callId = newId("call")) {
    this.signal.throwIfAborted();
    this.toolCalls++;
    return this.begin({
      id: callId,
      kind: "step",
      step_type: "tool_call",
      tool_name: toolName,
      tool_args: args,
      status: "running",
      phase: phaseOf(toolName),
    });
  }

  async callTool(
    toolName: string,
    args: Record<string, unknown>,
    callId: string,
    options: CallOptions = {},
  ): Promise<ToolOutcome> {
    await this.engine.agentControl.free(this.origin.agent.id, this.signal);
    // They all end in one moment when the run is stopped.
    if (this.callsUnderWay >= mostOpen) return tooMuchAtOnce;
    const end = this.beginCall(toolName, args, callId);
    this.callsUnderWay++;
    const outcome = await this.orStopped(end, this.carryOut(toolName, args, callId, options)).finally(
      () => void this.callsUnderWay--,
    );
    end(outcome.result, outcome.isError);
    this.signal.throwIfAborted();
    return outcome;
  }

  /** Ends a step that was under way when the run was stopped. */
  private async orStopped<T>(end: ReturnType<typeof this.begin>, work: Promise<T>): Promise<T> {
    try {
      return await work;
    } catch (error) {
      if (!this.engine.closing.aborted) end("Stopped before its result was known.", true);
      throw error;
    }
  }

  private carryOut(toolName: string, args: Record<string, unknown>, callId: string, options: CallOptions) {
    const { approvals } = this.engine.turns;
    const { agent, scheduledTaskId } = this.origin;
    if (options.isReadOnly && !isReading(toolName))
      return Promise.resolve({
        approved: false,
        result: "Nothing was changed: only reading is allowed here.",
        isError: true,
      });
    const ruling = this.engine.actionControl.rulingOn(toolName, args);
    if (ruling === "deny")
      return Promise.resolve({ approved: false, result: "The workspace does not allow this action.", isError: true });
    const caller = { ...this.origin, traceId: this.id };
    const needsWord = !isReading(toolName) && this.engine.agentControl.needsWord(agent.id);
    const isFree =
      !approvals.isNeeded(agent.id, toolName, args) ||
      (scheduledTaskId && this.engine.scheduledTasks.grants.allows(scheduledTaskId, toolName, args)) ||
      this.engine.grants.use(caller, toolName, args);
    if (ruling === "approve" || needsWord || !isFree) return this.askForApproval(toolName, args, callId, options);
    return this.run(toolName, args, callId);
  }

  private run(toolName: string, args: Record<string, unknown>, callId: string): Promise<ToolOutcome> {
    const call = { tool: toolName, tool_call_id: callId };
    this.runningCalls.add(call);
    // A stopped turn does not stop the call: its outcome is told as soon as it is known.
    const settled = runTool(this.engine, toolName, args, { ...this.origin, traceId: this.id }).then((outcome) => {
      this.runningCalls.delete(call);
      if (this.record.effects) this.settle(call, outcome.isError ? "failure" : "success");
      return outcome;
    });
    return orAborted(this.signal, settled);
  }

  private settle(call: PendingEffect, outcome: "success" | "failure"): void {
    const { pending = [], settlements = [] } = this.record.effects ?? {};
    const isOther = ({ tool_call_id }: PendingEffect) => tool_call_id !== call.tool_call_id;
    this.engine.store.write(() => {
      this.save({ effects: { pending: pending.filter(isOther), settlements: [...settlements, { ...call, outcome }] } });
      if (this.record.channel_id)
        this.engine.hub.publish(this.record.channel_id, {
          type: "effect_settled",
          trace_id: this.id,
          ...call,
          outcome,
        });
    });
  }

  private async askForApproval(
    toolName: string,
    args: Record<string, unknown>,
    callId: string,
    { onApproval, aside = (wait) => wait(), keepsWaiting = false, minutes }: CallOptions,
  ): Promise<ToolOutcome> {
    const { approvals } = this.engine.turns;
    const channelId = this.origin.channelId ?? this.origin.asksIn ?? null;
    const caller = { ...this.origin, channelId, traceId: this.id };
    const known = this.leftOpen.some(({ id }) => id === callId) ? approvals.ofCall(this.id, callId) : undefined;
    if (!known && approvals.areTooMany(caller))
      return { approved: false, result: "So much waits for leave that no more can be asked for.", isError: true };
    const approval =
      known?.status === "pending" ? known : approvals.request(caller, toolName, args, callId, { minutes });
    onApproval?.(approval);
    try {
      return await this.waitForPerson("waiting", { id: approval.id, kind: "approval", tool_name: toolName }, () =>
        aside(() => approvals.waiting.wait(approval.id, this.signal)),
      );
    } catch (error) {
      if (!this.engine.closing.aborted && !keepsWaiting && approvals.get(approval.id)?.status === "pending")
        approvals.decide(approval.id, "cancelled", null);
      throw error;
    }
  }

  /** The run stands still until somebody has answered. */
  async waitForPerson<T>(
    status: Extract<RunStatus, "waiting" | "awaiting_input">,
    step: Pick<RunStep, "id" | "kind"> & Partial<RunStep>,
    wait: () => Promise<T>,
  ): Promise<T> {
    const end = this.begin({ step_type: step.kind, status: "awaiting_input", phase: "waiting", ...step });
    const standstill = { status };
    this.waits.add(standstill);
    this.save({ status });
    this.onStandstill?.(true);
    const since = elapsed();
    const answer = await this.orStopped(end, wait());
    this.waited += elapsed() - since;
    this.waits.delete(standstill);
    end(answer, false);
    this.save({ status: [...this.waits].at(-1)?.status ?? "running" });
    this.onStandstill?.(this.waits.size > 0);
    return answer;
  }

  saveFile(file: { title: string; kind: ArtifactKind; content: string }): string {
    this.signal.throwIfAborted();
    const { agent, startedBy } = this.origin;
    const content = Buffer.from(file.content);
    return this.engine.artifacts.add({ ...file, content, ownerId: startedBy, agentId: agent.id, traceId: this.id });
  }

  /** Shows the work in several steps as the run's plan. */
  setPlan(titles: string[]): void {
    this.save({ plan: titles.map((title, index) => ({ step_number: index + 1, title, status: "pending" })) });
  }

  planStep(index: number, status: PlanStep["status"]): void {
    const now = new Date().toISOString();
    const plan = this.record.plan.map((step, at): PlanStep => {
      if (at !== index) return step;
      if (status === "running") return { ...step, status, started_at: now };
      const took = step.started_at && { duration_ms: Math.max(0, Date.now() - Date.parse(step.started_at)) };
      return { ...step, status, ended_at: now, ...took };
    });
    this.save({ plan });
  }

  /**
   * Ends the run, and tells which calls go on without it. `read` is how many letters the agent was given, `error` what the
   * mind threw; `ending` says how it ended where that does not follow from the rest.
   */
  end(text: string, read: number, error?: unknown, ending?: Partial<Run>): PendingEffect[] {
    // The next start of the engine ends it: it may be waiting for a person who can still answer.
    if (this.engine.closing.aborted) return [];
    const pending = this.signal.aborted ? [...this.runningCalls] : [];
    const now = new Date().toISOString();
    const tokens = { input: tokensIn(read), output: tokensIn(text.length) };
    this.engine.store.write(() => {
      // As it is stored: this may be tried again.
      const { tokens_input, tokens_output } = this.engine.runs.get(this.id) ?? this.record;
      this.save({
        completed_at: now,
        tokens_input: tokens_input + tokens.input,
        tokens_output: tokens_output + tokens.output,
        ...(this.signal.aborted
          ? { status: "canceled", end_reason: this.record.conversation_id ? "client_aborted" : "user_cancelled" }
          : error === undefined
            ? { status: "completed" }
            : { status: "failed", error: messageOf(error) }),
        ...(pending.length && { effects: { pending, settlements: [] } }),
        ...ending,
      });
      this.engine.figures.add(this.record.agent_id, {
        messages: 2,
        replies: 1,
        tokens_input: tokens.input,
        tokens_output: tokens.output,
        latency_ms: elapsed() - this.begunAt - this.waited,
      });
    });
    return pending;
  }
}

import { setTimeout as sleep } from "node:timers/promises";
import type { Channel } from "../channels/channels";
import { newId } from "../core/ids";
import type { Engine } from "../engine";
import type { Agent } from "../people/agents";
import type { Answer, Question, SessionPlan, Stage, ToolOutcome } from "./agent-mind";

/** Where a turn takes place. */
export interface Place {
  channel: Channel;
  agent: Agent;
  /** The thread, or null for the channel itself. */
  parentId: string | null;
  /** The person who set it off; null when nobody did. */
  startedBy: string | null;
}

interface RunningCall {
  tool: string;
  tool_call_id: string;
}

/** Numbers the frames of all turns: an agent's frames in a channel must rise strictly, or the pages drop them. */
let lastSeq = 0;
let lastTime = 0;

/** A channel as the stage of one turn: what the agent does there becomes frames, and its text one message. */
export class ChannelStage implements Stage {
  text = "";
  blocks: object[] | null = null;
  toolCalls = 0;
  readonly traceId = newId("trc");
  readonly runningCalls = new Set<RunningCall>();
  private readonly stopping = new AbortController();
  readonly signal = this.stopping.signal;
  private readonly startedAt = Date.now();

  constructor(
    private readonly engine: Engine,
    readonly place: Place,
    private readonly options: {
      speed: number;
      /** Raised when the engine ends; tools that run by themselves go on until then. */
      closing: AbortSignal;
      /** Lets the agent's other turns in this channel go on while this one waits for a person. */
      stepAside: <T>(wait: () => Promise<T>) => Promise<T>;
    },
  ) {}

  stop(reason: Error): void {
    this.stopping.abort(reason);
  }

  /** The engine's clock for the turn's next frame. */
  clock() {
    lastTime = Math.max(lastTime, Date.now());
    return { ts: lastTime, seq: ++lastSeq, startedAt: this.startedAt };
  }

  private tell(type: string, fields: object): void {
    const { channel, agent, parentId } = this.place;
    this.engine.hub.tell(channel.id, { type, agentSlug: agent.slug, parentId, ...fields, ...this.clock() });
  }

  begin(): void {
    const { channel, agent, parentId } = this.place;
    this.engine.hub.tell(channel.id, { type: "typing", userId: agent.id, userName: agent.name, parentId });
  }

  step(step: number, of: number): void {
    this.signal.throwIfAborted();
    this.tell("agent_status", { step, maxSteps: of });
  }

  write(text: string): void {
    this.signal.throwIfAborted();
    this.text += text;
    this.tell("agent_token", { text });
  }

  show(blocks: object[]): void {
    this.blocks = blocks;
  }

  reportTool(toolName: string, args: Record<string, unknown>) {
    this.signal.throwIfAborted();
    this.toolCalls++;
    this.tell("agent_tool_call", { toolName, args });
    return (result: unknown, isError = false) => {
      if (!this.signal.aborted) this.tell("agent_tool_result", { toolName, result, isError });
    };
  }

  async callTool(toolName: string, args: Record<string, unknown>): Promise<ToolOutcome> {
    const report = this.reportTool(toolName, args);
    const callId = newId("call");
    const { approvals } = this.engine.turns;
    const needsApproval = approvals.isNeeded(this.place.agent.id, toolName);
    const outcome = needsApproval
      ? await this.askForApproval(toolName, args, callId)
      : await this.runTool(toolName, args, callId);
    report(outcome.result, outcome.isError);
    this.signal.throwIfAborted();
    return outcome;
  }

  private async runTool(toolName: string, args: Record<string, unknown>, callId: string): Promise<ToolOutcome> {
    const call = { tool: toolName, tool_call_id: callId };
    this.runningCalls.add(call);
    const outcome = this.engine.turns.runTool(toolName, args);
    const stopped = new Promise<never>((_, reject) =>
      this.signal.addEventListener("abort", () => reject(this.signal.reason), { once: true }),
    );
    // A stopped turn does not stop the call: its outcome is told as soon as it is known.
    const settled = outcome.then((result) => {
      this.runningCalls.delete(call);
      if (this.signal.aborted && !this.options.closing.aborted)
        this.engine.hub.publish(this.place.channel.id, {
          type: "effect_settled",
          trace_id: this.traceId,
          ...call,
          outcome: result.isError ? "failure" : "success",
        });
      return result;
    });
    settled.catch(() => undefined);
    return Promise.race([settled, stopped]);
  }

  private async askForApproval(toolName: string, args: Record<string, unknown>, callId: string): Promise<ToolOutcome> {
    const { approvals } = this.engine.turns;
    const { startedBy } = this.place;
    const onBehalfOf = startedBy ? (this.engine.people.byId(startedBy)?.name ?? null) : null;
    const approval = approvals.request({ ...this.place, traceId: this.traceId, onBehalfOf }, toolName, args, callId);
    try {
      return await this.options.stepAside(() => approvals.waiting.wait(approval.id, this.signal));
    } catch (error) {
      if (!this.options.closing.aborted && approvals.get(approval.id)?.status === "pending")
        approvals.decide(approval.id, "cancelled", null);
      throw error;
    }
  }

  async ask(question: Question): Promise<Answer> {
    this.signal.throwIfAborted();
    const { questions } = this.engine.turns;
    const asked = questions.ask(this.place, question);
    try {
      return await this.options.stepAside(() => questions.waiting.wait(asked.id, this.signal));
    } catch (error) {
      if (!this.options.closing.aborted) questions.close(asked, { kind: "skipped" }, "System");
      throw error;
    }
  }

  requestPermission(toolName: string, description: string): Promise<boolean> {
    this.signal.throwIfAborted();
    const { permissions } = this.engine.turns;
    return this.options.stepAside(() => permissions.request(this.place, toolName, description, this.signal));
  }

  async runSession(plan: SessionPlan): Promise<"completed" | "cancelled"> {
    const pause = (ms: number) => this.pause(ms);
    const end = await this.engine.turns.sessions.run(this.place, plan, { pause, signal: this.signal });
    this.signal.throwIfAborted();
    return end;
  }

  async pause(ms: number): Promise<void> {
    this.signal.throwIfAborted();
    const time = ms / this.options.speed;
    if (time >= 1) await sleep(time, undefined, { signal: this.signal });
  }

  /** How the message tells of the run behind it. */
  metadata(): Record<string, unknown> | undefined {
    if (!this.toolCalls && !this.blocks) return undefined;
    return {
      ...(this.toolCalls && { trace_id: this.traceId, tool_calls: this.toolCalls }),
      ...(this.blocks && { blocks: this.blocks }),
    };
  }
}

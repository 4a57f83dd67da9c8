import type { Channel } from "../channels/channels";
import { elapsed } from "../core/clock";
import { newId } from "../core/ids";
import type { Engine } from "../engine";
import type { ArtifactKind } from "../files/artifacts";
import type { Agent } from "../people/agents";
import type { Answer, Question, SessionPlan, Stage, ToolOutcome } from "./agent-mind";
import type { LiveRun } from "./live-run";
import { stillFitting } from "./post-reply";

/** Where a turn takes place. */
export interface Place {
  channel: Channel;
  agent: Agent;
  /** The thread, or null for the channel itself. */
  parentId: string | null;
  /** The person who set it off; null when nobody did. */
  startedBy: string | null;
  /** The channel's scheduled task that is carried out. */
  scheduledTaskId?: string;
}

/** How much of its writing an agent may lose when the engine is killed. */
const keptEveryMs = 500;

/** A channel as the stage of one turn: what the agent does there becomes frames, and its text one message. */
export class ChannelStage implements Stage {
  text = "";
  blocks: object[] | null = null;
  readonly signal: AbortSignal;
  private readonly startedAt: number;
  private keptAt = 0;

  constructor(
    private readonly engine: Engine,
    readonly place: Place,
    readonly run: LiveRun,
    /** Lets the agent's other turns in this channel go on while this one waits for a person. */
    private readonly stepAside: <T>(wait: () => Promise<T>) => Promise<T>,
  ) {
    this.signal = run.signal;
    this.startedAt = engine.turns.clock.now();
  }

  /** The engine's clock for the turn's next frame. */
  clock() {
    return this.engine.turns.clock.next(this.startedAt);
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

  /** Channels show no thoughts. */
  think(): void {
    this.signal.throwIfAborted();
  }

  write(words: string): void {
    this.signal.throwIfAborted();
    const text = stillFitting(this.text, words);
    if (!text) return;
    this.text += text;
    this.tell("agent_token", { text });
    if (elapsed() - this.keptAt < keptEveryMs) return;
    this.keptAt = elapsed();
    this.engine.turns.open.keepWords(this.run.id, this.text);
  }

  show(blocks: object[]): void {
    this.blocks = blocks;
  }

  private tellCall(toolName: string, args: Record<string, unknown>): void {
    // It may take long, with nothing written meanwhile.
    this.engine.turns.open.keepWords(this.run.id, this.text);
    this.tell("agent_tool_call", { toolName, args });
  }

  reportTool(toolName: string, args: Record<string, unknown>) {
    const end = this.run.beginCall(toolName, args);
    this.tellCall(toolName, args);
    return (result: unknown, isError = false) => {
      end(result, isError);
      if (!this.signal.aborted) this.tell("agent_tool_result", { toolName, result, isError });
    };
  }

  async callTool(toolName: string, args: Record<string, unknown>): Promise<ToolOutcome> {
    this.signal.throwIfAborted();
    this.tellCall(toolName, args);
    const outcome = await this.run.callTool(toolName, args, newId("call"), { aside: this.stepAside });
    this.tell("agent_tool_result", { toolName, result: outcome.result, isError: outcome.isError });
    return outcome;
  }

  async ask(question: Question): Promise<Answer> {
    this.signal.throwIfAborted();
    const { questions } = this.engine.turns;
    const asked = questions.ask({ ...this.run.origin, traceId: this.run.id }, question);
    try {
      return await this.run.waitForPerson("awaiting_input", { id: asked.id, kind: "step", step_type: "ask_user" }, () =>
        this.stepAside(() => questions.waiting.wait(asked.id, this.signal)),
      );
    } catch (error) {
      if (!this.engine.closing.aborted) questions.close(asked, { kind: "skipped" }, "System");
      throw error;
    }
  }

  /** Does not step aside: the pages take the end of any turn of this agent for the end of its question. */
  requestPermission(toolName: string, description: string): Promise<boolean> {
    this.signal.throwIfAborted();
    const { permissions } = this.engine.turns;
    const step = { id: newId("perm"), kind: "approval", tool_name: toolName } as const;
    return this.run.waitForPerson("waiting", step, () =>
      permissions.request(this.place, toolName, description, this.run),
    );
  }

  saveFile(file: { title: string; kind: ArtifactKind; content: string }): string {
    return this.run.saveFile(file);
  }

  async runSession(plan: SessionPlan): Promise<"completed" | "cancelled"> {
    const end = await this.engine.turns.sessions.run(this.place, plan, this.run);
    this.signal.throwIfAborted();
    return end;
  }

  thread() {
    const { channel, parentId } = this.place;
    return { channelId: channel.id, parentId };
  }

  heard = (): string[] => this.run.heard();

  pause(ms: number): Promise<void> {
    return this.run.pause(ms);
  }

  /** How the message tells of the run behind it. */
  metadata(): Record<string, unknown> | undefined {
    const { toolCalls, id } = this.run;
    if (!toolCalls && !this.blocks) return undefined;
    return {
      ...(toolCalls && { trace_id: id, tool_calls: toolCalls }),
      ...(this.blocks && { blocks: this.blocks }),
    };
  }
}

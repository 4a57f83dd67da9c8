import { newId } from "../core/ids";
import type { Engine } from "../engine";
import type { ArtifactKind } from "../files/artifacts";
import {
  type Answer,
  type Occasion,
  type Question,
  type SessionPlan,
  type Stage,
  type ToolOutcome,
  takeStep,
} from "./agent-mind";
import { Floor } from "./floor";
import { LiveRun, type Origin } from "./live-run";

/**
 * The stage of a run that nobody follows, such as one on a task or at a scheduled hour: what the agent says is kept for
 * its end. Questions stand in the text; nobody is waited for.
 */
export class QuietStage implements Stage {
  text = "";
  readonly signal: AbortSignal;

  constructor(protected readonly run: LiveRun) {
    this.signal = run.signal;
  }

  step(): void {}
  think(): void {}
  show(): void {}

  write(text: string): void {
    this.signal.throwIfAborted();
    this.text += text;
  }

  reportTool(toolName: string, args: Record<string, unknown>) {
    const end = this.run.beginCall(toolName, args);
    return (result: unknown, isError = false) => end(result, isError);
  }

  callTool(toolName: string, args: Record<string, unknown>): Promise<ToolOutcome> {
    return this.run.callTool(toolName, args, newId("call"));
  }

  async ask({ title, options = [] }: Question): Promise<Answer> {
    const choices = options.map(({ label }) => `\n- ${label}`).join("");
    this.write(`${this.text && "\n\n"}**${title}**${choices}\n\n`);
    return { kind: "skipped" };
  }

  async requestPermission(toolName: string, description: string): Promise<boolean> {
    return (await this.callTool(toolName, { command: description })).approved;
  }

  saveFile(file: { title: string; kind: ArtifactKind; content: string }): string {
    return this.run.saveFile(file);
  }

  async runSession(plan: SessionPlan): Promise<"completed" | "cancelled"> {
    this.run.setPlan(plan.steps.map(({ title }) => title));
    for (const [index, step] of plan.steps.entries()) {
      this.run.planStep(index, "running");
      await takeStep(this, step);
      this.run.planStep(index, "done");
    }
    return "completed";
  }

  pause(ms: number): Promise<void> {
    return this.run.pause(ms);
  }
}

interface Errand {
  origin: Origin;
  occasion: Occasion;
  /** The id of a run that goes on with this, or the one that a new run is to have. */
  runId?: string;
  /** Errands with one key wait for each other. */
  key: string;
  /** Where the agent works; nobody answers it there unless this says so. */
  stageFor?(run: LiveRun): QuietStage;
  /** Keeps what the agent made of it, before the run counts as ended. */
  keep?(text: string, run: LiveRun): void;
  /** Told when the run has ended, unless the engine ended first. `failure` is what went wrong. */
  onEnd?(text: string, failure: unknown): void;
}

/** Lets agents work where nobody listens. */
export class QuietWork {
  private readonly floor = new Floor();
  private readonly runs = new Set<LiveRun>();
  private readonly running = new Set<Promise<void>>();
  /** Those that wait for their turn too. */
  private readonly errands = new Set<Errand>();

  constructor(private readonly engine: Engine) {}

  openFor(personId: string): number {
    return [...this.errands].filter(({ origin }) => origin.startedBy === personId).length;
  }

  /** Those that wait for each other. */
  openWith(wanted: string): number {
    return [...this.errands].filter(({ key }) => key === wanted).length;
  }

  isUnderWay(test: (origin: Origin) => boolean): boolean {
    return [...this.runs].some(({ origin }) => test(origin));
  }

  begin(errand: Errand): void {
    const work = this.work(errand).catch((error: unknown) => {
      if (!this.engine.closing.aborted) console.error(`The work of ${errand.origin.agent.slug} failed:`, error);
    });
    this.running.add(work);
    this.errands.add(errand);
    work.finally(() => {
      this.running.delete(work);
      this.errands.delete(errand);
    });
  }

  private async work({ origin, occasion, runId, key, stageFor, keep, onEnd }: Errand): Promise<void> {
    const giveBack = await this.floor.take(key, origin.startedBy ?? "");
    try {
      if (this.engine.closing.aborted) return;
      const text = occasion.kind === "message" ? occasion.text : "";
      const run = new LiveRun(this.engine, origin, text, runId);
      const stage = stageFor?.(run) ?? new QuietStage(run);
      this.runs.add(run);
      let failure: unknown;
      try {
        await this.engine.mind.answer({ agent: origin.agent, occasion }, stage);
        if (stage.text.trim()) keep?.(stage.text.trim(), run);
      } catch (error) {
        failure = error;
      }
      this.runs.delete(run);
      if (this.engine.closing.aborted) return;
      const { store, closing } = this.engine;
      await store.writeInTime(() => run.end(stage.text, text.length, failure), closing);
      await store.writeInTime(() => onEnd?.(stage.text.trim(), failure), closing);
    } finally {
      giveBack();
    }
  }

  async close(): Promise<void> {
    for (const run of this.runs) run.stop(new Error("the engine ends"));
    await Promise.allSettled(this.running);
  }
}

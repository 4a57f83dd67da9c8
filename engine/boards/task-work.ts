import type { Answer, Occasion, Question, SessionPlan, Stage, ToolOutcome } from "../agents/agent-mind";
import type { Approval } from "../agents/approvals";
import { Floor } from "../agents/floor";
import { LiveRun } from "../agents/live-run";
import { newId } from "../core/ids";
import type { Engine } from "../engine";
import type { ArtifactKind } from "../files/artifacts";
import type { Agent } from "../people/agents";
import type { Person } from "../people/people";
import type { Run } from "../runs/run";
import type { Comment, Task } from "./task";

/** A task as the stage of a run: what the agent says becomes its comment. Questions stand in it; nobody is waited for. */
class TaskStage implements Stage {
  text = "";
  readonly signal: AbortSignal;

  constructor(private readonly run: LiveRun) {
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
      await this.pause(step.ms);
      this.run.planStep(index, "done");
    }
    return "completed";
  }

  pause(ms: number): Promise<void> {
    return this.run.pause(ms);
  }
}

const mention = /@\[agent:([^|[\]]+)\|([^[\]]+)\]/g;

/** Lets agents work on tasks when a comment calls them. The pages follow it in the comments of the system. */
export class TaskWork {
  private readonly floor = new Floor();
  private readonly runs = new Set<LiveRun>();
  private readonly running = new Set<Promise<void>>();

  constructor(private readonly engine: Engine) {}

  hear(task: Task, comment: Comment, person: Person): void {
    const called = new Set([...comment.content.matchAll(mention)].map(([, id = ""]) => id));
    for (const id of called) {
      const agent = this.engine.agents.find(id);
      if (!agent) continue;
      if (!this.engine.access.admits(person, agent)) {
        this.say(task, `**@${agent.name}** is not allowlisted for you. Ask for access to it first.`);
        continue;
      }
      if (!this.engine.agents.findUsable(agent.id)) {
        this.say(
          task,
          `**@${agent.name}** couldn't complete this: it is switched off. Nothing is running on this task.`,
        );
        continue;
      }
      const isBusy = [...this.runs].some(({ origin }) => origin.taskId === task.id && origin.agent.id === agent.id);
      this.say(
        task,
        isBusy
          ? `**@${agent.name}** is already working on this task, and goes on with this afterwards.`
          : `**@${agent.name}** picked this up.`,
      );
      const text = `${comment.content.replace(mention, " ").trim()}\n\n${task.title}\n${task.description}`;
      this.begin(task, agent, person.id, { kind: "message", author: person.name, text });
    }
  }

  /** Goes on with a task for which a call had to wait when the engine was stopped. */
  goOn({ trace_id, tool_name: toolName }: Approval, agent: Agent, outcome: ToolOutcome): void {
    const run = this.engine.runs.get(trace_id);
    const task = this.engine.boards.task(run?.task_id ?? "");
    if (run && task) this.begin(task, agent, run.started_by, { kind: "decision", toolName, outcome }, run.id);
  }

  tellOfInterrupted(run: Run): void {
    const task = this.engine.boards.task(run.task_id ?? "");
    if (task)
      this.say(
        task,
        `**@${run.agent_name}** couldn't complete this: the engine was stopped. Nothing is running on this task.`,
      );
  }

  private say(task: Task, content: string): void {
    this.engine.boards.comment(task, {
      authorId: null,
      authorName: "Crewline",
      authorType: "system",
      content,
      parentId: null,
    });
  }

  private begin(...turn: Parameters<TaskWork["work"]>): void {
    const work = this.work(...turn);
    this.running.add(work);
    work.finally(() => this.running.delete(work));
  }

  private async work(
    task: Task,
    agent: Agent,
    startedBy: string | null,
    occasion: Occasion,
    continues?: string,
  ): Promise<void> {
    const giveBack = await this.floor.take(`${task.id} ${agent.id}`);
    if (this.engine.closing.aborted) return giveBack();
    const text = occasion.kind === "message" ? occasion.text : "";
    const origin = {
      agent,
      startedBy,
      channelId: null,
      parentId: null,
      conversationId: null,
      taskId: task.id,
    };
    const run = new LiveRun(this.engine, origin, text, continues);
    const stage = new TaskStage(run);
    this.runs.add(run);
    let failure: unknown;
    try {
      await this.engine.mind.answer({ agent, occasion, history: [] }, stage);
    } catch (error) {
      failure = error;
    }
    this.runs.delete(run);
    if (!this.engine.closing.aborted) {
      run.end(stage.text, text, failure);
      if (stage.text.trim())
        this.engine.boards.comment(task, {
          authorId: agent.id,
          authorName: agent.name,
          authorType: "agent",
          content: stage.text.trim(),
          parentId: null,
        });
      if (failure !== undefined)
        this.say(task, `**@${agent.name}** couldn't complete this: it hit an error. Nothing is running on this task.`);
    }
    giveBack();
  }

  async close(): Promise<void> {
    for (const run of this.runs) run.stop(new Error("the engine ends"));
    await Promise.allSettled(this.running);
  }
}

/*
 * Turns mentions of agents in task comments into runs, and tells in system comments what became of
 * them. `hear`, `goOn` and `answer` are three ways into the same private `begin`, which hands the
 * work to `QuietWork` with a `TaskStage` for its questions. What the agent says, and word of a
 * failure, come back through `onEnd` as comments on the task. `tellOfInterrupted` only leaves word
 * and starts nothing.
 */
import type { Occasion, ToolOutcome } from "../agents/agent-mind";
import type { Approval } from "../agents/approvals";
import { QuietWork } from "../agents/quiet-work";
import { tooMuchAtOnce, workerFor } from "../agents/tools";
import { mostOpen, tooManyOpen } from "../agents/turn-limits";
import type { Engine } from "../engine";
import type { Agent } from "../people/agents";
import type { Person } from "../people/people";
import type { Run } from "../runs/run";
import type { Comment, Task } from "./task";
import { TaskApprovals } from "./task-approvals";
import { TaskStage } from "./task-stage";

/**
 * In "@[agent:a1|Ada] look" the first group is "a1". The `g` flag is needed: `matchAll` throws
 * without it, and `replace` would strip only the first mention.
 */
const mention = /@\[agent:([^|[\]]+)\|([^[\]]+)\]/g;

/** Lets agents work on tasks when a comment calls them. The pages follow it in the comments of the system. */
export class TaskWork {
  readonly approvals: TaskApprovals;
  private readonly work: QuietWork;

  constructor(private readonly engine: Engine) {
    // Also subscribes to the engine's approvals, so `engine.turns` must exist by the time this is
    // constructed.
    this.approvals = new TaskApprovals(engine);
    this.work = new QuietWork(engine);
  }

  hear(task: Task, comment: Comment, person: Person): void {
    const { agents, changes } = this.engine;
    // Ids are replaced by those of the agents found, so that the set below lets an agent mentioned
    // twice start only once.
    const called = [...comment.content.matchAll(mention)].map(([, id = ""]) => agents.find(id)?.id ?? "");
    const worker = workerFor(person.id);
    for (const id of new Set(called)) {
      const agent = agents.find(id);
      if (!agent) continue;
      // Ends the whole loop, unlike the refusals below: the allowance is the person's, so the next
      // agent would meet the same wait.
      if (changes.waitOf(worker)) {
        this.say(task, `**@${agent.name}** couldn't complete this: ${tooMuchAtOnce.result}`);
        return;
      }
      // What is said of it, and what the agent says.
      changes.take(worker, 2);
      if (!this.engine.access.admits(person, agent)) {
        this.say(task, `**@${agent.name}** is not allowlisted for you. Ask for access to it first.`);
        continue;
      }
      if (!agents.findUsable(agent.id)) {
        this.say(
          task,
          `**@${agent.name}** couldn't complete this: it is switched off. Nothing is running on this task.`,
        );
        continue;
      }
      if (this.work.openFor(person.id) >= mostOpen) {
        this.say(task, `**@${agent.name}** couldn't complete this: ${tooManyOpen}`);
        continue;
      }
      // Must be asked before `begin`, or the work about to start could itself be taken for work
      // under way.
      const isBusy = this.work.isUnderWay((origin) => origin.taskId === task.id && origin.agent.id === agent.id);
      this.say(
        task,
        isBusy
          ? `**@${agent.name}** is already working on this task, and goes on with this afterwards.`
          : `**@${agent.name}** picked this up.`,
      );
      // The agent reads the comment without its mentions, then the title and description:
      // "@[agent:a1|Ada] please check" opens with "please check".
      const text = `${comment.content.replace(mention, " ").trim()}\n\n${task.title}\n${task.description}`;
      this.begin(task, agent, person.id, { kind: "message", author: person.name, text });
    }
  }

  /** Goes on with a task for which a call had to wait when the engine was stopped. False when it was for none. */
  goOn({ trace_id, tool_name: toolName }: Approval, agent: Agent, outcome: ToolOutcome): boolean {
    const run = this.engine.runs.get(trace_id);
    const task = this.engine.boards.task(run?.task_id ?? "");
    if (!run || !task) return false;
    // The run's id goes along here alone, so that the decision belongs to the run that was waiting
    // for it.
    this.begin(task, agent, run.started_by, { kind: "decision", toolName, outcome }, run.id);
    return true;
  }

  /** Goes on with a plan or a question that was decided when the agent no longer waited for it. */
  answer(taskId: string, agentId: string, person: Person, occasion: Occasion): void {
    const task = this.engine.boards.task(taskId);
    // When the agent cannot be used or the task is gone, this ends silently, without a comment.
    const agent = this.engine.agents.findUsable(agentId);
    if (task && agent) this.begin(task, agent, person.id, occasion);
  }

  tellOfInterrupted(run: Run): void {
    const task = this.engine.boards.task(run.task_id ?? "");
    // A mission takes its tasks up again by itself.
    if (task && !task.missionId)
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

  private begin(task: Task, agent: Agent, startedBy: string | null, occasion: Occasion, runId?: string): void {
    // The key joins task and agent, the same pair that `hear` looks for when it asks whether the
    // agent is busy.
    this.work.begin({
      origin: { agent, startedBy, channelId: null, parentId: null, conversationId: null, taskId: task.id },
      occasion,
      runId,
      key: `${task.id} ${agent.id}`,
      stageFor: (run) => new TaskStage(run, task, this.engine.decisions),
      onEnd: (text, failure) => {
        // Text and failure are handled apart: if both are there, what the agent said comes first,
        // then the notice. Empty text leaves no comment.
        if (text)
          this.engine.boards.comment(task, {
            authorId: agent.id,
            authorName: agent.name,
            authorType: "agent",
            content: text,
            parentId: null,
          });
        if (failure !== undefined)
          this.say(
            task,
            `**@${agent.name}** couldn't complete this: it hit an error. Nothing is running on this task.`,
          );
      },
    });
  }

  close(): Promise<void> {
    return this.work.close();
  }
}

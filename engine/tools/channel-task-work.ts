import type { Author } from "../channels/activity-log";
import type { Channel } from "../channels/channels";
import { newId } from "../core/ids";
import { type Records, recordsOf } from "../core/records";
import type { Engine } from "../engine";
import { hasEnded } from "../runs/run";
import { type ChannelTask, channelTasks, saveChannelTask } from "./task-routes";

/** An agent's run for a task; its id is the run's. */
interface TaskRun {
  id: string;
  taskId: string;
}

/** Sets agents to work on the tasks that a channel gives them. What they make of one waits for somebody's review. */
export class ChannelTaskWork {
  private readonly runs: Records<TaskRun>;

  constructor(private readonly engine: Engine) {
    this.runs = recordsOf(engine.store, "channel_task_run");
  }

  private runOf(task: ChannelTask): TaskRun | undefined {
    return this.runs.list(task.channel_id).find(({ taskId }) => taskId === task.id);
  }

  /** Does nothing for a person's task, nor for one that the agent works on already. */
  begin(channel: Channel, task: ChannelTask, by: Author): void {
    const { store, agents, turns } = this.engine;
    const agent = task.assigned_type === "agent" && agents.findUsable(task.assigned_to ?? "");
    if (!agent || this.runOf(task)) return;
    const run: TaskRun = { id: newId("trc"), taskId: task.id };
    const author = { id: agent.id, type: "agent", name: agent.name } as const;
    store.write(() => {
      this.runs.put(channel.id, run);
      if (task.status !== "in_progress")
        saveChannelTask(this.engine, channel, { ...task, status: "in_progress" }, author);
    });
    const place = { channel, agent, parentId: null, startedBy: by.type === "user" ? by.id : null };
    const { title, description } = task;
    const asked = { title, description: description ?? "", criteria: [], constraints: [], isFollowed: true };
    const isWanted = () => this.runs.get(run.id) !== undefined;
    store.after(() => turns.workOnTask(place, { kind: "task", author: by.name, ...asked }, run.id, isWanted));
  }

  /** Somebody has settled the task themselves. */
  stop(task: ChannelTask): void {
    const run = this.runOf(task);
    if (!run) return;
    this.runs.remove(run.id);
    this.engine.turns.stopRun(run.id);
  }

  /** Keeps what came of a run, if it was one for a task. Stopped, the task waits for somebody to start it again. */
  end(runId: string, text: string, trouble?: unknown): void {
    const { store, channels } = this.engine;
    const run = this.runs.get(runId);
    if (!run) return;
    this.runs.remove(runId);
    const task = channelTasks(store).get(run.taskId);
    const channel = task && channels.byId(task.channel_id);
    if (!channel || task.status !== "in_progress") return;
    const status = trouble === "stopped" ? "pending" : trouble ? "failed" : "review";
    const result = status === "pending" ? task.result : text.trim() || null;
    const author = { id: task.assigned_to ?? "", type: "agent", name: task.assigned_name ?? "" } as const;
    saveChannelTask(this.engine, channel, { ...task, status, result }, author);
  }

  /** Ends what an earlier start of the engine left undone, unless it waits for a person and goes on then. */
  endInterrupted(): void {
    for (const { id } of this.runs.list()) {
      const run = this.engine.runs.get(id);
      if (!run || hasEnded(run)) this.end(id, "The engine was stopped before this was done.", "failed");
    }
  }
}

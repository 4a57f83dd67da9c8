import type { ToolOutcome } from "../agents/agent-mind";
import type { Approval } from "../agents/approvals";
import { QuietWork } from "../agents/quiet-work";
import { tools } from "../agents/tools";
import { mayRead } from "../channels/channel-access";
import { ensureHome, homeEvents, tellAtHome } from "../chats/home-conversation";
import { newId } from "../core/ids";
import type { Engine } from "../engine";
import type { Agent } from "../people/agents";
import { hasEnded, type Run, type RunStep } from "../runs/run";
import { skillLibrary } from "../tools/skill-library";
import { isOpen, type ScheduledRun, type ScheduledTask, scheduledRuns, scheduledTasks } from "./scheduled-task";
import { appointmentsIn } from "./scheduler";
import { TaskGrants } from "./task-grants";

/** So many failures one after the other switch a task off. */
const mostFailures = 3;
/** Runs of one task that are kept. */
const mostRuns = 100;

/** Runs people's scheduled tasks, and keeps what came of each time. */
export class ScheduledTasks {
  private readonly tasks;
  private readonly allRuns;
  private readonly work: QuietWork;
  readonly grants: TaskGrants;
  /** What agents have said, until their run is over. */
  private readonly results = new Map<string, string>();

  constructor(private readonly engine: Engine) {
    this.tasks = scheduledTasks(engine.store);
    this.allRuns = scheduledRuns(engine.store);
    this.work = new QuietWork(engine);
    this.grants = new TaskGrants(engine.store);
    engine.scheduler.keep<ScheduledTask>({
      list: appointmentsIn(this.tasks),
      save: (task) => this.save(task),
      fire: (task, scheduledFor) => this.begin(task, scheduledFor, "schedule").settled,
    });
  }

  get(id: string): ScheduledTask | undefined {
    return this.tasks.get(id);
  }

  /** Deleted ones too. */
  ofOwner(userId: string): ScheduledTask[] {
    return this.tasks.list(userId);
  }

  /** Those of channels that belong to one channel or agent, without deleted ones. */
  inChannels(by: "channel_id" | "agent_id", id: string): ScheduledTask[] {
    const isKept = "data ->> 'channel_id' IS NOT NULL AND data ->> 'disabled_reason' IS NOT 'cancelled_by_user'";
    return this.tasks.find("channels_scheduled_tasks", `${isKept} AND data ->> '${by}' = ?`, id);
  }

  save(task: ScheduledTask): void {
    const { store, channels, hub } = this.engine;
    store.write(() => {
      this.tasks.put(task.created_by, task);
      // The channel may be gone for good.
      const channel = task.scope === "channel" && channels.byId(task.channel_id ?? "");
      if (channel) hub.toolChanged(channel.id, "config");
    });
  }

  /** Removes a task with its history. */
  forget(id: string): void {
    this.tasks.remove(id);
    this.allRuns.clear(id);
    this.grants.clear(id);
  }

  /** Switches off a channel's tasks, or those of one agent there, until somebody wants them again, and says why. */
  pause(disabled_reason: ScheduledTask["disabled_reason"], channelId: string, agentId?: string): void {
    for (const task of this.inChannels("channel_id", channelId))
      if (task.enabled && (agentId === undefined || task.agent_id === agentId))
        this.save({ ...task, enabled: false, next_run_at: null, disabled_reason });
  }

  /** Newest first. */
  runs(taskId: string): ScheduledRun[] {
    return this.allRuns.list(taskId).reverse();
  }

  /** Everybody's that still go on, or wait for a person. */
  private openRuns(): ScheduledRun[] {
    return this.allRuns.find("open_scheduled_runs", "data ->> 'status' <> 'ended'");
  }

  private now(): string {
    return new Date(this.engine.scheduler.now()).toISOString();
  }

  /** Begins a run, or writes down why there is none. `settled` ends once there is an outcome. */
  begin(task: ScheduledTask, scheduledFor: string, trigger: ScheduledRun["trigger"]) {
    const run: ScheduledRun = {
      ...{ id: newId("srun"), task_id: task.id, trigger, scheduled_for: scheduledFor },
      ...{ status: "claimed", outcome: null, reason: null, attempt_count: 1, finished_at: null },
      ...{ delivery_status: null, trace_id: null, hold_cause: null, acted_outward: false },
    };
    return this.engine.store.write(() => {
      for (const old of this.runs(task.id).slice(mostRuns - 1)) this.allRuns.remove(old.id);
      if (this.runs(task.id).some(isOpen))
        return this.endAtOnce(run, { outcome: "skipped", reason: "The run before it was still going on." });
      if (task.mode === "notify") return this.endAtOnce(run, { outcome: "succeeded", delivery_status: "delivered" });
      const agent = this.engine.agents.findUsable(task.agent_id);
      const obstacle = this.obstacleTo(task, agent);
      if (obstacle || !agent) {
        const blocked = this.endAtOnce(run, { outcome: "blocked", reason: obstacle });
        this.judge(blocked.run);
        return blocked;
      }
      const started: ScheduledRun = { ...run, status: "running", trace_id: newId("trc") };
      this.keep(started);
      // A one-off task with a last run counts as done, and this one's hour may be still to come.
      if (trigger === "manual" && task.schedule_kind !== "once") this.save({ ...task, last_run_at: scheduledFor });
      const settled = new Promise<void>((resolve) => {
        this.engine.store.after(() => {
          this.follow(started, resolve);
          this.send(task, agent, started);
        });
      });
      return { run: started, settled };
    });
  }

  /** Why a task can't begin. */
  private obstacleTo(task: ScheduledTask, agent: Agent | undefined): string | null {
    const { people, channels, turns, access, store } = this.engine;
    const owner = people.byId(task.created_by);
    if (owner?.status !== "active") return "The person whose task it is has no active account.";
    if (!agent) return `${task.agent_name} is switched off.`;
    if (task.skill_id && !skillLibrary(store).get(task.skill_id)) return "Its skill is no longer in the library.";
    const noAccess = `You no longer have access to ${agent.name}.`;
    if (task.scope !== "channel") return access.admits(owner, agent) ? null : noAccess;
    const channel = channels.byId(task.channel_id ?? "");
    if (channel?.status !== "active") return "The channel is archived or gone.";
    if (!mayRead(this.engine, owner, channel)) return "The person whose task it is can't read the channel any more.";
    return turns.answers(channel, agent, owner.id) ? null : noAccess;
  }

  private endAtOnce(run: ScheduledRun, end: Partial<ScheduledRun>) {
    const ended: ScheduledRun = { ...run, ...end, status: "ended", finished_at: this.now() };
    this.keep(ended);
    return { run: ended, settled: Promise.resolve() };
  }

  private keep(run: ScheduledRun): void {
    this.allRuns.put(run.task_id, run);
  }

  private send(task: ScheduledTask, agent: Agent, run: ScheduledRun): void {
    const runId = run.trace_id ?? "";
    const skill = task.skill_id ? skillLibrary(this.engine.store).get(task.skill_id) : undefined;
    const text = skill?.instructions ?? task.prompt ?? task.goal ?? "";
    const author = this.engine.people.byId(task.created_by)?.name ?? "Scheduled task";
    const channel = task.channel_id ? this.engine.channels.byId(task.channel_id) : undefined;
    if (!channel) {
      this.workAlone(task, agent, { kind: "message", author, text }, runId);
      return;
    }
    const place = { channel, agent, parentId: null, startedBy: task.created_by, scheduledTaskId: task.id };
    void this.engine.turns.workAlone(place, author, text, runId).then(() => {
      // The channel was deleted, or the agent taken out of it, before the agent came to it.
      if (!this.engine.closing.aborted && !this.engine.runs.get(runId))
        this.end(run, null, "The agent or the channel is gone.");
    });
  }

  private workAlone(
    task: ScheduledTask,
    agent: Agent,
    occasion: Parameters<QuietWork["begin"]>[0]["occasion"],
    runId: string,
  ) {
    this.work.begin({
      origin: { agent, startedBy: task.created_by, channelId: null, parentId: null, conversationId: null },
      occasion,
      runId,
      key: task.id,
      keep: (content, run) => {
        run.saveFile({ title: "Result", kind: "markdown", content });
        this.results.set(run.id, content);
      },
    });
  }

  /** Goes on with a run for which a call had to wait when the engine was stopped. False when it was for none. */
  goOn({ trace_id, tool_name: toolName, channel_id }: Approval, agent: Agent, outcome: ToolOutcome): boolean {
    const run = channel_id ? undefined : this.openRuns().find((known) => known.trace_id === trace_id);
    const task = run && this.get(run.task_id);
    if (!task) return false;
    this.workAlone(task, agent, { kind: "decision", toolName, outcome }, trace_id);
    return true;
  }

  /** Writes down what becomes of a run that works or waits. */
  private follow({ id, trace_id }: ScheduledRun, onSettled: () => void = () => {}): void {
    const { runs, store } = this.engine;
    const traceId = trace_id ?? "";
    const hear = (step: RunStep | null) => {
      const run = this.allRuns.get(id);
      if (!run || !isOpen(run)) return stop();
      if (step === null) {
        stop();
        this.end(run, runs.get(traceId) ?? null);
        return onSettled();
      }
      const waits = step.status === "awaiting_input";
      if (waits === (run.outcome === "waiting")) return;
      const reason = waits && step.tool_name ? `It wants to use ${step.tool_name}.` : null;
      const changed: ScheduledRun = {
        ...{ ...run, reason, outcome: waits ? "waiting" : null, hold_cause: waits ? "owner_needed" : null },
      };
      store.write(() => {
        this.keep(changed);
        if (waits) this.tell(changed);
      });
      if (waits) onSettled();
    };
    const stop = runs.watch(traceId, hear);
  }

  private end(run: ScheduledRun, trace: Run | null, failure = "It ended without a result."): void {
    const held = trace ? this.engine.turns.approvals.ofRun(trace.id) : [];
    const isUnanswered = held.some(({ status }) => status === "expired");
    const isDone = trace?.status === "completed" && !isUnanswered;
    const outcome = isDone ? "succeeded" : trace?.status === "canceled" ? "interrupted" : "failed";
    const reasons = {
      succeeded: null,
      interrupted: trace?.end_reason === "interrupted" ? "The engine was stopped." : "Somebody stopped it.",
      failed: trace?.error ?? (isUnanswered ? "Nobody answered in time." : failure),
    };
    const ended: ScheduledRun = {
      ...{ ...run, status: "ended", outcome, reason: reasons[outcome], hold_cause: null, finished_at: this.now() },
      delivery_status: outcome === "succeeded" ? "delivered" : null,
      acted_outward: trace !== null && this.actedOutward(trace),
    };
    this.engine.store.write(() => {
      this.keep(ended);
      this.tell(ended);
      this.results.delete(run.trace_id ?? "");
      this.judge(ended);
    });
  }

  private actedOutward({ id }: Run): boolean {
    const isOutward = ({ tool_name = "", kind }: RunStep) =>
      kind === "step" && tools[tool_name]?.location === "external";
    return this.engine.runs.steps(id).some((step) => step.status === "success" && isOutward(step));
  }

  /** A task that fails or can't begin again and again is switched off until somebody has looked at it. */
  private judge(ended: ScheduledRun): void {
    const { task_id, outcome, reason } = ended;
    const task = this.get(task_id);
    const isBad = (run: ScheduledRun) => run.outcome === "failed" || run.outcome === "blocked";
    if (!task || (!isBad(ended) && outcome !== "succeeded")) return;
    const latest = this.runs(task_id).filter((run) => isBad(run) || run.outcome === "succeeded");
    const isStreak = latest.length >= mostFailures && latest.slice(0, mostFailures).every(isBad);
    this.save({
      ...task,
      last_error: isBad(ended) ? reason : null,
      ...(isStreak && task.enabled && { enabled: false, next_run_at: null, disabled_reason: "failure_streak" }),
    });
  }

  /** The agent tells of it in its conversation with the person whose task it is. */
  private tell(run: ScheduledRun): void {
    const task = this.get(run.task_id);
    if (!task) return;
    const home = ensureHome(this.engine, task.created_by, task.agent_id);
    const event = homeEvents(this.engine.store).get(`hev_${run.id}`);
    const status = run.outcome === "succeeded" || run.outcome === "waiting" ? run.outcome : "failed";
    tellAtHome(this.engine.store, home, {
      ...{ id: `hev_${run.id}`, kind: "scheduler_run", created_at: event?.created_at ?? this.now() },
      ...{ status, task_id: task.id, trigger: run.trigger, trace_id: run.trace_id },
      ...(status === "failed"
        ? { error: run.reason }
        : { summary: this.results.get(run.trace_id ?? "") ?? run.reason }),
    });
  }

  /** Ends what an earlier start left behind; runs that wait for a person can still go on. */
  endInterrupted(): void {
    for (const run of this.openRuns()) {
      const trace = this.engine.runs.get(run.trace_id ?? "");
      if (trace && !hasEnded(trace)) this.follow(run);
      else this.end(run, trace ?? null, "The engine was stopped before it began.");
    }
  }

  close(): Promise<void> {
    return this.work.close();
  }
}

/*
 * Drives missions from planning to finished tasks. A change of a mission leads to takeUp, which
 * starts planning or the next free task; that start changes the mission again, so tasks are picked
 * up one by one until the limit is reached. Progress lives in the mission record, while the maps
 * here hold just what runs in this process. A run that needs a person leaves a wait in the record;
 * its answer either wakes the live run or, after a restart, begins the task again with the settled
 * steps replayed by MissionStage. Call begin before anything else, since takeUp does nothing until
 * then, and close at the end.
 */
import { messageOf } from "../../src/shared/message-of";
import type { Answer, Question, ToolOutcome } from "../agents/agent-mind";
import type { Approval, ApprovalEvent } from "../agents/approvals";
import { LiveRun } from "../agents/live-run";
import { Waiting } from "../agents/waiting";
import type { Engine } from "../engine";
import type { Agent } from "../people/agents";
import type { Mission, MissionTask, Settled, Wait } from "./mission";
import { agentFor, planFor, planner } from "./mission-plan";
import { askStep, callStep, MissionStage } from "./mission-stage";
import type { Missions } from "./missions";

/** How many tasks of one mission are worked on at a time. */
const atOnce = 3;

/** Lets agents plan missions and do their tasks, also across a restart of the engine. */
export class MissionWork {
  /** By the task, or the mission that is being planned. */
  private readonly live = new Map<string, LiveRun>();
  /**
   * Work that is still under way, kept so that close can wait for it.
   */
  private readonly running = new Set<Promise<void>>();
  /**
   * Live runs that are waiting for an answer, by the id of the wait. It is empty after a restart,
   * and answer relies on that to tell the two cases apart.
   */
  private readonly answers = new Waiting<Answer>();
  private isOpen = false;

  constructor(
    private readonly engine: Engine,
    private readonly missions: Missions,
  ) {}

  /** Goes on with what an earlier start of the engine has left. */
  begin(): void {
    // Has to come before the loop, because takeUp returns at once while this is false.
    this.isOpen = true;
    this.engine.turns.approvals.listeners.add((event) => this.hearDecision(event));
    for (const id of this.missions.openIds()) {
      // A mission that can't be found counts as one without tasks and falls through to takeUp,
      // which ignores it.
      const { tasks, waits } = this.missions.get(id) ?? { tasks: [], waits: [] };
      // What waits for its person goes on when they answer; what was cut off begins anew.
      const isCutOff = (task: MissionTask) =>
        task.state === "working" &&
        !task.by_person &&
        !this.live.has(task.id) &&
        !waits.some(({ task_id }) => task_id === task.id);
      if (tasks.some(isCutOff))
        this.missions.change(id, () => ({
          tasks: tasks.map((task) => (isCutOff(task) ? { ...task, state: "todo" } : task)),
        }));
      else this.takeUp(id);
    }
  }

  /** Runs that stand still until somebody answers; they outlive a restart. */
  waitingRuns(): string[] {
    // These have no live run after a restart, yet must not be taken for dead ones.
    return this.missions.waits().map(({ run_id }) => run_id);
  }

  private run(work: Promise<void>): void {
    // The catch makes this promise resolve even when the work fails, so neither the finally below
    // nor close meets a rejection. Errors during shutdown are expected and stay unlogged.
    const kept = work.catch((error: unknown) => {
      if (!this.engine.closing.aborted) console.error("The work on a mission failed:", error);
    });
    this.running.add(kept);
    kept.finally(() => this.running.delete(kept));
  }

  /** Begins whatever can begin now. Called after each change of a mission. */
  takeUp(id: string): void {
    const mission = this.missions.get(id);
    if (!this.isOpen || !mission || this.engine.closing.aborted) return;
    // A change during planning comes back here with the phase still "planning"; the entry in live
    // keeps a second planning from starting.
    if (mission.phase === "planning" && !this.live.has(id)) this.run(this.plan(mission));
    if (mission.phase !== "working") return;
    // Counts tasks with a live run, including those that stand still for an answer. With 2 live
    // tasks another may begin, with 3 none.
    const free = mission.tasks.filter(({ id: task }) => this.live.has(task)).length < atOnce;
    const next = mission.tasks.find(({ id: task, state }) => state === "todo" && !this.live.has(task));
    // It changes the mission, and that brings the next one here.
    if (free && next) this.beginTask(mission, next);
  }

  private async plan(mission: Mission): Promise<void> {
    const { agents, people } = this.engine;
    const owner = people.byId(mission.owner_id);
    // The planner is preferred; otherwise an agent that the owner may use for research takes its
    // place. With neither, the mission fails.
    const agent = agents.findUsable(planner) ?? (owner && agentFor(this.engine, owner, "research"));
    if (!agent) {
      this.missions.change(mission.id, ({ revision }) => ({ phase: "failed", revision: revision + 1 }));
      return;
    }
    const place = { channelId: null, parentId: null, conversationId: null };
    const run = new LiveRun(this.engine, { agent, startedBy: mission.owner_id, ...place }, mission.goal);
    // Set before the first await, so that a takeUp in between sees the planning as under way.
    this.live.set(mission.id, run);
    let failure: unknown;
    try {
      await run.pause(2500);
    } catch (error) {
      // Kept instead of thrown, so that the run is still ended, with its failure, in endPlanning.
      failure = error;
    }
    const { store, closing } = this.engine;
    try {
      // When the engine is closing nothing is written: the phase stays "planning", and the next
      // begin plans the mission anew.
      if (!closing.aborted) await store.writeInTime(() => this.endPlanning(mission, run, failure), closing);
    } finally {
      this.live.delete(mission.id);
    }
  }

  private endPlanning({ id, goal, criteria, runner }: Mission, run: LiveRun, failure: unknown): void {
    run.end("", goal.length, failure);
    // Somebody paused or cancelled it meanwhile, or gave it tasks of their own.
    if (this.missions.get(id)?.phase !== "planning") return;
    // An earlier trace_id is kept, so a mission that came from a run still points to that one.
    this.missions.change(id, ({ trace_id }) => ({ trace_id: trace_id ?? run.id }));
    this.missions.addTasks(id, planFor(criteria, runner), "a task for each success criterion");
  }

  /**
   * Starts a run for the task, or blocks it when no agent can be found. With continues, the id of
   * an earlier run is handed on to LiveRun.
   */
  private beginTask(mission: Mission, task: MissionTask, continues?: string): void {
    const { people, boards } = this.engine;
    const owner = people.byId(mission.owner_id);
    // False or undefined when the owner is missing, inactive or has no fitting agent; each of
    // these ends in the same block.
    const agent = owner?.status === "active" && agentFor(this.engine, owner, task.capability);
    if (!agent) {
      // Together: a long mission takes a while to write down.
      const isAlike = ({ state, capability }: MissionTask) => state === "todo" && capability === task.capability;
      const blocked = mission.tasks.filter((other) => other === task || isAlike(other));
      this.block(mission.id, blocked, "no_agent", "Nobody is there who may do this.");
      return;
    }
    const text = boards.task(task.id)?.title ?? mission.goal;
    const place = { channelId: null, parentId: null, conversationId: null };
    const origin = { agent, startedBy: mission.owner_id, ...place, taskId: task.id };
    const run = new LiveRun(this.engine, origin, text, continues);
    // Must precede the changes below: they lead back to takeUp, which would otherwise not count
    // this task as live.
    this.live.set(task.id, run);
    // A continued run may already be in the list, and a repeat would count as another attempt in
    // the view.
    this.missions.changeTask(mission.id, task.id, ({ runs }) => ({
      state: "working",
      runs: runs.includes(run.id) ? runs : [...runs, run.id],
    }));
    boards.change(task.id, { status: "in_progress", assignedAgentId: agent.id }, true, actorOf(agent));
    this.run(this.doTask(mission.id, task.id, agent, run));
  }

  private async doTask(missionId: string, taskId: string, agent: Agent, run: LiveRun): Promise<void> {
    const mission = this.missions.get(missionId);
    const task = mission?.tasks.find(({ id }) => id === taskId);
    const { boards, people, mind } = this.engine;
    const { title = "", description = "" } = boards.task(taskId) ?? {};
    if (!mission || !task) return;
    // The stage copies the settled entries here, so whatever is to be replayed must be in the
    // record before the task begins.
    const stage = new MissionStage(run, {
      settled: task.settled,
      settle: (entry) => this.settle(missionId, taskId, entry),
      onApproval: (approval) => this.awaitApproval(missionId, taskId, approval),
      ask: (question) => this.ask(missionId, taskId, agent, run, question),
    });
    const occasion = {
      kind: "task" as const,
      author: people.byId(mission.owner_id)?.name ?? "",
      title,
      description,
      criteria: task.acceptance_criteria,
      constraints: mission.constraints.map(({ text }) => text),
    };
    let failure: unknown;
    try {
      await mind.answer({ agent, occasion }, stage);
    } catch (error) {
      failure = error;
    }
    if (this.engine.closing.aborted) return;
    await this.engine.store.writeInTime(() => {
      run.end(stage.text, description.length, failure);
      const content = stage.text.trim();
      const by = { authorId: agent.id, authorName: agent.name, authorType: "agent" } as const;
      // Text that was written before a failure or a stop is still posted on the task.
      if (content) boards.comment(boards.taskOrRefuse(taskId), { ...by, content, parentId: null });
      // Frees the place before the changes below, so that the takeUp they bring can begin another
      // task.
      this.live.delete(taskId);
      // Whoever stopped the run decides what becomes of the task; marking it done or blocked here
      // would override that.
      if (run.signal.aborted) return;
      if (failure !== undefined) return this.block(missionId, [task], "run_failed", messageOf(failure));
      boards.change(taskId, { status: "done" }, false, actorOf(agent));
      this.missions.changeTask(missionId, taskId, () => ({ state: "done" }));
    }, this.engine.closing);
  }

  private block(missionId: string, blocked: MissionTask[], code: string, reason: string): void {
    const { boards, store } = this.engine;
    const since = new Date().toISOString();
    // One write for the boards and the mission, so that both show the tasks as blocked together.
    store.write(() => {
      const blockers = new Map<string, MissionTask["blocker"]>();
      for (const { id } of blocked) {
        const agent = boards.task(id)?.assignedAgentId;
        const owner = agent ? { role: "agent", agent_id: boards.memberName(agent) ?? agent } : { role: "you" };
        blockers.set(id, { code, category: "agent", reason, since, owner });
        boards.change(id, { status: "blocked" }, true, null);
      }
      // Maps over the current tasks and takes just the ids from blocked, whose entries may be
      // older than the record.
      this.missions.change(missionId, ({ tasks }) => ({
        tasks: tasks.map((task) => {
          const blocker = blockers.get(task.id);
          return blocker ? { ...task, state: "blocked", blocker } : task;
        }),
      }));
    });
  }

  private settle(missionId: string, taskId: string, entry: Settled): void {
    // Appended in order and repeats are kept: a call made twice with the same arguments needs two
    // entries, because MissionStage uses up one for each replay.
    this.missions.changeTask(missionId, taskId, ({ settled }) => ({ settled: [...settled, entry] }));
  }

  private awaitApproval(missionId: string, taskId: string, approval: Approval): void {
    this.missions.addWait(missionId, {
      task_id: taskId,
      run_id: approval.trace_id,
      question: approval.message ?? `Run ${approval.tool_name}?`,
      approval_id: approval.id,
    });
  }

  /** An approval leaves the mission wherever it was decided. */
  private hearDecision(event: ApprovalEvent): void {
    if (event.type !== "approval.decided") return;
    // Decisions on approvals that no mission waits for are passed over.
    const waiting = this.missions.waitingFor(event.data.id);
    if (waiting) this.missions.endWait(waiting.mission.id, waiting.wait.id);
  }

  /** Goes on with a call that was decided after a restart. False when no mission had asked for it. */
  goOn({ id, trace_id, tool_name, tool_args }: Approval, outcome: ToolOutcome): boolean {
    const mission = this.missions.holding(this.engine.runs.get(trace_id));
    const task = mission?.tasks.find(({ runs }) => runs.includes(trace_id));
    if (!mission || !task) return false;
    this.engine.runs.endSteps(trace_id, outcome.result, outcome.isError);
    for (const wait of mission.waits) if (wait.approval_id === id) this.missions.endWait(mission.id, wait.id);
    // Has to come before continueTask. The new stage then finds the outcome under the same step
    // text and returns it instead of calling the tool a second time.
    this.settle(mission.id, task.id, { step: callStep(tool_name, tool_args), outcome });
    this.continueTask(mission.id, task.id, trace_id);
    return true;
  }

  private continueTask(missionId: string, taskId: string, runId: string): void {
    const mission = this.missions.get(missionId);
    const task = mission?.tasks.find(({ id }) => id === taskId);
    // A paused mission goes on with this task too, whereas takeUp begins nothing new while paused.
    // It goes straight to beginTask, so the limit of atOnce is not checked.
    if (mission?.phase === "working" || mission?.phase === "paused") if (task) this.beginTask(mission, task, runId);
  }

  private async ask(
    missionId: string,
    taskId: string,
    agent: Agent,
    run: LiveRun,
    question: Question,
  ): Promise<Answer> {
    const wait = this.missions.addWait(missionId, {
      task_id: taskId,
      run_id: run.id,
      question: question.title,
      asked: question,
    });
    // It stands on the task as well, whose people are told: hardly anybody is on the mission's page just then.
    const { boards, decisions } = this.engine;
    // The question gets the id of the wait, and closeOnTask finds it by that id.
    decisions.ask(boards.taskOrRefuse(taskId), agent, question, wait.id);
    return run.waitForPerson("awaiting_input", { id: wait.id, kind: "step", step_type: "ask_user" }, () =>
      this.answers.wait(wait.id, run.signal),
    );
  }

  /** The question on the task is over with the wait, wherever that has ended. */
  private closeOnTask(waitId: string, answer: string, by: string): void {
    const { decisions } = this.engine;
    const question = decisions.questions.get(waitId);
    // A question that was already closed keeps the answer it has.
    if (question?.status === "pending") decisions.close(question, answer, by);
  }

  answer(mission: Mission, wait: Wait, answer: Answer, by: string): void {
    this.engine.store.write(() => {
      this.missions.endWait(mission.id, wait.id);
      const given = answer.kind === "value" ? answer.value : "";
      // People see the label rather than the value: for an option with value "eu" and label
      // "Europe", the answer "eu" is shown as "Europe". A value that matches no option is shown as
      // given.
      this.closeOnTask(wait.id, wait.asked?.options?.find(({ value }) => value === given)?.label ?? given, by);
      // Recorded even when the run is live, so that a later restart does not ask again. The live
      // stage works on its own copy and does not meet the entry twice.
      if (wait.asked) this.settle(mission.id, wait.task_id, { step: askStep(wait.asked), outcome: answer });
      this.engine.store.after(() => {
        // True when a live run took the answer and goes on by itself. Otherwise its run was lost
        // in a restart, and the task is continued from the record.
        if (this.answers.settle(wait.id, answer)) return;
        this.engine.runs.endSteps(wait.run_id, answer, false);
        this.continueTask(mission.id, wait.task_id, wait.run_id);
      });
    });
  }

  /** Whoever is at work on it stops, and nobody has to answer any more. */
  withdraw({ id: missionId, tasks, waits }: Mission): void {
    // Noted before anything is stopped, because the loop over the waits needs to know which tasks
    // had a live run.
    const stopped = [missionId, ...tasks.map(({ id }) => id)].filter((id) => this.live.has(id));
    for (const id of stopped) this.live.get(id)?.stop(new Error("The mission was cancelled."));
    for (const { id, task_id, run_id, approval_id } of waits) {
      this.closeOnTask(id, "cancelled", "Crewline");
      // No live run is left to end itself here, so its approval and its run are closed directly.
      if (!stopped.includes(task_id)) {
        const { approvals } = this.engine.turns;
        if (approval_id && approvals.get(approval_id)?.status === "pending")
          approvals.decide(approval_id, "cancelled", null);
        this.engine.runs.close(run_id, "canceled", "user_cancelled");
      }
    }
  }

  async close(): Promise<void> {
    for (const run of this.live.values()) run.stop(new Error("the engine ends"));
    // Stopped runs still need a moment to unwind; waiting for them keeps their last steps from
    // running after close has returned.
    await Promise.allSettled(this.running);
  }
}

const actorOf = ({ id, name }: Agent) => ({ id, name });

import { randomUUID } from "node:crypto";
import type { Answer } from "../agents/agent-mind";
import { isClosed } from "../boards/task";
import { type Records, recordsOf } from "../core/records";
import { notFound, Refusal } from "../core/refusal";
import type { Engine } from "../engine";
import type { Person } from "../people/people";
import type { Run } from "../runs/run";
import { unmetOf } from "./coverage";
import { type Criterion, hasEnded, isDone, type Mission, type MissionTask, type Wait } from "./mission";
import { type PlannedTask, planFor } from "./mission-plan";
import { MissionWork } from "./mission-work";
import { MissionProposals } from "./proposals";
import { Repeats } from "./repeats";

export interface NewMission {
  conversation_id: string;
  goal: string;
  title?: string;
  success_criteria?: string[];
  constraints?: string[];
  /** Planned by whoever proposed the mission. */
  tasks?: PlannedTask[];
  trace_id?: string | null;
  /** What all of its tasks need, where a repeat says so. */
  runner?: string | null;
}

interface OpenMission {
  id: string;
  is_done: boolean;
  /** The ids of the approvals and questions that it waits for. */
  waits: string[];
}

export type Transition = "start" | "pause" | "resume" | "cancel";

const keptAnswers = 50;
/** How many missions agents work on for one person at a time: everybody waits for what that takes. */
const mostUnderWay = 50;

/** Letters of a mission's record, which is written anew at each step of its agents. */
const longestMission = 1_000_000;

/** A refusal that tells how the mission stands now, so that the page need not ask. */
export class MissionRefusal extends Refusal {
  constructor(
    readonly mission: Mission,
    ...refusal: ConstructorParameters<typeof Refusal>
  ) {
    super(...refusal);
  }
}

const keyOf = ({ id, approval_id }: Wait) => approval_id ?? id;

const titleOf = (goal: string) => {
  const [first = ""] = goal.split(/\n|(?<=[.!?])\s/);
  return first.length > 90 ? `${first.slice(0, 89)}…` : first;
};

/** Goals that agents carry out for people, and all that can be done about them. */
export class Missions {
  readonly work: MissionWork;
  readonly proposals: MissionProposals;
  readonly repeats: Repeats;
  private readonly all: Records<Mission>;
  /** Those that have not ended, in short: missions may be long, and people keep what they ever had. */
  private readonly open: Records<OpenMission>;

  constructor(private readonly engine: Engine) {
    this.all = recordsOf(engine.store, "mission");
    this.open = recordsOf(engine.store, "open_mission");
    this.work = new MissionWork(engine, this);
    this.proposals = new MissionProposals(engine);
    this.repeats = new Repeats(engine);
  }

  get(id: string): Mission | undefined {
    return this.all.get(id);
  }

  /** The ids of a person's own, or of those that belong to one of their chats, with the moments when they began. */
  ofOwner(userId: string, conversationId?: string): { id: string; created_at: string }[] {
    const { store } = this.engine;
    const heads = "SELECT id, position AS created_at FROM records INDEXED BY";
    return conversationId
      ? store.all(
          `${heads} missions_of_conversation WHERE kind = 'mission' AND data ->> 'conversation_id' = ? AND scope = ?`,
          conversationId,
          userId,
        )
      : store.all(`${heads} records_by_scope WHERE kind = 'mission' AND scope = ?`, userId);
  }

  /** Of one person or of all, the oldest first. */
  openIds(userId?: string): string[] {
    return this.open.list(userId).map(({ id }) => id);
  }

  /** What all of them wait for. */
  waits(): Wait[] {
    return this.waiting().flatMap(({ id }) => this.get(id)?.waits ?? []);
  }

  private waiting(): OpenMission[] {
    return this.open.find("waiting_missions", "data ->> '$.waits[0]' IS NOT NULL");
  }

  /** The mission that waits for an approval or for the answer to a question on one of its tasks. */
  waitingFor(id: string): { mission: Mission; wait: Wait } | undefined {
    const mission = this.get(this.waiting().find(({ waits }) => waits.includes(id))?.id ?? "");
    const wait = mission?.waits.find((open) => keyOf(open) === id);
    return mission && wait && { mission, wait };
  }

  /** The mission that a run on a task works for. */
  holding(run: Run | undefined): Mission | undefined {
    if (!run?.task_id || !run.started_by) return undefined;
    // It is most likely an open one, and the others may be many.
    const all = [...this.openIds(run.started_by), ...this.ofOwner(run.started_by).map(({ id }) => id)];
    for (const id of new Set(all)) {
      const mission = this.all.get(id);
      if (mission?.tasks.some((task) => task.id === run.task_id)) return mission;
    }
    return undefined;
  }

  /** Changes the mission as it is now, and lets its agents take up what follows. */
  change(id: string, update: (mission: Mission) => Partial<Mission>): Mission {
    const { store } = this.engine;
    return store.write(() => {
      const mission = this.all.get(id);
      if (!mission) throw notFound("mission");
      const changed = {
        ...mission,
        ...update(mission),
        event_seq: mission.event_seq + 1,
        updated_at: new Date().toISOString(),
      };
      this.keep(changed);
      store.after(() => this.work.takeUp(changed.id));
      return changed;
    });
  }

  changeTask(id: string, taskId: string, update: (task: MissionTask) => Partial<MissionTask>): Mission {
    return this.change(id, ({ tasks }) => ({
      tasks: tasks.map((task) => (task.id === taskId ? { ...task, ...update(task) } : task)),
    }));
  }

  /** Keeps a mission as it is. */
  keep(mission: Mission): void {
    const { id, owner_id, created_at } = mission;
    this.engine.store.write(() => {
      this.all.put(owner_id, mission, created_at);
      if (hasEnded(mission)) this.open.remove(id);
      else this.open.put(owner_id, { id, is_done: isDone(mission), waits: mission.waits.map(keyOf) }, created_at);
    });
  }

  create(owner: Person, wish: NewMission): Mission {
    const underWay = this.open.list(owner.id).filter(({ is_done }) => !is_done);
    if (underWay.length >= mostUnderWay)
      throw new Refusal(400, `${mostUnderWay} missions are under way for you. Cancel one, or wait until one is done.`);
    const now = new Date().toISOString();
    const title = wish.title ?? titleOf(wish.goal);
    const wanted = wish.success_criteria?.length ? wish.success_criteria : [wish.goal];
    const criteria = wanted.map((text, index) => ({ id: `c${index + 1}`, text, requires_artifact: true }));
    const mission: Mission = {
      id: randomUUID(),
      owner_id: owner.id,
      conversation_id: wish.conversation_id,
      title,
      goal: wish.goal,
      phase: "planning",
      revision: 1,
      plan: { revision: 0, reason: null },
      criteria,
      constraints: (wish.constraints ?? []).map((text, seq) => ({ seq, kind: "constraint", text, created_at: now })),
      tasks: [],
      waits: [],
      answered: [],
      runner: wish.runner ?? null,
      trace_id: wish.trace_id ?? null,
      operator_summary: "",
      evidence: [],
      event_seq: 1,
      created_at: now,
      updated_at: now,
    };
    return this.engine.store.write(() => {
      this.keep(mission);
      if (!wish.tasks?.length) {
        this.engine.store.after(() => this.work.takeUp(mission.id));
        return mission;
      }
      // A proposal names the criterion of a task by its text.
      const tasks = wish.tasks.map((task) => ({
        ...task,
        criterion: criteria.find(({ text }) => text === task.criterion)?.id ?? criteria[0]?.id,
      }));
      return this.addTasks(mission.id, tasks, "planned with the proposal");
    });
  }

  private refuseMore(mission: Mission, added: unknown): void {
    if (JSON.stringify([mission, added]).length > longestMission)
      throw new MissionRefusal(mission, 413, "This mission can hold no more. Begin another one.", {
        code: "mission_full",
      });
  }

  /** Puts tasks on the boards, for its agents to take up. */
  addTasks(id: string, tasks: PlannedTask[], reason: string, start = true): Mission {
    const { boards, changes } = this.engine;
    return this.change(id, (mission) => {
      if (hasEnded(mission))
        throw new MissionRefusal(mission, 409, "The mission has ended.", { code: "mission_terminal" });
      this.refuseMore(mission, tasks);
      // Whoever plans first may have left something out; without a task it could never be met.
      const isLeftOut = ({ id }: Criterion) => !tasks.some(({ criterion }) => criterion === id);
      const others = mission.tasks.length ? [] : planFor(mission.criteria.filter(isLeftOut), mission.runner);
      const added = [...tasks, ...others].map((task): MissionTask => {
        const description = [task.description, ...task.acceptance_criteria.map((text) => `- ${text}`)].join("\n\n");
        const fields = { title: task.title, description: description.trim(), ownerId: mission.owner_id };
        const { capability, acceptance_criteria, criterion = null } = task;
        const { id: taskId } = boards.create(fields, null, { labels: ["mission"], missionId: id });
        return { id: taskId, capability, acceptance_criteria, criterion, state: "todo", runs: [], settled: [] };
      });
      // Each stands on everybody's boards, like one that was made by itself.
      changes.take(mission.owner_id, added.length);
      const isWaiting = mission.phase === "paused" || (mission.phase === "queued" && !start);
      return {
        tasks: [...mission.tasks, ...added],
        plan: { revision: mission.plan.revision + 1, reason },
        revision: mission.revision + 1,
        phase: isWaiting ? mission.phase : "working",
      };
    });
  }

  controls(mission: Mission): string[] {
    const { phase, tasks } = mission;
    const steering = ["cancel", "add_constraint"];
    switch (phase) {
      case "queued":
        return ["start", ...steering];
      case "paused":
        return ["resume", ...steering];
      case "planning":
        return ["pause", ...steering];
      case "working": {
        const canTryAgain = tasks.some(({ state, by_person }) => state === "blocked" && !by_person);
        return ["pause", ...(canTryAgain ? ["resume"] : []), ...steering, ...(isDone(mission) ? ["complete"] : [])];
      }
      default:
        return [];
    }
  }

  private refuseStale(mission: Mission, expected: number): void {
    if (mission.revision === expected) return;
    const fields = { code: "stale_revision", current_revision: mission.revision };
    throw new MissionRefusal(mission, 409, "The mission has changed meanwhile.", fields);
  }

  transition(mission: Mission, to: Transition, expected: number): Mission {
    this.refuseStale(mission, expected);
    const allowed = this.controls(mission);
    if (!allowed.includes(to))
      throw new MissionRefusal(mission, 409, "That is not possible now.", { code: "invalid_transition" });
    const revision = mission.revision + 1;
    if (to === "pause") return this.change(mission.id, () => ({ phase: "paused", revision }));
    if (to === "cancel") {
      const cancelled = this.change(mission.id, () => ({ phase: "cancelled", revision, waits: [] }));
      this.work.withdraw(mission);
      return cancelled;
    }
    // Who starts it again wants another try at what was blocked.
    const tasks = mission.tasks.map((task): MissionTask => {
      const { blocker: _, ...rest } = task;
      return task.state === "blocked" ? { ...rest, state: "todo" } : task;
    });
    return this.change(mission.id, () => ({ phase: tasks.length ? "working" : "planning", revision, tasks }));
  }

  addConstraint(mission: Mission, text: string): Mission {
    if (hasEnded(mission))
      throw new MissionRefusal(mission, 409, "The mission has ended.", { code: "mission_terminal" });
    this.refuseMore(mission, text);
    return this.change(mission.id, ({ constraints, revision }) => ({
      constraints: [
        ...constraints,
        { seq: constraints.length, kind: "constraint", text, created_at: new Date().toISOString() },
      ],
      revision: revision + 1,
    }));
  }

  addWait(missionId: string, wait: Omit<Wait, "id" | "asked_at">): Wait {
    const added = { ...wait, id: randomUUID(), asked_at: new Date().toISOString() };
    this.change(missionId, ({ waits }) => ({ waits: [...waits, added] }));
    return added;
  }

  /** A wait is over, wherever it was answered. */
  endWait(missionId: string, waitId: string): void {
    this.change(missionId, ({ waits, answered }) => ({
      waits: waits.filter(({ id }) => id !== waitId),
      answered: [...answered, { id: waitId, at: new Date().toISOString() }].slice(-keptAnswers),
    }));
  }

  async resolve(mission: Mission, wait: Wait, decision: { approve: boolean } | { answer: Answer }, by: Person) {
    if ("approve" in decision && wait.approval_id)
      await this.engine.turns.heldCalls.decide(wait.approval_id, decision.approve ? "approved" : "rejected", by.name);
    else if ("answer" in decision) this.answer(mission, wait, decision.answer, by);
  }

  answer(mission: Mission, wait: Wait, answer: Answer, by: Person): void {
    this.work.answer(mission, wait, answer, by.name);
  }

  artifactsOf = (task: MissionTask) =>
    task.runs.flatMap((run) => this.engine.artifacts.ofRun(run)).filter(({ superseded_by }) => !superseded_by);

  unmet(mission: Mission) {
    const count = (task: MissionTask) => this.artifactsOf(task).length;
    return unmetOf(mission, count, ({ id }) => this.engine.boards.task(id)?.taskKey);
  }

  complete(mission: Mission, expected: number, summary: string, evidence: string[]): Mission {
    if (hasEnded(mission))
      throw new MissionRefusal(mission, 409, "The mission has ended.", { code: "mission_terminal" });
    this.refuseStale(mission, expected);
    if (mission.phase === "queued" || mission.phase === "paused")
      throw new MissionRefusal(mission, 409, "The mission does not run.", { code: "invalid_transition" });
    // What a person vouches for is proof enough; what is not done is not.
    const unmet = this.unmet(mission).filter(({ code }) => code !== missingProof || evidence.length === 0);
    if (unmet.length)
      throw new MissionRefusal(mission, 409, "The mission is not ready.", { code: "done_check_failed", unmet });
    return this.change(mission.id, ({ revision }) => ({
      phase: "completed",
      revision: revision + 1,
      operator_summary: summary,
      evidence,
    }));
  }

  /** People may do a task themselves: one that they have closed on the boards is done. */
  followBoards(mission: Mission): Mission {
    if (hasEnded(mission)) return mission;
    const isSettled = (task: MissionTask) =>
      (task.state === "todo" || task.state === "blocked" || (task.by_person && task.state === "working")) &&
      isClosed(this.engine.boards.task(task.id)?.status ?? "");
    if (!mission.tasks.some(isSettled)) return mission;
    return this.change(mission.id, ({ tasks }) => ({
      tasks: tasks.map((task): MissionTask => {
        const { blocker: _, ...rest } = task;
        return isSettled(task) ? { ...rest, state: "done" } : task;
      }),
    }));
  }
}

/** The completion's own form can bring it. */
export const missingProof = "VERIFICATION_EVIDENCE_MISSING";

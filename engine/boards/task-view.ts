import { recordsOf } from "../core/records";
import type { Engine } from "../engine";
import type { Run } from "../runs/run";
import { checkoutsOf } from "./members";
import { longestListed, type Task } from "./task";

const statuses: Record<string, string> = {
  waiting: "waiting_for_human",
  timeout: "timed_out",
  canceled: "cancelled",
  handoff: "completed",
};
const statusOf = ({ status }: Pick<Run, "status">) => statuses[status] ?? status;

/** What a coding run has left behind, by the run's id. */
export interface RunEvidence {
  id: string;
  metadata: Record<string, unknown>;
  verification?: object;
  capabilitiesUsed?: string[];
  contextSnapshotSha?: string;
}

export const runEvidenceOf = ({ store }: Engine) => recordsOf<RunEvidence>(store, "board_run_evidence");

/** An agent's attempt at a task, as the boards tell it. */
export function boardRun(engine: Engine, run: Run) {
  const task = engine.boards.task(run.task_id ?? "");
  const checkout = checkoutsOf(engine).get(run.agent_id);
  const { id: _, metadata, ...evidence } = runEvidenceOf(engine).get(run.id) ?? { id: "", metadata: {} };
  const done = run.plan.filter(({ status }) => status === "done").length;
  return {
    ...(run.plan.length && { progress: Math.round((100 * done) / run.plan.length) }),
    id: run.id,
    status: statusOf(run),
    agentId: run.agent_id,
    agentName: run.agent_name,
    startedAt: run.created_at,
    completedAt: run.completed_at ?? null,
    errorMessage: run.error ?? null,
    taskId: run.task_id ?? null,
    taskKey: task?.taskKey ?? null,
    taskTitle: task?.title ?? null,
    capabilitiesUsed: [],
    ...evidence,
    metadata: {
      runtime: checkout?.runtime ?? "qor",
      ...(checkout && { runnerHost: checkout.host, repo: checkout.repo }),
      ...metadata,
    },
  };
}

/** Tasks with all that the pages show of them. */
function taskViews(engine: Engine, tasks: readonly Task[]) {
  const { boards, runs } = engine;
  // Each of these would else be asked for once a task.
  const names = new Map<string, string | null>();
  const nameOf = (id: string | null) => {
    if (!id) return null;
    if (!names.has(id)) names.set(id, boards.memberName(id));
    return names.get(id);
  };
  const active = new Map(runs.underWayOnTasks().map((run) => [run.task_id, run]));
  return tasks.map(({ createdBy: _, ...task }) => {
    const assignee = nameOf(task.assignedAgentId);
    const owner = nameOf(task.ownerId);
    const run = active.get(task.id);
    return {
      prLinks: [],
      ...task,
      assignedAgentIds: task.assignedAgentId ? [task.assignedAgentId] : [],
      ...(assignee && { assignedAgent: { name: assignee } }),
      ...(owner && { owner: { id: task.ownerId, name: owner } }),
      ...(run && {
        activeRun: {
          id: run.id,
          agentId: run.agent_id,
          agentName: nameOf(run.agent_id),
          status: statusOf(run),
          startedAt: run.created_at,
        },
      }),
    };
  });
}

/** Tasks as a list carries them: of a long description its beginning, and that there is more to read in the task. */
export const listedTasks = (engine: Engine, tasks: readonly Task[]) =>
  taskViews(engine, tasks).map((task) =>
    task.description.length > longestListed
      ? { ...task, description: task.description.slice(0, longestListed), isDescriptionCut: true }
      : task,
  );

export const taskView = (engine: Engine, task: Task) => taskViews(engine, [task])[0];

/*
 * Builds what clients read about a mission: missionRead gives the full projection, missionSummary
 * a short one with totals. Both derive their values afresh on each call, joining the mission
 * record with live data from the boards, runs, artifacts and approvals. Status comes from statusOf
 * and coverage from coverageOf, which is handed a function that counts a task's artifacts. Both
 * also split the single list of waits by approval_id: a wait that has one is a pending approval,
 * any other is a question to a person.
 */
import { boardRun } from "../boards/task-view";
import type { Engine } from "../engine";
import { coverageOf } from "./coverage";
import { hasEnded, type Mission, type MissionTask, statusOf, type Wait } from "./mission";

/**
 * Limits the listed items only. The artifact count, the truncation flag and the evidence count are
 * taken from the full list, so 130 artifacts show as 100 items, a count of 130 and items_truncated
 * true.
 */
const mostArtifacts = 100;
/**
 * Counted in characters of the decoded text, since the slice comes after toString.
 */
const previewLength = 500;

/**
 * The part that approvals and questions share. A wait without options gets an empty list, and
 * due_at appears only where an approval stands behind the wait.
 */
const waitView = ({ boards, turns }: Engine, wait: Wait) => ({
  task_id: wait.task_id,
  task_key: boards.task(wait.task_id)?.taskKey,
  question: wait.question,
  options: wait.asked?.options?.map(({ value, label }) => ({ id: value, label })) ?? [],
  ...(wait.approval_id && { due_at: turns.approvals.get(wait.approval_id)?.expires_at }),
});

/**
 * Decides which artifacts get a preview; the content of others is not read for the view.
 */
const isText = (mime: string) => mime.startsWith("text/") || mime === "application/json";

/**
 * Lists the artifacts of each task in one sequence, newest first. It does not shorten the list,
 * because the caller needs the full length for its counts.
 */
function artifactViews(engine: Engine, { tasks }: Mission) {
  // Each artifact is paired with its task before sorting, so the task's id and key are still at
  // hand once artifacts of different tasks are mixed.
  return tasks
    .flatMap((task) => engine.missions.artifactsOf(task).map((artifact) => ({ task, artifact })))
    .sort((one, other) => other.artifact.created_at.localeCompare(one.artifact.created_at))
    .map(({ task, artifact }) => ({
      id: artifact.id,
      kind: artifact.kind,
      task_id: task.id,
      task_key: engine.boards.task(task.id)?.taskKey,
      title: artifact.title,
      mime_type: artifact.mime,
      size_bytes: artifact.size_bytes,
      created_at: artifact.created_at,
      ...(isText(artifact.mime) && {
        preview: engine.artifacts.content(artifact.id)?.toString().slice(0, previewLength),
      }),
      source: "task",
    }));
}

/**
 * Title and status come from the board, where people may change them, while criterion and runs
 * come from the mission. A task that is gone from the boards is still listed, without those board
 * values.
 */
function childView(engine: Engine, task: MissionTask) {
  const onBoard = engine.boards.task(task.id);
  // Runs are kept oldest first, so the last one is the latest attempt. Without a run,
  // latest_run_status is left out.
  const latest = engine.runs.get(task.runs.at(-1) ?? "");
  return {
    task_id: task.id,
    task_key: onBoard?.taskKey,
    title: onBoard?.title,
    status: onBoard?.status,
    criterion: task.criterion,
    ...(latest && { latest_run_status: boardRun(engine, latest).status }),
    artifact_count: engine.missions.artifactsOf(task).length,
  };
}

/** A mission as the pages read it. */
function missionView(engine: Engine, mission: Mission) {
  const { tasks, waits, criteria } = mission;
  const { status, reason } = statusOf(mission);
  const count = (task: MissionTask) => engine.missions.artifactsOf(task).length;
  const artifacts = artifactViews(engine, mission);
  const approvals = waits.filter(({ approval_id }) => approval_id);
  const questions = waits.filter(({ approval_id }) => !approval_id);
  return {
    schema: "MissionProjection@1",
    cwl_mission_id: mission.id,
    trace_id: mission.trace_id,
    title: mission.title,
    goal: mission.goal,
    status,
    status_reason: reason,
    terminal: hasEnded(mission),
    revision: mission.revision,
    controls: engine.missions.controls(mission),
    plan: { ...mission.plan, body_omitted: false },
    criteria: criteria.map((criterion) => {
      // Tasks whose criterion is null belong to no criterion and so appear under none, though they
      // are still among the children.
      const own = tasks.filter((task) => task.criterion === criterion.id);
      return {
        ...criterion,
        coverage: coverageOf(criterion, mission, count),
        task_ids: own.map(({ id }) => id),
        artifact_count: own.reduce((sum, task) => sum + count(task), 0),
      };
    }),
    work_groups: criteria.map(({ id }) => ({
      criterion: id,
      task_ids: tasks.filter(({ criterion }) => criterion === id).map((task) => task.id),
    })),
    children: tasks.map((task) => childView(engine, task)),
    runs: tasks.flatMap(({ id, runs }) => runs.map((run_id, index) => ({ task_id: id, run_id, attempt: index + 1 }))),
    blockers: tasks.flatMap(({ id, blocker }) =>
      blocker ? [{ ...blocker, task_id: id, task_key: engine.boards.task(id)?.taskKey }] : [],
    ),
    pending_approvals: approvals.map((wait) => ({
      ...waitView(engine, wait),
      approval_id: wait.id,
      kind: "approval",
      action_ref: wait.approval_id,
      reversible: false,
    })),
    pending_inputs: questions.map((wait) => ({
      ...waitView(engine, wait),
      wait_id: wait.id,
      kind: "input",
      asked_at: wait.asked_at,
    })),
    pending_approvals_total: approvals.length,
    pending_inputs_total: questions.length,
    truncated: { approvals: false, inputs: false },
    ...(approvals.length && { approval_state: "requested" }),
    artifacts: {
      mission_artifact_ids: [],
      child_artifact_count: artifacts.length,
      items: artifacts.slice(0, mostArtifacts),
      items_truncated: artifacts.length > mostArtifacts,
    },
    ...(mission.phase === "completed" && {
      verification: { status: "verified", evidence_count: artifacts.length + mission.evidence.length },
    }),
    operator_summary: mission.operator_summary,
    constraints: mission.constraints,
    cwl_updated_at: mission.updated_at,
    last_seen_event_seq: mission.event_seq,
    stale: false,
  };
}

/** The mission with what every answer about it carries. */
export const missionRead = (engine: Engine, mission: Mission) => ({
  mission: missionView(engine, mission),
  last_seq: mission.event_seq,
  refresh: { mode: "live", reason: null, error: null },
});

export function missionSummary({ missions }: Engine, mission: Mission) {
  const { criteria, tasks, waits } = mission;
  // One coverage for each criterion; both "met" and "verified" count towards criteria_met, so
  // "met", "verified" and one other value give 2 of 3.
  const coverages = criteria.map((criterion) =>
    coverageOf(criterion, mission, (task) => missions.artifactsOf(task).length),
  );
  // The remaining waits are questions, which is why pending_inputs is a subtraction: 5 waits with
  // 2 approvals leave 3.
  const approvals = waits.filter(({ approval_id }) => approval_id).length;
  return {
    cwl_mission_id: mission.id,
    conversation_id: mission.conversation_id,
    title: mission.title,
    status: statusOf(mission).status,
    terminal: hasEnded(mission),
    revision: mission.revision,
    totals: {
      children: tasks.length,
      criteria: criteria.length,
      criteria_met: coverages.filter((coverage) => coverage === "met" || coverage === "verified").length,
      blockers: tasks.filter(({ blocker }) => blocker).length,
      pending_approvals: approvals,
      pending_inputs: waits.length - approvals,
    },
    updated_at: mission.updated_at,
    stale: false,
  };
}

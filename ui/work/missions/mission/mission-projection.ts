/*
 * Turns the engine's untyped answer into the typed mission that the views use, and declares those
 * types. `parseMissionReadResponse` unwraps an answer and leaves the mission to
 * `parseMissionProjection`, which hands most lists to a small reader for their entries. A value
 * that is no record, a wrong schema or a bad id rejects the whole mission. Below that level faults
 * stay local: a field falls back to null or a default, and an entry that lacks what its reader
 * requires is dropped.
 */
import { isMissionId } from "@core";
import { isRecord, type UnknownRecord } from "@shared/is-record";
import { MISSION_TERMINAL_STATUSES } from "./mission-status";
import { countOf, filledText, recordsIn, textsIn } from "./wire-fields";

export interface MissionCriterion {
  /**
   * Null if the engine gave none; the criterion is kept all the same, but no group can then find
   * its text by id.
   */
  id: string | null;
  text: string;
  requiresArtifact: boolean;
  coverage: string;
  taskIds: string[];
  artifactCount: number;
}

/** A task on the boards that serves the mission. */
export interface MissionChild {
  taskId: string;
  taskKey: string | null;
  title: string;
  status: string;
  /** The id of the criterion that it serves. */
  criterion: string | null;
  latestRunStatus: string | null;
  artifactCount: number;
}

export interface MissionBlocker {
  taskId: string;
  taskKey: string | null;
  code: string;
  category: string | null;
  reason: string;
  /**
   * Null unless a role is given, even if an agent id was sent.
   */
  owner: { role: string; agentId: string | null } | null;
  since: string | null;
}

export interface MissionArtifact {
  id: string;
  kind: string;
  version: number | null;
  taskId: string | null;
  taskKey: string | null;
  title: string;
  mimeType: string | null;
  /**
   * Null when no number was sent, which differs from a size of 0.
   */
  sizeBytes: number | null;
  createdAt: string | null;
  preview: string | null;
  source: "mission" | "task";
}

export interface WaitOption {
  id: string;
  label: string;
}

/**
 * What questions and approvals have in common; `readWait` fills it, and each of the two readers
 * adds its own id.
 */
interface WaitFields {
  taskId: string;
  taskKey: string | null;
  kind: string;
  question: string;
  options: WaitOption[];
  dueAt: string | null;
  /**
   * Also null when the engine's reference was longer than 200 characters.
   */
  actionRef: string | null;
}

export interface MissionQuestion extends WaitFields {
  waitId: string;
  askedAt: string | null;
}

export interface MissionApproval extends WaitFields {
  approvalId: string;
  /**
   * True only if the engine says so outright; a missing value counts as not reversible.
   */
  reversible: boolean;
}

export interface MissionConstraint {
  seq: number;
  kind: string;
  text: string;
  createdAt: string | null;
}

/** A goal that agents carry out, as the engine last knew it. */
export interface MissionProjection {
  id: string;
  traceId: string | null;
  title: string;
  goal: string;
  status: string | null;
  statusReason: string | null;
  terminal: boolean;
  /** Guards changes; null until the mission has synced. */
  revision: number | null;
  plan: { revision: number; reason: string | null; bodyOmitted: boolean; hasBody: boolean };
  criteria: MissionCriterion[];
  /**
   * Their order sets the order of the groups in the task list. They are read apart from
   * `children`, so an id here may have no task there.
   */
  workGroups: { criterion: string | null; taskIds: string[] }[];
  children: MissionChild[];
  runs: { taskId: string; runId: string; attempt: number }[];
  blockers: MissionBlocker[];
  artifacts: {
    /**
     * The ids and the child count stand apart from `items`, so they can tell that artifacts exist
     * while the list itself is empty.
     */
    missionArtifactIds: string[];
    childArtifactCount: number;
    items: MissionArtifact[];
    itemsTruncated: boolean;
  };
  pendingInputs: MissionQuestion[];
  pendingApprovals: MissionApproval[];
  /**
   * At least the length of the list beside it: a total of 1 next to 3 questions read becomes 3. A
   * larger total tells how many are not listed.
   */
  pendingInputsTotal: number;
  pendingApprovalsTotal: number;
  truncated: { approvals: boolean; inputs: boolean };
  approvalState: string | null;
  verification: { status: string; evidenceCount: number } | null;
  operatorSummary: string;
  constraints: MissionConstraint[];
  /** What the engine allows now. */
  controls: string[];
  updatedAt: string | null;
  lastSeenEventSeq: number;
  /** The engine could not refresh it: this is its last known state. */
  stale: boolean;
}

export interface MissionRead {
  mission: MissionProjection;
  lastSeq: number;
  refresh: { mode: string | null; reason: string | null; error: string | null };
}

export const MISSION_PROJECTION_CAPS = {
  waits: 500,
  children: 200,
  criteria: 100,
  workGroups: 100,
  blockers: 100,
  runs: 200,
  constraints: 20,
  options: 20,
  ids: 100,
  artifacts: 100,
  controls: 20,
} as const;

/**
 * The caps apply before the readers run, so an entry that a reader drops is not made up for by a
 * later one beyond the cap.
 */
const CAPS = MISSION_PROJECTION_CAPS;

/**
 * Refuses a long reference instead of cutting it, since a shortened one would no longer name the
 * same thing: 200 characters pass, 201 give null.
 */
const shortReference = (value: unknown): string | null => {
  const text = filledText(value);
  return text && text.length <= 200 ? text : null;
};

/**
 * Drops nothing, unlike the readers that return a list; a criterion without text is kept with an
 * empty one.
 */
const readCriterion = (from: UnknownRecord): MissionCriterion => ({
  id: filledText(from["id"]),
  text: filledText(from["text"]) ?? "",
  requiresArtifact: from["requires_artifact"] === true,
  coverage: filledText(from["coverage"]) ?? "unmapped",
  taskIds: textsIn(from["task_ids"], CAPS.ids),
  artifactCount: countOf(from["artifact_count"]),
});

/**
 * Returns a list of one or none, so that `flatMap` can leave out what is refused; the list readers
 * below work the same way. The task id is required because grouping, runs and opening the task all
 * go by it.
 */
function readChild(from: UnknownRecord): MissionChild[] {
  const taskId = filledText(from["task_id"]);
  if (!taskId) return [];
  return [
    {
      taskId,
      taskKey: filledText(from["task_key"]),
      title: filledText(from["title"]) ?? "",
      status: filledText(from["status"]) ?? "unknown",
      criterion: filledText(from["criterion"]),
      latestRunStatus: filledText(from["latest_run_status"]),
      artifactCount: countOf(from["artifact_count"]),
    },
  ];
}

function readBlocker(from: UnknownRecord): MissionBlocker[] {
  const [taskId, code] = [filledText(from["task_id"]), filledText(from["code"])];
  if (!taskId || !code) return [];
  // An owner that is no record becomes an empty one, so the lookups after it find nothing instead
  // of throwing.
  const owner = isRecord(from["owner"]) ? from["owner"] : {};
  // The role decides whether there is an owner at all. The agent id is taken from `agent_id` first
  // and from `agentId` if that is empty.
  const role = filledText(owner["role"]);
  return [
    {
      taskId,
      code,
      taskKey: filledText(from["task_key"]),
      category: filledText(from["category"]),
      reason: filledText(from["reason"]) ?? "",
      owner: role ? { role, agentId: filledText(owner["agent_id"]) ?? filledText(owner["agentId"]) } : null,
      since: filledText(from["since"]),
    },
  ];
}

function readArtifact(from: UnknownRecord): MissionArtifact[] {
  const id = filledText(from["id"]);
  if (!id) return [];
  // Both are counted only if they came as numbers. A missing one stays null, so the deliverables
  // leave the size out rather than show a made-up one.
  const { version, size_bytes: size } = from;
  return [
    {
      id,
      kind: filledText(from["kind"]) ?? "file",
      version: typeof version === "number" ? countOf(version) : null,
      taskId: filledText(from["task_id"]),
      taskKey: filledText(from["task_key"]),
      title: filledText(from["title"]) ?? "Untitled",
      mimeType: filledText(from["mime_type"]),
      sizeBytes: typeof size === "number" ? countOf(size) : null,
      createdAt: filledText(from["created_at"]),
      preview: filledText(from["preview"]),
      source: from["source"] === "mission" ? "mission" : "task",
    },
  ];
}

/**
 * Takes an option as a bare value or as a record: "yes" becomes an option with "yes" as both id
 * and label, and a record without a label shows its id.
 */
function readOption(option: unknown): WaitOption[] {
  const id = filledText(isRecord(option) ? option["id"] : option);
  if (!id) return [];
  return [{ id, label: (isRecord(option) && filledText(option["label"])) || id }];
}

/**
 * `kind` is only the fallback for a wait that names none. Null means that no task is named, and
 * the caller then drops the wait.
 */
function readWait(from: UnknownRecord, kind: string): WaitFields | null {
  const taskId = filledText(from["task_id"]);
  if (!taskId) return null;
  // Cut before reading, so at most 20 entries are looked at, and refused ones among them leave
  // fewer.
  const options = Array.isArray(from["options"]) ? from["options"].slice(0, CAPS.options) : [];
  return {
    taskId,
    taskKey: filledText(from["task_key"]),
    kind: filledText(from["kind"]) ?? kind,
    question: filledText(from["question"]) ?? "",
    options: options.flatMap(readOption),
    dueAt: filledText(from["due_at"]),
    actionRef: shortReference(from["action_ref"]),
  };
}

function readQuestion(from: UnknownRecord): MissionQuestion[] {
  const waitId = filledText(from["wait_id"]);
  const fields = readWait(from, "input");
  // Needs its own id as well as the shared fields; a question without either is left out of the
  // list and of its length.
  return waitId && fields ? [{ waitId, ...fields, askedAt: filledText(from["asked_at"]) }] : [];
}

function readApproval(from: UnknownRecord): MissionApproval[] {
  const approvalId = filledText(from["approval_id"]);
  const fields = readWait(from, "approval");
  return approvalId && fields ? [{ approvalId, ...fields, reversible: from["reversible"] === true }] : [];
}

function readRun(from: UnknownRecord): MissionProjection["runs"] {
  const [taskId, runId] = [filledText(from["task_id"]), filledText(from["run_id"])];
  // The attempt falls back to 1, as a run that exists is at least the first.
  return taskId && runId ? [{ taskId, runId, attempt: countOf(from["attempt"], 1) }] : [];
}

function readConstraint(from: UnknownRecord): MissionConstraint[] {
  const text = filledText(from["text"]);
  if (!text) return [];
  const kind = filledText(from["kind"]) ?? "constraint";
  return [{ seq: countOf(from["seq"]), kind, text, createdAt: filledText(from["created_at"]) }];
}

/**
 * Without a status there is no verification, even if an evidence count was sent.
 */
function readVerification(value: unknown): MissionProjection["verification"] {
  const from = isRecord(value) ? value : {};
  const status = filledText(from["status"]);
  return status ? { status, evidenceCount: countOf(from["evidence_count"]) } : null;
}

/** A mission from the engine; null for anything that is none. */
export function parseMissionProjection(value: unknown): MissionProjection | null {
  // The schema name carries its version. Any other is refused whole, since its fields might mean
  // something else.
  if (!isRecord(value) || value["schema"] !== "MissionProjection@1") return null;
  const id = value["cwl_mission_id"];
  // Also narrows the unknown value to a string, which the lower-casing below needs. One spelling
  // of the id keeps comparisons and keys made from it the same.
  if (!isMissionId(id)) return null;
  const status = filledText(value["status"]);
  const plan = isRecord(value["plan"]) ? value["plan"] : {};
  const artifacts = isRecord(value["artifacts"]) ? value["artifacts"] : {};
  const truncated = isRecord(value["truncated"]) ? value["truncated"] : {};
  // Both lists are read ahead of the object because the totals in it are raised to their lengths.
  const pendingInputs = recordsIn(value["pending_inputs"], CAPS.waits).flatMap(readQuestion);
  const pendingApprovals = recordsIn(value["pending_approvals"], CAPS.waits).flatMap(readApproval);
  // `terminal` holds if either the flag or the status says so, so a status among the terminal ones
  // ends the mission even when the flag is missing. `revision` is not given a default: null keeps
  // the controls disabled, while a made-up 0 would pass for a synced revision.
  return {
    id: id.toLowerCase(),
    traceId: filledText(value["trace_id"]),
    title: filledText(value["title"]) ?? "",
    goal: filledText(value["goal"]) ?? "",
    status,
    statusReason: filledText(value["status_reason"]),
    terminal: value["terminal"] === true || (status !== null && MISSION_TERMINAL_STATUSES.has(status)),
    revision: typeof value["revision"] === "number" ? value["revision"] : null,
    plan: {
      revision: countOf(plan["revision"]),
      reason: filledText(plan["reason"]),
      bodyOmitted: plan["body_omitted"] === true,
      hasBody: isRecord(plan["body"]),
    },
    criteria: recordsIn(value["criteria"], CAPS.criteria).map(readCriterion),
    workGroups: recordsIn(value["work_groups"], CAPS.workGroups).map((group) => ({
      criterion: filledText(group["criterion"]),
      taskIds: textsIn(group["task_ids"], CAPS.children),
    })),
    children: recordsIn(value["children"], CAPS.children).flatMap(readChild),
    runs: recordsIn(value["runs"], CAPS.runs).flatMap(readRun),
    blockers: recordsIn(value["blockers"], CAPS.blockers).flatMap(readBlocker),
    artifacts: {
      missionArtifactIds: textsIn(artifacts["mission_artifact_ids"], CAPS.ids),
      childArtifactCount: countOf(artifacts["child_artifact_count"]),
      items: recordsIn(artifacts["items"], CAPS.artifacts).flatMap(readArtifact),
      itemsTruncated: artifacts["items_truncated"] === true,
    },
    pendingInputs,
    pendingApprovals,
    pendingInputsTotal: Math.max(countOf(value["pending_inputs_total"]), pendingInputs.length),
    pendingApprovalsTotal: Math.max(countOf(value["pending_approvals_total"]), pendingApprovals.length),
    truncated: { approvals: truncated["approvals"] === true, inputs: truncated["inputs"] === true },
    approvalState: filledText(value["approval_state"]),
    verification: readVerification(value["verification"]),
    operatorSummary: filledText(value["operator_summary"]) ?? "",
    constraints: recordsIn(value["constraints"], CAPS.constraints).flatMap(readConstraint),
    controls: textsIn(value["controls"], CAPS.controls),
    updatedAt: filledText(value["cwl_updated_at"]),
    lastSeenEventSeq: countOf(value["last_seen_event_seq"]),
    stale: value["stale"] === true,
  };
}

/** What a read answers, and every answer to a change. */
export function parseMissionReadResponse(value: unknown): MissionRead | null {
  if (!isRecord(value)) return null;
  const mission = parseMissionProjection(value["mission"]);
  // Without a mission the whole answer is refused, whereas a missing `refresh` only leaves its
  // three fields null.
  if (!mission) return null;
  const refresh = isRecord(value["refresh"]) ? value["refresh"] : {};
  // The last sequence falls back to the mission's own: with none in the answer and a mission that
  // has seen event 42, it is 42.
  return {
    mission,
    lastSeq: countOf(value["last_seq"], mission.lastSeenEventSeq),
    refresh: {
      mode: filledText(refresh["mode"]),
      reason: filledText(refresh["reason"]),
      error: filledText(refresh["error"]),
    },
  };
}

/*
 * Turns records of tasks, approvals, runs and deliverables into the one WorkObject shape that the
 * cards draw. Each builder picks a title, a status with its tone, three fields and the actions,
 * and leaves the assembly to makeWorkObject. The version comes from the record's times, and the
 * store compares it with the version in a change event.
 */
import { parseEngineTime } from "@core";
import { type CrewlineTask, crewlineStatusLabel } from "../../crewline";
import { type ApprovalRecord, approvalStatusStyle } from "../approvals";
import type { ArtifactRecord } from "../artifacts";
import type { BlockTone } from "../rich-blocks";
import { formatRunArtifactSize, type RunOutcomeTone, type RunRecord, runOutcomeLabel, runPlanProgress } from "../runs";
import { makeWorkObject, type WorkObject } from "./work-object";

/**
 * The ids are the words that LiveWorkObject compares when a button is pressed. An id changed only
 * here would leave its button without effect.
 */
const OPEN = { id: "open", label: "Open" };
const REVIEW = { id: "review", label: "Review" };
const COPY_LINK = { id: "copy_link", label: "Copy link" };

/**
 * Takes the first time that is filled, not the latest, so callers pass the most telling one first:
 * with updatedAt null, a task's version comes from createdAt. With no usable time it is 0, lower
 * than any positive version in an event.
 */
const versionOf = (...times: (string | null | undefined)[]): number =>
  parseEngineTime(times.find((time) => Boolean(time))) ?? 0;

/**
 * A status that is not listed here falls back to "neutral" in taskWorkObject.
 */
const TASK_TONES: ReadonlyMap<string, BlockTone> = new Map([
  ["done", "success"],
  ["review", "warning"],
  ["in_progress", "info"],
  ["blocked", "danger"],
]);

/**
 * The human key is preferred as the object's id; the task's own id stands in when there is no key.
 */
export const taskWorkObject = (task: CrewlineTask): WorkObject =>
  makeWorkObject("task", task.key ?? task.id, {
    title: task.title || "Untitled task",
    displayId: task.key,
    status: { label: crewlineStatusLabel(task.status), tone: TASK_TONES.get(task.status) ?? "neutral" },
    version: versionOf(task.updatedAt, task.createdAt),
    fields: [
      { label: "Assignee", value: task.assigneeName },
      { label: "Priority", value: task.priority },
      { label: "Due", value: task.dueDate },
    ],
    primary: [OPEN],
    overflow: [COPY_LINK],
    refreshable: true,
  });

/**
 * Typed as a Record, so a new approval status does not compile until it has a tone.
 */
const APPROVAL_TONES: Record<ApprovalRecord["status"], BlockTone> = {
  pending: "warning",
  approved: "success",
  rejected: "danger",
  cancelled: "neutral",
  expired: "neutral",
};

export function approvalWorkObject(record: ApprovalRecord): WorkObject {
  const { id, status, toolName, description, agentName, expiresAt, decidedAt, createdAt } = record;
  // Decides three things below: whether the last field tells of expiry or decision, whether Review
  // is offered, and whether the object can be refreshed. A decided approval is a snapshot.
  const isPending = status === "pending";
  return makeWorkObject("approval", id, {
    title: description || `Approve ${toolName || "tool call"}`,
    status: { label: approvalStatusStyle(status).label, tone: APPROVAL_TONES[status] },
    version: versionOf(decidedAt, createdAt),
    fields: [
      { label: "Tool", value: toolName },
      { label: "Agent", value: agentName },
      isPending ? { label: "Expires", value: expiresAt } : { label: "Decided", value: decidedAt },
    ],
    primary: isPending ? [REVIEW] : [],
    overflow: [COPY_LINK],
    refreshable: isPending,
  });
}

const RUN_TONES: Record<RunOutcomeTone, BlockTone> = {
  running: "info",
  verified: "success",
  done: "neutral",
  claimed: "warning",
  blocked: "danger",
  failed: "danger",
};

export function runWorkObject(run: RunRecord): WorkObject {
  // The status shows only what stands before the first colon of the label, as a label like
  // "Blocked: no access" would be too long for a pill. The tone also decides refreshing: only a
  // running run can change.
  const { tone, label } = runOutcomeLabel(run);
  const name = run.id.slice(0, 8);
  return makeWorkObject("run", run.id, {
    title: run.goal ?? `Run ${name}`,
    displayId: name,
    status: { label: label.split(":")[0] ?? label, tone: RUN_TONES[tone] },
    version: versionOf(run.lastActivityAt, run.completedAt, run.createdAt),
    fields: [
      { label: "Agent", value: run.agentName },
      { label: "Progress", value: runPlanProgress(run) },
      { label: "Artifacts", value: run.artifacts.length ? String(run.artifacts.length) : null },
    ],
    primary: [OPEN],
    overflow: [COPY_LINK],
    refreshable: tone === "running",
  });
}

/**
 * A deliverable is a snapshot from the start. It has a status only when another has superseded it.
 */
export const deliverableWorkObject = (artifact: ArtifactRecord): WorkObject =>
  makeWorkObject("deliverable", artifact.id, {
    title: artifact.title || "Untitled deliverable",
    status: artifact.superseded_by ? { label: "Superseded", tone: "neutral" } : null,
    version: versionOf(artifact.created_at),
    fields: [
      { label: "Kind", value: artifact.kind },
      { label: "Size", value: formatRunArtifactSize(artifact.size_bytes) },
      { label: "Run", value: artifact.trace_id },
    ],
    primary: [OPEN],
    overflow: [COPY_LINK],
    refreshable: false,
  });

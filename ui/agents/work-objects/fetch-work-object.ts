import { adminHeaders, canActAsAdmin, fetchWithTimeout, safePath, userHeaders } from "@core";
import { getCrewlineTask, getCrewlineTaskByKey, refusedWith } from "../../crewline";
import { type ApprovalRecord, parseApprovalRecord } from "../approvals";
import { parseArtifactRecord } from "../artifacts";
import { readRun } from "../runs";
import type { WorkObjectRef } from "../text/link-policy";
import { asFields } from "../wire-values";
import { approvalWorkObject, deliverableWorkObject, runWorkObject, taskWorkObject } from "./build-work-object";
import { parseWorkObjectResponse, type WorkObject } from "./work-object";

/** "gone": it does not exist, or not for this user. Null: nobody can tell at the moment. */
export type FetchedWorkObject = WorkObject | "gone" | null;

const isGone = ({ status }: { status: number }) => status === 403 || status === 404;

// An engine that does not know the common path at all is asked by type, for as long as the page lives.
let hasCommonPath = true;

/** Undefined where the type's own path has to answer. */
async function fetchByCommonPath({ type, id }: WorkObjectRef): Promise<WorkObject | "gone" | undefined> {
  try {
    const path = safePath`/api/user/work-objects/${type}/${id}`;
    const response = await fetchWithTimeout(path, { headers: userHeaders() });
    const body: unknown = await response.json().catch(() => null);
    if (response.ok) return parseWorkObjectResponse(body, type) ?? undefined;
    if (response.status !== 404) return undefined;
    if (asFields(body)?.error === "work object not found") return "gone";
    hasCommonPath = false;
  } catch {
    // The type's own path is tried next, and its failure counts.
  }
  return undefined;
}

async function fetchTaskObject(id: string): Promise<FetchedWorkObject> {
  try {
    const task = await (/^TASK-/i.test(id) ? getCrewlineTaskByKey(id) : getCrewlineTask(id));
    return task ? taskWorkObject(task) : "gone";
  } catch (error) {
    if (refusedWith(error, 404)) return "gone";
    throw error;
  }
}

async function fetchApprovalObject(id: string, remember: (record: ApprovalRecord) => void): Promise<FetchedWorkObject> {
  if (!canActAsAdmin()) return null;
  const response = await fetchWithTimeout(safePath`/api/admin/approvals/${id}`, {
    headers: adminHeaders(),
  });
  if (isGone(response)) return "gone";
  const approval = response.ok ? asFields(asFields(await response.json())?.approval) : null;
  const record = approval && parseApprovalRecord(approval);
  if (record?.id !== id) return null;
  remember(record);
  return approvalWorkObject(record);
}

async function fetchDeliverableObject(id: string): Promise<FetchedWorkObject> {
  const response = await fetchWithTimeout(safePath`/api/artifacts/${id}`);
  if (isGone(response)) return "gone";
  const artifact = response.ok ? parseArtifactRecord(asFields(await response.json())?.artifact) : null;
  return artifact?.id === id ? deliverableWorkObject(artifact) : null;
}

async function fetchRunObject(id: string): Promise<FetchedWorkObject> {
  const reading = await readRun(id);
  if (reading.run) return runWorkObject(reading.run);
  return isGone(reading) ? "gone" : null;
}

/** Rejects when the last request that could have told fails outright. */
export async function fetchWorkObject(
  ref: WorkObjectRef,
  rememberApproval: (record: ApprovalRecord) => void,
): Promise<FetchedWorkObject> {
  const { type, id } = ref;
  if (type === "approval") return fetchApprovalObject(id, rememberApproval);
  const found = hasCommonPath ? await fetchByCommonPath(ref) : undefined;
  if (found !== undefined) return found;
  if (type === "task") return fetchTaskObject(id);
  return type === "run" ? fetchRunObject(id) : fetchDeliverableObject(id);
}

/*
 * Asks the service for the runs of tasks. Lists and single runs are parsed into records, while a
 * page of steps goes back as it was sent, for the caller to read.
 */
import { recordOf } from "@core";
import { parseCrewlineRun } from "../records";
import { crewlineFetch, unwrapCrewlineData } from "../transport";
import { askList, at } from "./ask";

/** Newest first, as all lists of runs. */
export const listCrewlineTaskRuns = (taskId: string) => askList(at`/runs?taskId=${taskId}`, parseCrewlineRun);

export const listCrewlineRuns = () => askList("/runs", parseCrewlineRun);

export async function getCrewlineRun(runId: string) {
  const record = unwrapCrewlineData(await crewlineFetch(at`/runs/${runId}`));
  const run = parseCrewlineRun(recordOf(record));
  // An answer without an id counts as no run.
  if (!run.id) throw new Error("Crewline run not found");
  return run;
}

/** The steps after one, as the service sends them. */
export function getCrewlineRunStepsPage(runId: string, afterSeq: number, limit: number): Promise<unknown> {
  // Whatever is no positive whole number asks from the start: -3, 2.5 and NaN all become 0.
  const after = Number.isInteger(afterSeq) && afterSeq > 0 ? afterSeq : 0;
  return crewlineFetch(at`/runs/${runId}/steps?afterSeq=${after}&limit=${limit}`);
}

/*
 * Fetches the runs of one Crewline task and turns the loosely typed answer into `CrewlineRun`
 * records, filling gaps with null.
 */
import { listOf, recordOf, requestJson, textOf } from "@core";

const TIMEOUT_MS = 20_000;

/** An agent's attempt at a task of the boards. */
export interface CrewlineRun {
  id: string;
  status: string;
  agentName: string | null;
  startedAt: string | null;
  errorMessage: string | null;
}

/** Newest first. */
export const listCrewlineTaskRuns = (taskId: string): Promise<CrewlineRun[]> =>
  requestJson(`/api/crewline/runs?taskId=${encodeURIComponent(taskId)}`, {
    timeout: TIMEOUT_MS,
    parse: (answer) =>
      listOf(recordOf(answer)["data"]).flatMap((entry) => {
        // An entry without an id is dropped, since nothing could link to it; the empty array adds
        // nothing to the `flatMap`. A missing status becomes "unknown" and the entry stays in the
        // list.
        const { id, status, agentName, startedAt, errorMessage } = recordOf(entry);
        const known = textOf(id);
        if (!known) return [];
        return {
          id: known,
          status: textOf(status) ?? "unknown",
          agentName: textOf(agentName) ?? null,
          startedAt: textOf(startedAt) ?? null,
          errorMessage: textOf(errorMessage) ?? null,
        };
      }),
  });

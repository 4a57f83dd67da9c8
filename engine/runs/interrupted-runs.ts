import type { Engine } from "../engine";

/**
 * Ends what an earlier start of the engine left running. A run that waits for a person can still go on, and so can
 * those that are named.
 */
export function endInterruptedRuns(
  { runs, turns, chats, taskWork, missions, flowRuns, store }: Engine,
  goingOn: string[],
): void {
  const waiting = new Set([
    ...goingOn,
    ...turns.approvals.pending().map(({ trace_id }) => trace_id),
    ...turns.questions.list().map(({ traceId }) => traceId),
    ...missions.work.waitingRuns(),
    ...flowRuns.lasting(),
  ]);
  for (const run of runs.underWay())
    if (!waiting.has(run.id))
      store.write(() => {
        runs.close(run.id, "canceled", "interrupted");
        taskWork.tellOfInterrupted(run);
        chats.tellOfInterrupted(run);
      });
}

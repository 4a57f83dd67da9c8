import type { Engine } from "../engine";

/** Ends what an earlier start of the engine left running. A run that waits for a person can still go on. */
export function endInterruptedRuns({ runs, turns }: Engine): void {
  const waiting = new Set([
    ...turns.approvals.list().flatMap(({ status, trace_id }) => (status === "pending" ? trace_id : [])),
    ...turns.questions.list().map(({ traceId }) => traceId),
  ]);
  for (const { id } of runs.underWay()) if (!waiting.has(id)) runs.close(id, "canceled", "interrupted");
}

import { FailedState } from "@core";
import { useEffect, useRef, useState } from "react";
import { isRunActive, type RunReading, type RunRecord, readRun } from "../../agents";
import { RunRecordCard } from "./run-record-card";

/** The record of a run, read when it is first shown and whenever the reader asks. */
export const RunRecordLoader = ({ runId }: { runId: string }) => <LoadedRecord key={runId} runId={runId} />;

/** One run for all its life: an answer that comes late finds nobody. */
function LoadedRecord({ runId }: { runId: string }) {
  const [run, setRun] = useState<RunRecord | null>(null);
  const [error, setError] = useState<string | null>(null);
  const [loading, setLoading] = useState(true);
  const readings = useRef({ begun: 0, shown: 0 });

  /** Reads the run; what an older reading says after a newer one changes nothing. */
  const read = async (take: (reading: RunReading) => void) => {
    const own = ++readings.current.begun;
    const reading = await readRun(runId);
    if (own > readings.current.shown) {
      if (reading.run) readings.current.shown = own;
      take(reading);
    }
    return reading;
  };

  const load = async () => {
    setLoading(true);
    await read((reading) => {
      setError(reading.run ? null : reading.error);
      // Without an answer, what is known stays.
      if (reading.run || reading.status !== 0) setRun(reading.run);
    });
    setLoading(false);
  };

  const recheck = async () => {
    const { run: next } = await read((reading) => reading.run && setRun(reading.run));
    return next && isRunActive(next);
  };

  // biome-ignore lint/correctness/useExhaustiveDependencies: read once; the run never changes here
  useEffect(() => void load(), []);

  if (run) return <RunRecordCard run={run} loading={loading} onRefresh={() => void load()} recheckRun={recheck} />;
  if (error)
    return (
      <FailedState onRetry={() => void load()} retrying={loading}>
        {error}
      </FailedState>
    );
  return (
    <p className="run-note" role="status">
      Loading run…
    </p>
  );
}

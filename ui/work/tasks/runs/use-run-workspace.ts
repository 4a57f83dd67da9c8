/*
 * Holds one run with its step log for a screen and reads both again at an interval while the run
 * is open and live. A load reads the run and its steps side by side, then goes on with the steps
 * until none are left or a read fails. The readers write to a shared ref before they set state, so
 * that code after an await sees the newest run and log without waiting for a render. A load asked
 * for while another is under way is dropped.
 */
import { failureText, useIsShown, useVisibleInterval } from "@core";
import { useCallback, useEffect, useRef, useState } from "react";
import type { CrewlineRun } from "../../../crewline";
import { useTaskDataSource } from "../source/task-data-source";
import { loadRunStepsIncremental, type RunStepLog } from "./run-steps";
import { isLiveRunStatus, shouldRefreshRun } from "./run-words";

export const RUN_REFRESH_MS = 8000;
const MOST_ERROR = 300;

/** A run and its steps, read again while it is under way. The run must stay the same one. */
export function useRunWorkspace(first: CrewlineRun, open: boolean, onRunUpdate: (run: CrewlineRun) => void) {
  const source = useTaskDataSource();
  const [run, setRun] = useState(first);
  const [log, setLog] = useState<RunStepLog | null>(null);
  const [stepsError, setStepsError] = useState<string | null>(null);
  const [failures, setFailures] = useState(0);
  const [isSpinning, setSpinning] = useState(false);
  const latest = useRef({ run, log, source, onRunUpdate });
  // Only the source and the callback are taken from each render; run and log stay as the readers
  // last wrote them.
  latest.current = { ...latest.current, source, onRunUpdate };
  const isShown = useIsShown();
  const isLoading = useRef(false);

  const readSteps = useCallback(async (): Promise<boolean> => {
    const { source: from, run: of } = latest.current;
    try {
      const next = await loadRunStepsIncremental(latest.current.log, (after, limit) =>
        from.getRunStepsPage(of.id, after, limit),
      );
      if (!isShown.current) return false;
      latest.current.log = next;
      setLog(next);
      setStepsError(null);
      return true;
    } catch (error) {
      // The error shows only while no steps have ever come. Later failures leave the log in place
      // and just raise the count.
      if (isShown.current && !latest.current.log)
        setStepsError(failureText(error, "Failed to load steps").slice(0, MOST_ERROR));
      return false;
    }
  }, [isShown]);

  const readRun = useCallback(async (): Promise<boolean> => {
    const { source: from, run: known } = latest.current;
    try {
      const next = await from.getRun(known.id);
      if (!isShown.current) return false;
      if (next.id === known.id) {
        latest.current.run = next;
        setRun(next);
        latest.current.onRunUpdate(next);
      }
      return true;
    } catch {
      return false;
    }
  }, [isShown]);

  const load = useCallback(
    async (showSpinner: boolean) => {
      if (isLoading.current) return;
      isLoading.current = true;
      if (showSpinner) setSpinning(true);
      const wasLive = isLiveRunStatus(latest.current.run.status);
      const results = await Promise.all([readRun(), readSteps()]);
      let isWhole = results.every(Boolean);
      // What a run did last may have been written after its steps were read, and nobody looks again once it has ended.
      let isOpen = wasLive && !isLiveRunStatus(latest.current.run.status);
      const hasEnded = isOpen;
      // isOpen buys one more read after the end, even when the first reads failed. A failed read
      // ends the loop, since isWhole cannot become true again.
      while (isShown.current && (isOpen || (isWhole && latest.current.log?.hasMore))) {
        isOpen = false;
        isWhole = (await readSteps()) && isWhole;
      }
      isLoading.current = false;
      if (!isShown.current) return;
      // Once the run has ended the interval stops, so a failure then counts as at least two: from
      // 0 the count goes to 2, not 1.
      setFailures((count) => (isWhole ? 0 : hasEnded ? Math.max(2, count + 1) : count + 1));
      setSpinning(false);
    },
    [readRun, readSteps, isShown],
  );

  useEffect(() => {
    void load(false);
    return () => {
      isLoading.current = false;
    };
  }, [load]);

  const { status } = run;
  const check = () => {
    if (shouldRefreshRun({ open, visible: document.visibilityState === "visible", status })) void load(false);
  };
  useVisibleInterval(check, RUN_REFRESH_MS, open && isLiveRunStatus(status));

  return { run, log, stepsError, failures, isSpinning, load: () => void load(true) };
}

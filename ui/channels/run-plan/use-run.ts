import { runWhenVisibleAfter } from "@core";
import { useCallback, useEffect, useRef, useState } from "react";
import type { loadRunForPlanCard, RunLoadResult } from "./load-run";
import { isRunActive } from "./run-record";

export const RUN_PLAN_POLL_MS = 5_000;
export const RUN_PLAN_MAX_POLLS = 24;

export type LoadRun = typeof loadRunForPlanCard;

/** A run's record from the first time the card is open, kept up to date for some minutes while the run goes on. */
export function useRun(traceId: string, isOpen: boolean, load: LoadRun) {
  const [result, setResult] = useState<RunLoadResult | null>(null);
  const [loading, setLoading] = useState(false);
  const polls = useRef(0);
  const isMounted = useRef(false);
  useEffect(() => {
    isMounted.current = true;
    return () => {
      isMounted.current = false;
    };
  }, []);

  const loadAgain = useCallback(async () => {
    setLoading(true);
    const next = await load(traceId);
    if (!isMounted.current) return;
    // A refresh that failed does not take away what was there.
    setResult((before) => (before && "run" in before && "note" in next ? before : next));
    setLoading(false);
  }, [traceId, load]);

  const isWanted = isOpen && !loading;
  useEffect(() => {
    if (isWanted && !result) void loadAgain();
  }, [isWanted, result, loadAgain]);

  const run = result && "run" in result ? result.run : null;
  useEffect(() => {
    if (!isWanted || !run || !isRunActive(run) || polls.current >= RUN_PLAN_MAX_POLLS) return;
    const poll = () => {
      polls.current += 1;
      void loadAgain();
    };
    return runWhenVisibleAfter(poll, RUN_PLAN_POLL_MS, document);
  }, [isWanted, run, loadAgain]);

  return { run, note: result && "note" in result ? result.note : null, loading };
}

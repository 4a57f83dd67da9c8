import { runWhenVisibleAfter, useIsShown } from "@core";
import { useCallback, useEffect, useRef, useState } from "react";
import { isRunActive } from "../../agents";
import type { loadRunForPlanCard, RunLoadResult } from "./load-run";

export const RUN_PLAN_POLL_MS = 5_000;
export const RUN_PLAN_MAX_POLLS = 24;

export type LoadRun = typeof loadRunForPlanCard;

interface RunState {
  result: RunLoadResult | null;
  loading: boolean;
  /** Each answer, whatever it says, may be followed by a poll. */
  answers: number;
}

/** A run's record from the first time the card is open, kept up to date for some minutes while the run goes on. */
export function useRun(traceId: string, isOpen: boolean, load: LoadRun) {
  const [{ result, loading, answers }, setState] = useState<RunState>({ result: null, loading: false, answers: 0 });
  const polls = useRef(0);
  const isShown = useIsShown();

  const loadAgain = useCallback(async () => {
    setState((before) => ({ ...before, loading: true }));
    const next = await load(traceId);
    if (!isShown.current) return;
    setState((before) => ({
      // A refresh that failed does not take away what was there.
      result: before.result && "run" in before.result && "note" in next ? before.result : next,
      loading: false,
      answers: before.answers + 1,
    }));
  }, [traceId, load, isShown]);

  const isWanted = isOpen && !loading;
  useEffect(() => {
    if (isWanted && !result) void loadAgain();
  }, [isWanted, result, loadAgain]);

  const run = result && "run" in result ? result.run : null;
  // biome-ignore lint/correctness/useExhaustiveDependencies: the next poll is set up from each answer
  useEffect(() => {
    if (!isWanted || !run || !isRunActive(run) || polls.current >= RUN_PLAN_MAX_POLLS) return;
    const poll = () => {
      polls.current += 1;
      void loadAgain();
    };
    return runWhenVisibleAfter(poll, RUN_PLAN_POLL_MS, document);
  }, [isWanted, run, answers, loadAgain]);

  return { run, note: result && "note" in result ? result.note : null, loading };
}

/*
 * Connects the dispatch state of one task to its view and keeps looking for an outcome while a
 * request is pending. Clicks go to the dispatch functions, which write to the store, and the
 * store's hook draws the view anew. Polling depends on the stored state alone, so a pane opened
 * again later takes up a request that is still waiting.
 */
import { useLatest, useVisibleInterval } from "@core";
import { useEffect, useRef } from "react";
import type { CrewlineRun } from "../../../crewline";
import { useDispatchState, writeDispatchState } from "./dispatch-state";
import { beginRunDispatch, pickRunAgent, pollRunDispatch, startCodingRun } from "./run-dispatch";
import { RunWithAgent } from "./run-with-agent";

const DISPATCH_POLL_MS = 3000;

export interface RunWithAgentHostProps {
  taskId: string;
  onRunsChange: (runs: CrewlineRun[]) => void;
}

export function RunWithAgentHost({ taskId, onRunsChange }: RunWithAgentHostProps) {
  const state = useDispatchState(taskId);
  const isPending = state.kind === "pending";
  const isPolling = useRef(false);
  const poll = () => {
    // A look that takes longer than the three seconds between ticks makes later ticks pass by, so
    // that requests don't pile up.
    if (isPolling.current) return;
    isPolling.current = true;
    void pollRunDispatch(taskId, onRunsChange).finally(() => {
      isPolling.current = false;
    });
  };
  const latest = useLatest(poll);
  useVisibleInterval(poll, DISPATCH_POLL_MS, isPending);
  // biome-ignore lint/correctness/useExhaustiveDependencies: another task is looked at anew
  useEffect(() => {
    // Looks at once and does not wait for the first tick.
    if (isPending) latest.current();
  }, [isPending, taskId]);
  return (
    <RunWithAgent
      state={state}
      onStart={() => void beginRunDispatch(taskId)}
      onPick={(agent) => pickRunAgent(taskId, agent)}
      onConfirm={() => void startCodingRun(taskId)}
      onCancel={() => writeDispatchState(taskId, { kind: "idle" })}
    />
  );
}

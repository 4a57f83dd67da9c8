import type { ExecutionMode, FlowGraph, FlowStatus } from "./flow";

/** What a save would store. */
export interface FlowState extends FlowGraph {
  name: string;
  description: string;
  status: FlowStatus;
  entry_node_id: string | null;
  execution_mode: ExecutionMode;
  /** Null for the engine's own limit. */
  max_iterations: number | null;
}

/** Two states with the same text are the same flow. */
export const flowSnapshotKey = (state: FlowState): string =>
  JSON.stringify([
    state.name,
    state.description,
    state.status,
    state.nodes,
    state.edges,
    state.entry_node_id,
    state.execution_mode,
    state.max_iterations ?? "",
  ]);

export type FlowSaveDecision = "skip" | "confirm" | "save";

export function decideFlowSave(dirty: boolean, status: FlowStatus, confirmed: boolean): FlowSaveDecision {
  if (!dirty) return "skip";
  return status === "active" && !confirmed ? "confirm" : "save";
}

export const FLOW_SAVE_DEACTIVATES_TEXT =
  "Saving changes will deactivate this workflow. You'll need to validate and activate it again.";

/** How often a run may go back over an edge. */
export const clampIterations = (count: number): number => Math.min(50, Math.max(1, Math.round(count)));

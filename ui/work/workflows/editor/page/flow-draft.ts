import {
  type ExecutionMode,
  entryOfGraph,
  type Flow,
  type FlowGraph,
  type FlowState,
  type FlowStatus,
  type FlowStep,
  flowSnapshotKey,
  isPausing,
  newFlowStep,
  readSteps,
  stepsToGraph,
  validateFlowGraph,
  validateLinearFlow,
} from "../../model";

/** A flow while it is edited: as steps or as a graph, with what the other form was when it was left. */
export interface FlowDraft extends FlowGraph {
  name: string;
  description: string;
  status: FlowStatus;
  mode: ExecutionMode;
  /** Null for the engine's own limit. */
  maxIterations: number | null;
  steps: readonly FlowStep[];
  /** The steps can't show the whole graph, and saving them would join its nodes in another way. */
  complex: boolean;
  /** The steps as they came from the graph. While they are still these, the graph holds more than they do. */
  readSteps: readonly FlowStep[] | null;
}

function stepsOf(graph: FlowGraph, entryId: string | null | undefined) {
  const { steps, complex } = readSteps(graph.nodes, graph.edges, entryId);
  const shown = steps.length > 0 ? steps : [newFlowStep("start", 0)];
  return { steps: shown, complex, readSteps: shown };
}

export const draftOf = (flow: Flow): FlowDraft => ({
  name: flow.name,
  description: flow.description ?? "",
  status: flow.status,
  mode: flow.execution_mode,
  maxIterations: flow.max_iterations ?? null,
  nodes: flow.nodes,
  edges: flow.edges,
  ...stepsOf(flow, flow.entry_node_id),
});

export function switchMode(draft: FlowDraft, mode: ExecutionMode): FlowDraft {
  if (mode === draft.mode) return draft;
  if (mode === "linear") return { ...draft, mode, ...stepsOf(draft, entryOfGraph(draft.nodes)) };
  // Who only had a look at the steps finds the graph as it was.
  if (draft.complex && draft.steps === draft.readSteps) return { ...draft, mode };
  const { nodes, edges } = stepsToGraph(draft.steps);
  return { ...draft, mode, nodes, edges };
}

/** What a save would store. */
export function stateOf(draft: FlowDraft): FlowState {
  const { name, description, status, mode, maxIterations, nodes, edges } = draft;
  const graph = mode === "dag" ? { nodes, edges, entry_node_id: entryOfGraph(nodes) } : stepsToGraph(draft.steps);
  return { name, description, status, ...graph, execution_mode: mode, max_iterations: maxIterations };
}

/** What a flow says, whether it runs or not. */
export const contentKey = (state: FlowState): string => flowSnapshotKey({ ...state, status: "draft" });

/** What keeps the draft from being saved. */
export function problemsOf({ mode, steps, nodes, edges }: FlowDraft): string[] {
  if (mode === "linear") return validateLinearFlow(steps);
  return nodes.length > 0 ? validateFlowGraph(nodes, edges) : ["Add at least one node."];
}

/** Whether a run may stand still until somebody answers. */
export const pauses = ({ mode, steps, nodes }: FlowDraft): boolean => (mode === "dag" ? nodes : steps).some(isPausing);

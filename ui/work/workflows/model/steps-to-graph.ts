/*
 * Turns a list of steps into the graph that is stored: one node for each step, edges from the
 * order and the branches, and the first step as the entry. Branch targets are positions in the
 * list, so they hold only for the very list that is passed in.
 */
import type { FlowEdge, FlowGraph, FlowNode, FlowNodeData } from "./flow";
import type { FlowBranch, FlowStep } from "./flow-step";
import { FLOW_NODE_TYPES, isBranching } from "./node-types";
import { STEP_FIELDS } from "./step-fields";

const STEP_GAP = 180;

export interface SavedGraph extends FlowGraph {
  entry_node_id: string | null;
}

function nodeOf(step: FlowStep, position: number): FlowNode {
  // The extra data goes first, so the label and the type's own fields win over a key of the same
  // name.
  const data: FlowNodeData = { ...step._extraData, label: step.label || (FLOW_NODE_TYPES.get(step.type) ?? "") };
  for (const field of STEP_FIELDS.get(step.type) ?? []) field.write(step, data);
  return { id: step.id, type: step.type, position: { x: position * STEP_GAP, y: 200 }, data };
}

function edgesOf(step: FlowStep, position: number, steps: readonly FlowStep[]): FlowEdge[] {
  if (step.type === "end") return [];
  const source = step.id;
  if (!isBranching(step.type)) {
    const next = steps[position + 1];
    return next ? [{ id: `edge-${source}-next`, source, target: next.id }] : [];
  }
  const onward: FlowBranch[] = [{ label: "next", target: position + 1 }];
  // A branching step without branches leads on to the next one. A target past the end gives no
  // edge: with 4 steps, target 4 is dropped.
  return (step.branches?.length ? step.branches : onward).flatMap(({ label, target }, at) => {
    const next = steps[target];
    return next ? [{ id: `edge-${source}-${at}`, source, target: next.id, label }] : [];
  });
}

export const stepsToGraph = (steps: readonly FlowStep[]): SavedGraph => ({
  nodes: steps.map(nodeOf),
  edges: steps.flatMap(edgesOf),
  entry_node_id: steps[0]?.id ?? null,
});

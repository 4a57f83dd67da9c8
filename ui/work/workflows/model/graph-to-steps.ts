import { edgesBySource, type FlowEdge, type FlowNode, nodeDataOf } from "./flow";
import type { FlowBranch, FlowStep } from "./flow-step";
import { FLOW_NODE_TYPES, isBranching } from "./node-types";
import { FLOW_NODE_DATA_KEYS, STEP_FIELDS } from "./step-fields";
import { stepsToGraph } from "./steps-to-graph";

export interface ReadSteps {
  steps: FlowStep[];
  /** A list of steps cannot show the whole of the graph. */
  complex: boolean;
}

/** The nodes in the order of a run: breadth first from the entry, then those that it never reaches. */
export function orderFlowNodes(
  nodes: readonly FlowNode[],
  edges: readonly FlowEdge[],
  entryId: string | null | undefined,
): FlowNode[] {
  const byId = new Map(nodes.toReversed().map((node) => [node.id, node]));
  const next = edgesBySource(edges);
  const taken = new Set<FlowNode>();
  const queue = [byId.get(entryId ?? "") ?? nodes[0]];
  for (const node of queue) {
    if (!node || taken.has(node)) continue;
    taken.add(node);
    for (const { target } of next.get(node.id) ?? []) queue.push(byId.get(target));
  }
  return [...taken, ...nodes.filter((node) => !taken.has(node))];
}

const positionsOf = (nodes: readonly FlowNode[]) => new Map(nodes.map((node, position) => [node.id, position]));

function isNotLinear(order: readonly FlowNode[], edges: readonly FlowEdge[]): boolean {
  const positions = positionsOf(order);
  const mayFanOut = new Set(order.filter(({ type }) => type === "condition").map(({ id }) => id));
  const sources = new Set<string>();
  const targets = new Set<string>();
  return edges.some(({ source, target }) => {
    const [from, to] = [positions.get(source), positions.get(target)];
    const merges = targets.has(target);
    const fansOut = sources.has(source) && !mayFanOut.has(source);
    targets.add(target);
    sources.add(source);
    return merges || fansOut || (from !== undefined && to !== undefined && to <= from);
  });
}

function branchesFromEdges(position: number, positions: ReadonlyMap<string, number>, edges: readonly FlowEdge[]) {
  const next = position + 1;
  const branches: FlowBranch[] = edges.map(({ target, label = "" }) => ({
    label,
    target: positions.get(target) ?? next,
  }));
  return branches.length > 0 ? branches : ["yes", "no"].map((label) => ({ label, target: next }));
}

function stepOf(node: FlowNode): FlowStep {
  const data = nodeDataOf(node);
  const { id, type } = node;
  const label = node.data ? data["label"] : "";
  const step: FlowStep = { id, type, label: typeof label === "string" ? label : (FLOW_NODE_TYPES.get(type) ?? "") };
  for (const field of STEP_FIELDS.get(type) ?? []) field.read(data, step);
  const extra = Object.entries(data).filter(([key]) => !FLOW_NODE_DATA_KEYS.has(key));
  if (extra.length > 0) step._extraData = Object.fromEntries(extra);
  return step;
}

function stepsInOrder(order: readonly FlowNode[], edges: readonly FlowEdge[]): FlowStep[] {
  const positions = positionsOf(order);
  const outgoing = edgesBySource(edges);
  return order.map((node, position) => {
    const step = stepOf(node);
    if (isBranching(node.type)) step.branches = branchesFromEdges(position, positions, outgoing.get(node.id) ?? []);
    return step;
  });
}

/** Whether the steps, saved as they are, join the same nodes in the same way as the graph that they were read from. */
function giveEdgesBack(steps: readonly FlowStep[], edges: readonly FlowEdge[]): boolean {
  if (edges.length === 0) return true;
  const branching = new Set(steps.filter(({ type }) => isBranching(type)).map(({ id }) => id));
  const joins = (list: readonly FlowEdge[]) =>
    new Set(
      list.map(({ source, target, label }) =>
        JSON.stringify([source, target, branching.has(source) ? (label ?? "") : ""]),
      ),
    );
  const [before, after] = [joins(edges), joins(stepsToGraph(steps).edges)];
  return before.size === after.size && [...before].every((join) => after.has(join));
}

/**
 * The steps stand as they were stored wherever that keeps the edges: breadth first, the second branch of a condition
 * would follow right after the first step of the first one, and run after it.
 */
export function graphToSteps(
  nodes: readonly FlowNode[],
  edges: readonly FlowEdge[],
  entryId: string | null | undefined,
): ReadSteps {
  const order = orderFlowNodes(nodes, edges, entryId);
  const complex = isNotLinear(order, edges);
  if (nodes[0] === order[0]) {
    const steps = stepsInOrder(nodes, edges);
    if (giveEdgesBack(steps, edges)) return { steps, complex };
  }
  return { steps: stepsInOrder(order, edges), complex };
}

/** As `graphToSteps`, for the editor: it also warns when saving the steps would join the nodes in another way. */
export function readSteps(...graph: Parameters<typeof graphToSteps>): ReadSteps {
  const { steps, complex } = graphToSteps(...graph);
  return { steps, complex: complex || !giveEdgesBack(steps, graph[1]) };
}

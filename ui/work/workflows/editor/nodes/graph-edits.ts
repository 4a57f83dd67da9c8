/*
 * Holds the edits of a flow graph as pure functions: each takes a graph and returns one, and none
 * changes the lists it was given. Nodes are found by id, while existing edges are found by their
 * place. Parts that an edit doesn't touch keep their identity, which lets memoized rows skip
 * drawing.
 */
import { DAG_NODE_LABELS, type FlowEdge, type FlowGraph, type FlowNode, isBranching, newDagNodeId } from "../../model";

/**
 * The position 0, 0 leaves the new node to the layout until somebody moves it.
 */
export function addNode({ nodes, edges }: FlowGraph, type: string): FlowGraph {
  const data = { label: DAG_NODE_LABELS.get(type) ?? type };
  return { nodes: [...nodes, { id: newDagNodeId(type), type, position: { x: 0, y: 0 }, data }], edges };
}

/**
 * Edges at either end go with the node, so none is left pointing to it.
 */
export const removeNode = ({ nodes, edges }: FlowGraph, id: string): FlowGraph => ({
  nodes: nodes.filter((node) => node.id !== id),
  edges: edges.filter(({ source, target }) => source !== id && target !== id),
});

/** Changes some of a node's data; what is undefined has no value any more. */
export const changeNodeData = ({ nodes, edges }: FlowGraph, id: string, patch: FlowNode["data"]): FlowGraph => ({
  nodes: nodes.map((node) => {
    if (node.id !== id) return node;
    // Only undefined removes a key; null, an empty text and 0 are kept.
    const data = Object.entries({ ...node.data, ...patch }).filter(([, value]) => value !== undefined);
    return { ...node, data: Object.fromEntries(data) };
  }),
  edges,
});

/**
 * A drop at -12.4, 80.6 is stored as 1, 81.
 */
export const placeNode = ({ nodes, edges }: FlowGraph, id: string, x: number, y: number): FlowGraph => {
  // At 0, 0 the layout would take it back.
  const position = { x: Math.max(1, Math.round(x)), y: Math.max(1, Math.round(y)) };
  return { nodes: nodes.map((node) => (node.id === id ? { ...node, position } : node)), edges };
};

/** An edge that was drawn. It says nothing yet, and there is one between two nodes at most. */
export function connectNodes({ nodes, edges }: FlowGraph, source: string, target: string): FlowGraph {
  // Labels don't count here, unlike in addEdge: a labelled edge between the two also blocks a
  // drawn one.
  const isThere = edges.some((edge) => edge.source === source && edge.target === target);
  if (source === target || isThere) return { nodes, edges };
  return { nodes, edges: [...edges, { id: `${source}-${target}`, source, target }] };
}

export interface NewEdge {
  source: string;
  target: string;
  label: string;
}

export function canAddEdge(nodes: readonly FlowNode[], { source, target, label }: NewEdge): boolean {
  const from = nodes.find(({ id }) => id === source);
  const isComplete = from && target !== "" && source !== target;
  return Boolean(isComplete && (label.trim() || !isBranching(from.type)));
}

export function addEdge({ nodes, edges }: FlowGraph, { source, target, ...edge }: NewEdge): FlowGraph {
  const label = edge.label.trim();
  const isThere = edges.some(
    (known) => known.source === source && known.target === target && (known.label ?? "") === label,
  );
  if (isThere) return { nodes, edges };
  // Ids can repeat, since labelEdge leaves them alone: add a to b as "yes", relabel it "no", add
  // "yes" again, and both have the id a-b-yes.
  const added: FlowEdge = label
    ? { id: `${source}-${target}-${label}`, source, target, label }
    : { id: `${source}-${target}`, source, target };
  return { nodes, edges: [...edges, added] };
}

/** Edges are known by their place, for their ids may repeat. */
export const labelEdge = ({ nodes, edges }: FlowGraph, at: number, text: string): FlowGraph => ({
  nodes,
  edges: edges.map((edge, place) => {
    if (place !== at) return edge;
    // An emptied label loses its key altogether, so the edge looks like one that never had a
    // label.
    const { label: _, ...bare } = edge;
    return text ? { ...bare, label: text } : bare;
  }),
});

export const removeEdge = ({ nodes, edges }: FlowGraph, at: number): FlowGraph => ({
  nodes,
  edges: edges.filter((_, place) => place !== at),
});

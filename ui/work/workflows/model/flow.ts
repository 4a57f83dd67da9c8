import { listOf, recordOf } from "@core";
import { isRecord, type UnknownRecord } from "@shared/is-record";
import { z } from "zod";

/** As long as the engine keeps them. */
export const FLOW_NAME_MAX = 200;
export const FLOW_DESCRIPTION_MAX = 5000;
export const BRANCH_LABEL_MAX = 200;

/** What a node does. It may hold keys that no page knows; they are kept. */
export type FlowNodeData = UnknownRecord;

/** Whole records are sent back when a flow is saved, so what is not read here is kept as well. */
const flowNode = z.looseObject({
  id: z.string(),
  type: z.string().catch(""),
  /** Canvas pixels. A node at 0, 0 is not placed yet. */
  position: z.object({ x: z.number(), y: z.number() }).optional().catch(undefined),
  data: z.record(z.string(), z.unknown()).optional().catch(undefined),
});

const flowEdge = z.looseObject({
  /** Only a name: several edges may have the same. */
  id: z.string().catch(""),
  source: z.string(),
  target: z.string(),
  /** The branch or verdict that the edge stands for. */
  label: z.string().optional().catch(undefined),
});

export type FlowNode = z.infer<typeof flowNode>;
export type FlowEdge = z.infer<typeof flowEdge>;

const flowStatus = z.enum(["draft", "active", "archived"]).catch("draft");
const optionalText = z.string().nullish().catch(undefined);

const flowHead = {
  id: z.string(),
  name: z.string().catch(""),
  description: optionalText,
  status: flowStatus,
  spec_hash: optionalText,
  updated_at: optionalText,
};

const flow = z.object({
  ...flowHead,
  nodes: z.preprocess(listOf, z.array(flowNode)),
  edges: z.preprocess(listOf, z.array(flowEdge)),
  entry_node_id: optionalText,
  execution_mode: z.enum(["linear", "dag"]).catch("linear"),
  max_iterations: z.number().nullish().catch(undefined),
  /** Counts the changes; not every engine does. */
  version: z.number().optional().catch(undefined),
});

const flowRow = z.object({ ...flowHead, nodes: z.unknown() });

export type FlowStatus = z.infer<typeof flowStatus>;
export type Flow = z.infer<typeof flow>;
export type ExecutionMode = Flow["execution_mode"];

/** A flow as lists show it. */
export interface FlowRow extends Omit<z.infer<typeof flowRow>, "nodes"> {
  nodeCount: number;
}

export interface FlowGraph {
  nodes: readonly FlowNode[];
  edges: readonly FlowEdge[];
}

export const parseFlow = (answer: unknown): Flow => flow.parse(recordOf(answer)["flow"]);

/** Lists bring the nodes as JSON text. */
function countNodes(nodes: unknown): number {
  try {
    return listOf(typeof nodes === "string" ? JSON.parse(nodes) : nodes).length;
  } catch {
    return 0;
  }
}

export function parseFlowRow(row: unknown): FlowRow {
  const { nodes, ...head } = flowRow.parse(row);
  return { ...head, nodeCount: countNodes(nodes) };
}

export const nodeDataOf = (node: FlowNode): FlowNodeData => (isRecord(node.data) ? node.data : {});

/** The name of a node, wherever one is shown. */
export function nodeNameOf(node: FlowNode): string {
  const { label } = nodeDataOf(node);
  return typeof label === "string" && label ? label : node.id;
}

/** Where a graph begins: at its first start node, else at its first node. */
export const entryOfGraph = (nodes: readonly FlowNode[]): string | null =>
  (nodes.find((node) => node.type === "start") ?? nodes[0])?.id ?? null;

/** The outgoing edges of each node, in their order. */
export function edgesBySource(edges: readonly FlowEdge[]): ReadonlyMap<string, readonly FlowEdge[]> {
  const bySource = new Map<string, FlowEdge[]>();
  for (const edge of edges) {
    const known = bySource.get(edge.source);
    if (known) known.push(edge);
    else bySource.set(edge.source, [edge]);
  }
  return bySource;
}

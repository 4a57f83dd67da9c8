import { createHash } from "node:crypto";
import { z } from "zod";
import { type Records, recordsOf } from "../core/records";
import type { Store } from "../core/store";

/** What a step does, by its type. Fields that are unknown here are kept for the editor. */
export type NodeData = Record<string, unknown>;

export interface FlowNode {
  id: string;
  type: string;
  position: { x: number; y: number };
  data: NodeData;
}

export interface FlowEdge {
  id: string;
  source: string;
  target: string;
  label?: string;
}

/** What of a workflow decides what it does. */
export interface FlowBody {
  nodes: FlowNode[];
  edges: FlowEdge[];
  entry_node_id: string | null;
  execution_mode: "linear" | "dag";
  max_iterations: number | null;
}

export interface Flow extends FlowBody {
  id: string;
  agent_id: string;
  name: string;
  description: string | null;
  status: "draft" | "active" | "archived";
  /** Of the version that was activated last. */
  spec_hash: string | null;
  /** Counts the changes of its content. */
  version?: number;
  updated_at: string;
}

/** What runs and checks know of a step stands in plain objects under these names; they have some of their own. */
const ownName = z.string().refine((name) => !(name in Object.prototype));
const id = ownName.min(1).max(200);
const coordinate = z.number().catch(0);

export const flowBody = {
  nodes: z
    .array(
      z.object({
        id,
        type: ownName.min(1).max(50),
        position: z.object({ x: coordinate, y: coordinate }).catch({ x: 0, y: 0 }),
        data: z.record(z.string(), z.unknown()).catch({}),
      }),
    )
    .max(2000)
    .refine((nodes) => new Set(nodes.map((node) => node.id)).size === nodes.length),
  edges: z.array(z.object({ id: z.string().max(700), source: id, target: id, label: z.string().max(200).optional() })),
  entry_node_id: id.nullish().transform((entry) => entry ?? null),
  execution_mode: z.enum(["linear", "dag"]).catch("linear"),
  max_iterations: z
    .number()
    .int()
    .min(1)
    .max(50)
    .nullish()
    .transform((rounds) => rounds ?? null),
};

export const flowsOf = (store: Store): Records<Flow> => recordsOf(store, "flow");

/** The same for every version that does the same, wherever its boxes stand. */
export function hashOf({ nodes, edges, entry_node_id, execution_mode, max_iterations }: FlowBody): string {
  const steps = nodes.map(({ id, type, data }) => ({ id, type, data }));
  const ways = edges.map(({ source, target, label }) => ({ source, target, label }));
  const spec = JSON.stringify([steps, ways, entry_node_id, execution_mode, max_iterations]);
  return createHash("sha256").update(spec).digest("hex");
}

/** A text field of a step; "" when there is none. */
export const textIn = (data: NodeData, name: string): string => {
  const value = data[name];
  return typeof value === "string" ? value : "";
};

/** What a branch tests. Flows from before it had a name of its own hold it as their condition. */
export const testOf = (data: NodeData): string =>
  textIn(data, data.expression === undefined ? "condition" : "expression");

const longestName = 200;
export const nameOf = ({ id, type, data }: FlowNode): string =>
  `“${(textIn(data, "label").trim() || type || id).slice(0, longestName)}”`;

/** Steps that wait for somebody, for as long as it takes. */
export const isPausing = ({ type }: FlowNode): boolean => type === "ask_user" || type === "claude_code";

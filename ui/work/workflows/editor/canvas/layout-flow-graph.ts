import type { FlowEdge, FlowNode } from "../../model";

export interface Place {
  x: number;
  y: number;
}

/** All in canvas pixels. */
export const FLOW_NODE_WIDTH = 132;
export const FLOW_NODE_HEIGHT = 40;
export const FLOW_LAYER_GAP = 60;
export const FLOW_ROW_GAP = 22;
const MARGIN = 8;

/**
 * Layers from left to right: each node stands one after the last of those that lead to it. What goes round in a circle,
 * and all behind it, shares the last layer.
 */
export function layoutFlowGraph(nodes: readonly FlowNode[], edges: readonly FlowEdge[]): ReadonlyMap<string, Place> {
  const open = new Map(nodes.map(({ id }) => [id, 0]));
  const next = new Map<string, string[]>();
  for (const { source, target } of edges) {
    const count = open.get(target);
    if (count === undefined || !open.has(source)) continue;
    open.set(target, count + 1);
    next.set(source, [...(next.get(source) ?? []), target]);
  }

  const layers = new Map<string, number>();
  let layer = 0;
  let wave = nodes.filter(({ id }) => open.get(id) === 0).map(({ id }) => id);
  for (; wave.length > 0; layer++) {
    const following: string[] = [];
    for (const id of wave) {
      if (layers.has(id)) continue;
      layers.set(id, layer);
      for (const target of next.get(id) ?? []) {
        const left = (open.get(target) ?? 0) - 1;
        open.set(target, left);
        if (left === 0) following.push(target);
      }
    }
    wave = following;
  }

  const rows = new Map<number, number>();
  return new Map(
    nodes.map(({ id }) => {
      const column = layers.get(id) ?? layer;
      const row = rows.get(column) ?? 0;
      rows.set(column, row + 1);
      const x = column * (FLOW_NODE_WIDTH + FLOW_LAYER_GAP) + MARGIN;
      return [id, { x, y: row * (FLOW_NODE_HEIGHT + FLOW_ROW_GAP) + MARGIN }];
    }),
  );
}

/** Where each node is drawn: where somebody has put it, else where the layout does. */
export function placesOf(nodes: readonly FlowNode[], edges: readonly FlowEdge[]): ReadonlyMap<string, Place> {
  const laidOut = layoutFlowGraph(nodes, edges);
  return new Map(
    nodes.map(({ id, position }) => [
      id,
      position && (position.x !== 0 || position.y !== 0) ? position : (laidOut.get(id) ?? { x: MARGIN, y: MARGIN }),
    ]),
  );
}

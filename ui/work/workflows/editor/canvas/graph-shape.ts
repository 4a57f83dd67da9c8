import type { FlowEdge, FlowNode } from "../../model";
import { FLOW_NODE_HEIGHT, FLOW_NODE_WIDTH, type Place } from "./layout-flow-graph";

type Places = ReadonlyMap<string, Place>;

const BEYOND = 16;

/** The room that all boxes take. */
export function canvasSize(places: Places): { width: number; height: number } {
  let [width, height] = [320, 160];
  for (const { x, y } of places.values()) {
    width = Math.max(width, x + FLOW_NODE_WIDTH + BEYOND);
    height = Math.max(height, y + FLOW_NODE_HEIGHT + BEYOND);
  }
  return { width, height };
}

/** The node whose box holds the point, borders included. */
export const nodeAt = (nodes: readonly FlowNode[], places: Places, point: Place): FlowNode | undefined =>
  nodes.find(({ id }) => {
    const place = places.get(id);
    if (!place) return false;
    const [right, down] = [point.x - place.x, point.y - place.y];
    return right >= 0 && right <= FLOW_NODE_WIDTH && down >= 0 && down <= FLOW_NODE_HEIGHT;
  });

export type NodeTone = "fork" | "join" | "plain";

/** Whether a node parts the run or brings it together again. */
export function nodeTones(nodes: readonly FlowNode[], edges: readonly FlowEdge[]): ReadonlyMap<string, NodeTone> {
  const [into, outOf] = [new Map<string, number>(), new Map<string, number>()];
  for (const { source, target } of edges) {
    outOf.set(source, (outOf.get(source) ?? 0) + 1);
    into.set(target, (into.get(target) ?? 0) + 1);
  }
  return new Map(
    nodes.map(({ id, type }) => {
      if (type === "parallel" || (outOf.get(id) ?? 0) > 1) return [id, "fork"];
      return [id, (into.get(id) ?? 0) > 1 ? "join" : "plain"];
    }),
  );
}

const centreOf = ({ x, y }: Place): Place => ({ x: x + FLOW_NODE_WIDTH / 2, y: y + FLOW_NODE_HEIGHT / 2 });

/** The line between the middles of two boxes, as far as it can be seen: an arrowhead under a box would point nowhere. */
export function wireBetween(source: Place, target: Place): { from: Place; to: Place; middle: Place } {
  const [from, to] = [centreOf(source), centreOf(target)];
  const [x, y] = [to.x - from.x, to.y - from.y];
  const hidden = Math.min(
    x ? FLOW_NODE_WIDTH / 2 / Math.abs(x) : Number.POSITIVE_INFINITY,
    y ? FLOW_NODE_HEIGHT / 2 / Math.abs(y) : Number.POSITIVE_INFINITY,
  );
  const along = (part: number): Place => ({ x: from.x + x * part, y: from.y + y * part });
  // Boxes that overlap leave nothing to see.
  if (hidden >= 0.5) return { from, to, middle: along(0.5) };
  return { from: along(hidden), to: along(1 - hidden), middle: along(0.5) };
}

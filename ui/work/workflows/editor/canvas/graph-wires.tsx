/*
 * Draws the edges of the flow graph as SVG lines, and the line that follows the pointer while a
 * new edge is dragged. GraphWires gets its data as props. PendingWire is rendered by React Flow,
 * which tells it about the drag alone, so nodes and places reach it through DrawnContext.
 */
import { type ConnectionLineComponentProps, ViewportPortal } from "@xyflow/react";
import { createContext, useContext } from "react";
import type { FlowEdge, FlowNode } from "../../model";
import { nodeAt, wireBetween } from "./graph-shape";
import { FLOW_NODE_HEIGHT, FLOW_NODE_WIDTH, type Place } from "./layout-flow-graph";

interface Drawn {
  nodes: readonly FlowNode[];
  places: ReadonlyMap<string, Place>;
}

export const DrawnContext = createContext<Drawn>({ nodes: [], places: new Map() });

/** All edges in one drawing under the boxes. They are known by their place, for their ids may repeat. */
export function GraphWires({ edges, places }: { edges: readonly FlowEdge[]; places: Drawn["places"] }) {
  // The portal puts the lines into the moving viewport, so they take canvas coordinates as they
  // are and pan and zoom with the boxes.
  return (
    <ViewportPortal>
      <svg className="flow-wires" aria-hidden="true">
        <defs>
          <marker
            id="flow-arrow"
            viewBox="0 0 8 8"
            refX="7"
            refY="4"
            markerWidth="8"
            markerHeight="8"
            markerUnits="userSpaceOnUse"
            orient="auto"
          >
            <path d="M0 .5 7.5 4 0 7.5z" />
          </marker>
        </defs>
        {edges.map(({ source, target, label }, at) => {
          const [from, to] = [places.get(source), places.get(target)];
          // An edge with an end that has no place, such as a node that is gone, is skipped.
          if (!from || !to) return null;
          const wire = wireBetween(from, to);
          return (
            <g key={at}>
              <line x1={wire.from.x} y1={wire.from.y} x2={wire.to.x} y2={wire.to.y} markerEnd="url(#flow-arrow)" />
              {label && (
                <text x={wire.middle.x} y={wire.middle.y - 3}>
                  {label}
                </text>
              )}
            </g>
          );
        })}
      </svg>
    </ViewportPortal>
  );
}

/** From the dot to the pointer, and the box that the edge would lead to. */
export function PendingWire({ fromNode, fromX, fromY, toX, toY }: ConnectionLineComponentProps) {
  const { nodes, places } = useContext(DrawnContext);
  const target = nodeAt(nodes, places, { x: toX, y: toY });
  // The box where the drag began is not marked as a target for itself.
  const place = target && target.id !== fromNode.id ? places.get(target.id) : undefined;
  return (
    <>
      {place && (
        <rect className="flow-drop" x={place.x} y={place.y} width={FLOW_NODE_WIDTH} height={FLOW_NODE_HEIGHT} rx={8} />
      )}
      <line className="flow-pending" x1={fromX} y1={fromY} x2={toX} y2={toY} />
    </>
  );
}

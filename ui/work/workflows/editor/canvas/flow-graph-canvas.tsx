import { latePart } from "@core";
import { useMemo } from "react";
import type { GraphDrawingProps } from "./graph-drawing";
import { canvasSize } from "./graph-shape";
import { placesOf } from "./layout-flow-graph";
import "./canvas.css";

/** The library that moves the drawing is large, and only flows that run as a graph need it. */
const GraphDrawing = latePart(() => import("./graph-drawing").then((module) => module.GraphDrawing));

export type FlowGraphCanvasProps = Omit<GraphDrawingProps, "places" | "size">;

/** The flow as boxes and arrows, to look at, to arrange and to join. */
export function FlowGraphCanvas({ nodes, edges, onChange }: FlowGraphCanvasProps) {
  const places = useMemo(() => placesOf(nodes, edges), [nodes, edges]);
  const size = useMemo(() => canvasSize(places), [places]);
  return (
    <div className="flow-canvas" style={{ height: size.height }}>
      <GraphDrawing nodes={nodes} edges={edges} places={places} size={size} onChange={onChange} />
    </div>
  );
}

/*
 * Draws one node of the flow graph as a box with its name, its type and a dot on the right from
 * which an edge is dragged.
 */
import { mergeClassNames } from "@core";
import { Handle, type Node, type NodeProps, Position } from "@xyflow/react";
import { memo } from "react";
import type { NodeTone } from "./graph-shape";

export type GraphBoxNode = Node<{ name: string; type: string; tone: NodeTone }, "box">;

/**
 * A name of 18 characters shows whole; one of 19 loses its last and has the full name as its
 * tooltip.
 */
const SHOWN_LENGTH = 18;

export const GraphBox = memo(({ data: { name, type, tone }, selected }: NodeProps<GraphBoxNode>) => (
  <div className={mergeClassNames(`flow-box flow-box-${tone}`, selected && "selected")}>
    <span className="flow-box-name" title={name.length > SHOWN_LENGTH ? name : undefined}>
      {name.slice(0, SHOWN_LENGTH)}
    </span>
    <span className="flow-box-type">{type}</span>
    <Handle type="source" position={Position.Right} title="Drag to another node to connect" />
  </div>
));

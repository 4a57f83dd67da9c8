/*
 * Shows a graph flow as a drawing and, below it, as lists of nodes and edges that can be edited.
 * It doesn't own the graph: an edit in the lists takes the current nodes and edges, runs a pure
 * function from graph-edits over them and hands both results to onChange, and the new graph comes
 * back as props. The drawing gets the same graph and calls onChange directly. Only the type for
 * the next node is kept here.
 */
import { Button, focusSoon, Select, useKeptFocus, useLatest } from "@core";
import { Plus } from "lucide-react";
import { type ReactNode, useDeferredValue, useMemo, useState } from "react";
import {
  DAG_NODE_LABELS,
  DAG_NODE_TYPES,
  type FlowEdge,
  type FlowGraph,
  type FlowNode,
  type FlowNodeData,
  nodeNameOf,
} from "../../model";
import { FlowGraphCanvas } from "../canvas/flow-graph-canvas";
import { LongList } from "../fields/long-list";
import { EdgeForm, EdgeRow } from "./flow-edges";
import { FlowNodeItem } from "./flow-node-item";
import { addEdge, addNode, changeNodeData, labelEdge, type NewEdge, removeEdge, removeNode } from "./graph-edits";

const PALETTE = DAG_NODE_TYPES.map((type) => ({ value: type, label: DAG_NODE_LABELS.get(type) ?? type }));

export interface FlowNodeEditorProps extends FlowGraph {
  onChange: (nodes: readonly FlowNode[], edges: readonly FlowEdge[]) => void;
  /** The heading above the drawing. */
  head?: ReactNode;
}

/** A flow that runs as a graph: its drawing, its nodes and how they are joined. */
export function FlowNodeEditor({ nodes, edges, onChange, head }: FlowNodeEditorProps) {
  const list = useKeptFocus<HTMLDivElement>();
  const [nextType, setNextType] = useState("message");
  // The edit functions below are built once, so they must read the graph and onChange through
  // this. If they closed over the props, they would go on working from the first render's graph
  // and undo later edits.
  const latest = useLatest({ nodes, edges, onChange });
  // They stay the same, so that a row is drawn again only when it has changed itself.
  const edit = useMemo(() => {
    // Calls onChange even when the edit left the graph as it was, for example when addEdge finds
    // the same edge already there.
    const change = (next: (graph: FlowGraph) => FlowGraph) => {
      const graph = next(latest.current);
      latest.current.onChange(graph.nodes, graph.edges);
    };
    return {
      change,
      node: (id: string, patch: FlowNodeData) => change((graph) => changeNodeData(graph, id, patch)),
      removeNode: (id: string) => change((graph) => removeNode(graph, id)),
      addEdge: (edge: NewEdge) => change((graph) => addEdge(graph, edge)),
      labelEdge: (at: number, label: string) => change((graph) => labelEdge(graph, at, label)),
      removeEdge: (at: number) => change((graph) => removeEdge(graph, at)),
    };
  }, []);
  // Its lists of all names needn't follow every move of a box.
  const named = useDeferredValue(nodes);
  // Lets each edge row find its two names and its source's type without a walk through all nodes.
  const byId = useMemo(() => new Map(nodes.map((node) => [node.id, node])), [nodes]);
  // An edge may point to a node that isn't there; its row then shows the bare id.
  const nameOf = (id: string) => {
    const node = byId.get(id);
    return node ? nodeNameOf(node) : id;
  };
  const add = () => {
    edit.change((graph) => addNode(graph, nextType));
    // The new node goes to the end of the list, so its name field is the last one. It isn't drawn
    // yet at this point, hence a function that looks for it later.
    focusSoon(() => [...(list.current?.querySelectorAll<HTMLElement>(".flow-name") ?? [])].at(-1));
  };
  return (
    <>
      <section className="flow-graph" aria-label="Graph">
        <header className="flow-graph-head">
          {head}
          <span className="grow" />
          <span className="meta">Drag a node to move · drag the dot to connect</span>
        </header>
        <FlowGraphCanvas nodes={nodes} edges={edges} onChange={onChange} />
      </section>
      <div ref={list} className="flow-body scroll">
        <header className="flow-part">
          <h2 className="grow">Nodes ({nodes.length})</h2>
          <Select aria-label="Type of the next node" options={PALETTE} value={nextType} onChange={setNextType} />
          <Button icon={Plus} onClick={add}>
            Add node
          </Button>
        </header>
        <LongList items={nodes} className="flow-items">
          {(node) => <FlowNodeItem key={node.id} node={node} onChange={edit.node} onRemove={edit.removeNode} />}
        </LongList>
        <header className="flow-part">
          <h2>Edges ({edges.length}) — fan-out / fan-in</h2>
        </header>
        <EdgeForm nodes={named} onAdd={edit.addEdge} />
        <LongList items={edges} className="flow-edges">
          {({ source, target, label = "" }, at) => (
            <EdgeRow
              // Edges are known by their place, for their ids may repeat.
              key={at}
              at={at}
              from={nameOf(source)}
              fromType={byId.get(source)?.type}
              to={nameOf(target)}
              label={label}
              onLabel={edit.labelEdge}
              onRemove={edit.removeEdge}
            />
          )}
        </LongList>
      </div>
    </>
  );
}

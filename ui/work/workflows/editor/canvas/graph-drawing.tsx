/*
 * Shows the flow graph in a React Flow frame and turns what people do there into new nodes and
 * edges for onChange. The selected box and the one last focused are state in here; nodes, edges
 * and places belong to the caller, so a moved box or a new edge shows once it comes back as props.
 * Moves of a box end in takeChanges, a dropped connection in connect, and the wheel, bound by
 * hand, shifts the viewport. Boxes keep their identity between renders while nothing about them
 * changes.
 */
import { IconButton, useLatest } from "@core";
import { type NodeChangeset, Panel, ReactFlow, ReactFlowProvider, useReactFlow, useViewportStore } from "@xyflow/react";
import { Maximize, ZoomIn, ZoomOut } from "lucide-react";
import { type KeyboardEvent, useEffect, useMemo, useRef, useState } from "react";
import "@xyflow/react/base.css";
import { type FlowEdge, type FlowGraph, type FlowNode, nodeNameOf } from "../../model";
import { connectNodes, placeNode } from "../nodes/graph-edits";
import { GraphBox, type GraphBoxNode } from "./graph-box";
import { type NodeTone, nodeAt, nodeTones } from "./graph-shape";
import { DrawnContext, GraphWires, PendingWire } from "./graph-wires";
import { FLOW_NODE_HEIGHT, FLOW_NODE_WIDTH, type Place } from "./layout-flow-graph";
import { panWithin } from "./pan-within";

/**
 * Made once out here, because React Flow wants the same nodeTypes object on each render.
 */
const NODE_TYPES = { box: GraphBox };
/**
 * Given to the library as the measured size too. Layout, hit tests and wires use the same two
 * constants, so a box must really be drawn this large.
 */
const SIZE = { width: FLOW_NODE_WIDTH, height: FLOW_NODE_HEIGHT };
/** An edge ends where the pointer is, not at the next dot. */
const CONNECTION_RADIUS = 0;

/** Until the frame has a width, a drawing that fits in it would be moved to its middle. */
const UNMEASURED = 100_000;

const REST_MS = 200;

export interface GraphDrawingProps extends FlowGraph {
  onChange: (nodes: readonly FlowNode[], edges: readonly FlowEdge[]) => void;
  places: ReadonlyMap<string, Place>;
  size: { width: number; height: number };
}

/**
 * Drawing itself calls useReactFlow, which works only below a provider, so the provider has to
 * stand above it.
 */
export const GraphDrawing = (props: GraphDrawingProps) => (
  <ReactFlowProvider>
    <Drawing {...props} />
  </ReactFlowProvider>
);

interface BoxState {
  place: Place;
  tone: NodeTone;
  isSelected: boolean;
  isInTabOrder: boolean;
}

/** The boxes as the library wants them. One that hasn't changed stays the same object, so that it isn't drawn again. */
function useBoxes(nodes: readonly FlowNode[], stateOf: (node: FlowNode, at: number) => BoxState): GraphBoxNode[] {
  const known = useRef(new Map<string, { key: string; box: GraphBoxNode }>());
  const boxes = nodes.map((node, at) => {
    const { place, tone, isSelected, isInTabOrder } = stateOf(node, at);
    const name = nodeNameOf(node);
    // Whatever goes into the box below must be in this key too: a value left out could change
    // while the old box stays on the screen.
    const key = JSON.stringify([name, node.type, place.x, place.y, tone, isSelected, isInTabOrder]);
    const before = known.current.get(node.id);
    if (before?.key === key) return before;
    const box: GraphBoxNode = {
      id: node.id,
      type: "box",
      position: { x: place.x, y: place.y },
      data: { name, type: node.type, tone },
      // A transform of its own for each of hundreds costs the browser more than drawing them.
      style: { left: place.x, top: place.y, transform: "none", zIndex: "auto" },
      ...SIZE,
      measured: SIZE,
      selected: isSelected,
      ariaLabel: `${name}, ${node.type}`,
      domAttributes: { tabIndex: isInTabOrder ? 0 : -1 },
    };
    return { key, box };
  });
  // Built anew from the current nodes, so entries of removed ones don't pile up.
  known.current = new Map(boxes.map((entry) => [entry.box.id, entry]));
  return boxes.map(({ box }) => box);
}

function Drawing({ nodes, edges, places, size, onChange }: GraphDrawingProps) {
  const view = useReactFlow();
  const frame = useRef<HTMLDivElement>(null);
  const room = useViewportStore((state) => state.width);
  const isLarger = useViewportStore(({ width, height }) => size.width > width || size.height > height);
  const [selected, setSelected] = useState<string | null>(null);
  // While this is null, or names a node that is gone, the first box takes the Tab stop.
  const [reached, setReached] = useState<string | null>(null);
  const tones = useMemo(() => nodeTones(nodes, edges), [nodes, edges]);
  // Kept by memo, since a fresh object on each render would redraw whatever reads the context.
  const drawn = useMemo(() => ({ nodes, places }), [nodes, places]);
  // One box is reached with Tab, the others from there: nobody wants to pass hundreds.
  const inTabOrder = Math.max(
    0,
    nodes.findIndex(({ id }) => id === reached),
  );
  const boxes = useBoxes(nodes, (node, at) => ({
    place: places.get(node.id) ?? { x: 0, y: 0 },
    tone: tones.get(node.id) ?? "plain",
    isSelected: node.id === selected,
    isInTabOrder: at === inTabOrder,
  }));

  // The wheel listener is bound once, so it reads size and view through this ref; otherwise it
  // would keep those of the first render.
  const latest = useLatest({ size, view });
  useEffect(() => {
    const element = frame.current;
    // A wheel moves the drawing as far as it goes, and then the page.
    const onWheel = (event: WheelEvent) => {
      // With Ctrl held, which is also how browsers report a pinch on a touchpad, the event goes on
      // untouched.
      if (event.ctrlKey || !element) return;
      const { size, view } = latest.current;
      const { x, y, zoom } = view.getViewport();
      // The size is in canvas pixels and the frame in screen pixels, hence the zoom: a drawing 600
      // wide takes 300 at zoom 0.5.
      const next = {
        x: panWithin(x, event.deltaX, element.clientWidth, size.width * zoom),
        y: panWithin(y, event.deltaY, element.clientHeight, size.height * zoom),
        zoom,
      };
      if (next.x === x && next.y === y) return;
      event.preventDefault();
      event.stopPropagation();
      void view.setViewport(next);
    };
    // Without passive: false the browser would ignore preventDefault. Capture brings the event
    // here before handlers further inside, and stopPropagation then keeps it from them.
    element?.addEventListener("wheel", onWheel, { capture: true, passive: false });
    return () => element?.removeEventListener("wheel", onWheel, { capture: true });
  }, []);

  const atRest = useRef<ReturnType<typeof setTimeout>>(undefined);
  /** While it moves, the drawing is painted once and only shifted; at rest it is sharp in each size. */
  const shift = () => {
    // Each move starts the wait again, so the class goes after 200 ms without one.
    clearTimeout(atRest.current);
    frame.current?.classList.add("flow-moving");
    atRest.current = setTimeout(() => frame.current?.classList.remove("flow-moving"), REST_MS);
  };

  const takeChanges = (changes: NodeChangeset<GraphBoxNode>) => {
    // Edits build on one another in this variable, so several boxes moved together give one
    // onChange.
    let graph = { nodes, edges };
    for (const change of changes) {
      // A deselection clears the state just for the box that it names. When b is picked while a is
      // held, the two changes may come in either order and b stays selected.
      if (change.type === "select")
        setSelected((held) => (change.selected ? change.id : held === change.id ? null : held));
      if (change.type !== "position" || !change.position) continue;
      const before = places.get(change.id);
      // A box without a place passes the first test, so before.y is read only where before exists.
      // A change to the place that the box already has makes no edit.
      if (before?.x !== change.position.x || before.y !== change.position.y)
        graph = placeNode(graph, change.id, change.position.x, change.position.y);
    }
    // Compared by identity: after changes of selection alone this is still the array from the
    // props, and no edit is reported.
    if (graph.nodes !== nodes) onChange(graph.nodes, graph.edges);
  };

  const connect = (event: MouseEvent | TouchEvent, source: string | undefined) => {
    // A touch event has no coordinates of its own; those of the lifted finger are in
    // changedTouches.
    const pointer = "changedTouches" in event ? event.changedTouches[0] : event;
    if (!pointer || !source) return;
    const point = view.screenToFlowPosition({ x: pointer.clientX, y: pointer.clientY });
    // The boxes have no dot for incoming edges, so the whole box under the pointer counts as the
    // target.
    const target = nodeAt(nodes, places, point);
    const joined = target && connectNodes({ nodes, edges }, source, target.id);
    if (joined && joined.edges !== edges) onChange(joined.nodes, joined.edges);
  };

  /** The library would leave the keyboard nowhere. */
  const putDown = (event: KeyboardEvent) => {
    // With nothing selected, Escape passes on to whatever surrounds the drawing.
    if (event.key !== "Escape" || selected === null) return;
    event.stopPropagation();
    setSelected(null);
  };

  /** Arrow keys go from box to box; the one that is picked up with Enter they move. */
  const walk = (event: KeyboardEvent) => {
    const id = event.target instanceof HTMLElement ? event.target.dataset["id"] : undefined;
    // Focus on something that is no box, such as a zoom button, gives -1 here and the key is left
    // alone below.
    const at = nodes.findIndex((node) => node.id === id);
    const step = { ArrowRight: 1, ArrowDown: 1, ArrowLeft: -1, ArrowUp: -1 }[event.key];
    const next = nodes[at + (step ?? 0)];
    if (at < 0 || !step || id === selected) return;
    event.preventDefault();
    // Before the first box and after the last there is no next one: the key is still taken, but
    // focus stays. Ids are escaped since they may hold characters that mean something in a
    // selector.
    if (next) frame.current?.querySelector<HTMLElement>(`[data-id="${CSS.escape(next.id)}"]`)?.focus();
  };

  return (
    <DrawnContext value={drawn}>
      <ReactFlow
        ref={frame}
        aria-label="Flow graph canvas"
        onMove={shift}
        nodes={boxes}
        nodeTypes={NODE_TYPES}
        onNodesChange={takeChanges}
        onConnectEnd={(event, { fromNode }) => connect(event, fromNode?.id)}
        connectionLineComponent={PendingWire}
        connectionRadius={CONNECTION_RADIUS}
        connectOnClick={false}
        minZoom={0.1}
        translateExtent={[
          [0, 0],
          [Math.max(size.width, room || UNMEASURED), size.height],
        ]}
        // Where all of it fits, the frame grows instead.
        autoPanOnNodeDrag={isLarger}
        selectNodesOnDrag={false}
        nodeDragThreshold={0}
        deleteKeyCode={null}
        selectionKeyCode={null}
        multiSelectionKeyCode={null}
        zoomOnScroll={false}
        zoomOnDoubleClick={false}
        preventScrolling={false}
        onKeyDownCapture={putDown}
        onKeyDown={walk}
        onFocus={({ target }) => setReached(target.dataset["id"] ?? reached)}
        attributionPosition="bottom-right"
      >
        <GraphWires edges={edges} places={places} />
        <Panel position="bottom-left" className="flow-zoom">
          <IconButton icon={ZoomOut} size="sm" label="Zoom out" onClick={() => void view.zoomOut()} />
          <IconButton icon={ZoomIn} size="sm" label="Zoom in" onClick={() => void view.zoomIn()} />
          <IconButton icon={Maximize} size="sm" label="Show all" onClick={() => void view.fitView({ maxZoom: 1 })} />
        </Panel>
      </ReactFlow>
    </DrawnContext>
  );
}

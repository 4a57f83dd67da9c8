/*
 * Checks the geometry of the canvas, and the graph edits that it works with, on small graphs
 * written as strings. nodesOf makes a node of each letter and edgesOf an edge of each pair, so
 * "abc" with "ab" and "bc" is a chain of three.
 */
import { expect, test } from "vitest";
import type { FlowEdge, FlowNode } from "../../model";
import { addEdge, connectNodes, labelEdge, placeNode } from "../nodes/graph-edits";
import { canvasSize, nodeAt, nodeTones, wireBetween } from "./graph-shape";
import { placesOf } from "./layout-flow-graph";
import { panWithin } from "./pan-within";

const nodesOf = (ids: string): FlowNode[] => [...ids].map((id) => ({ id, type: "message" }));
const edgesOf = (...joined: string[]): FlowEdge[] =>
  joined.map(([source = "", target = ""]) => ({ id: source + target, source, target }));
/**
 * Left edges by layer and top edges by row, from the margin of 8: a layer takes 132 + 60 = 192, a
 * row 40 + 22 = 62.
 */
const [LAYERS, ROWS] = [
  [8, 200, 392, 584],
  [8, 70, 132],
];

test.each<[string, string, string[], Record<string, [layer: number, row: number]>]>([
  ["a chain", "abc", ["ab", "bc"], { a: [0, 0], b: [1, 0], c: [2, 0] }],
  ["a node after the last that leads to it", "abc", ["ab", "bc", "ac"], { a: [0, 0], b: [1, 0], c: [2, 0] }],
  ["nodes without edges", "ab", [], { a: [0, 0], b: [0, 1] }],
  ["a circle, which comes last", "rab", ["ra", "ab", "ba"], { r: [0, 0], a: [1, 0], b: [1, 1] }],
  ["nothing but a circle", "ab", ["ab", "ba"], { a: [0, 0], b: [0, 1] }],
  ["an edge to a node that is gone", "ab", ["ax", "xb"], { a: [0, 0], b: [0, 1] }],
])("lays out %s", (_name, ids, joined, expected) => {
  const places = placesOf(nodesOf(ids), edgesOf(...joined));
  const shown = Object.entries(expected).map(([id, [layer, row]]) => [id, { x: LAYERS[layer], y: ROWS[row] }]);
  expect(Object.fromEntries(places)).toEqual(Object.fromEntries(shown));
});

test("a box that was put to the corner stays there", () => {
  // Both coordinates come out as 1. placesOf takes a position of 0, 0 for one that nobody has set,
  // so a box in the corner must hold something else.
  const graph = placeNode({ nodes: nodesOf("ab"), edges: [] }, "b", -3.4, 0);
  const places = placesOf(graph.nodes, graph.edges);
  expect(places.get("b")).toEqual({ x: 1, y: 1 });
  // Box a reaches furthest, to 8 + 132 + 16 = 156 across and 8 + 40 + 16 = 64 down, so the least
  // size stands.
  expect(canvasSize(places)).toEqual({ width: 320, height: 160 });
  expect(nodeAt(graph.nodes, places, { x: 2, y: 2 })?.id).toBe("b");
  // Box b ends at 133 across and a at 140, so 141 is just outside both.
  expect(nodeAt(graph.nodes, places, { x: 141, y: 41 })).toBeUndefined();
});

test("boxes show where a run parts and where it meets", () => {
  // Node p has no edges and is a fork by its type alone.
  const tones = nodeTones([...nodesOf("abcd"), { id: "p", type: "parallel" }], edgesOf("ab", "ac", "bd", "cd"));
  expect(Object.fromEntries(tones)).toEqual({ a: "fork", b: "plain", c: "plain", d: "join", p: "fork" });
});

test("an arrow ends at the box that it points to", () => {
  // The middles are at 66 and 258. Half a box, 66, is hidden at each end, which leaves 132 to 192.
  const { from, to } = wireBetween({ x: 0, y: 0 }, { x: 192, y: 0 });
  expect([from, to]).toEqual([
    { x: 132, y: 20 },
    { x: 192, y: 20 },
  ]);
});

test("edges are joined once, and known by their place", () => {
  const start = { nodes: nodesOf("ab"), edges: edgesOf("ab") };
  expect(connectNodes(start, "a", "b").edges).toHaveLength(1);
  expect(connectNodes(start, "a", "a").edges).toHaveLength(1);
  expect(connectNodes(start, "b", "a").edges.at(-1)).toEqual({ id: "b-a", source: "b", target: "a" });

  const yes = { source: "a", target: "b", label: "yes" };
  // The new label leaves the id as it was, so the next "yes" edge repeats that id and just the
  // index tells the two apart.
  const relabelled = labelEdge(addEdge(start, yes), 1, "no");
  const twice = addEdge(relabelled, yes);
  expect(twice.edges.map(({ id, label }) => [id, label])).toEqual([
    ["ab", undefined],
    ["a-b-yes", "no"],
    ["a-b-yes", "yes"],
  ]);
  expect(labelEdge(twice, 1, "").edges[1]).toEqual({ id: "a-b-yes", source: "a", target: "b" });
});

test("the drawing moves as far as it goes, and not at all where it fits", () => {
  expect([panWithin(0, 50, 100, 120), panWithin(-20, 50, 100, 120), panWithin(0, 50, 100, 80)]).toEqual([-20, -20, 0]);
});

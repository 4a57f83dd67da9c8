/*
 * Tests the model from end to end: small helpers build nodes, edges and steps from compact text,
 * and the tests take them through storing, opening, reordering, checking and the wording of
 * refusals. The round trips turn steps into a graph with stepsToGraph, read it back with
 * graphToSteps or readSteps, and compare. One of them runs on flows that buildSteps makes up from
 * a seed, so the shape of a failing flow can be built again from the seed in the message.
 */
import { expect, test } from "vitest";
import type { FlowEdge, FlowNode } from "./flow";
import { flowErrorText } from "./flow-errors";
import { type FlowStep, newFlowStep } from "./flow-step";
import { graphToSteps, orderFlowNodes, readSteps } from "./graph-to-steps";
import { LINEAR_STEP_TYPES } from "./node-types";
import { deleteStep, moveStep } from "./step-order";
import { stepsToGraph } from "./steps-to-graph";
import { validateFlowGraph } from "./validate-flow-graph";
import { validateLinearFlow } from "./validate-linear-flow";

const node = (id: string, type = "message", data: Record<string, unknown> = {}): FlowNode => ({ id, type, data });
/**
 * Reads "if>a:yes" as an edge from if to a with the label yes. Without a colon the label key is
 * left out altogether.
 */
const edge = (joined: string): FlowEdge => {
  const [ends = "", label] = joined.split(":");
  const [source = "", target = ""] = ends.split(">");
  return { id: joined, source, target, ...(label && { label }) };
};
const edges = (...joined: string[]) => joined.map(edge);
const joinsOf = (list: readonly FlowEdge[]) =>
  list.map(({ source, target, label }) => `${source}>${target}${label ? `:${label}` : ""}`);
/**
 * The id comes from type and position, such as condition1, so it is the same in each run. The
 * fields go last and can override it.
 */
const step = (type: string, position: number, fields: Partial<FlowStep> = {}): FlowStep => ({
  ...newFlowStep(type, position),
  id: `${type}${position}`,
  ...fields,
});

/** Numbers that look random and are the same in each run. */
function dice(seed: number) {
  let state = seed;
  return (sides: number) => {
    // The product can pass 2^53 and lose its low digits, but it is rounded the same way each time.
    // From seed 1 the state becomes 1103527590, about 0.51 of the modulus, so a roll with 3 sides
    // gives 1.
    state = (state * 1103515245 + 12345) % 2147483648;
    return Math.floor((state / 2147483648) * sides);
  };
}

/** A flow as somebody may build it: steps added, moved, deleted, turned into others, and branches led elsewhere. */
function buildSteps(seed: number): readonly FlowStep[] {
  const roll = dice(seed);
  let steps: readonly FlowStep[] = [newFlowStep("start", 0)];
  const change = (at: number, fields: (step: FlowStep) => Partial<FlowStep>) => {
    steps = steps.map((held, position) => (position === at ? { ...held, ...fields(held) } : held));
  };
  const acts = [
    () => {
      steps = [...steps, newFlowStep(LINEAR_STEP_TYPES[roll(LINEAR_STEP_TYPES.length)] ?? "message", steps.length)];
    },
    () => {
      steps = moveStep(steps, roll(steps.length), roll(2) ? 1 : -1);
    },
    () => {
      if (steps.length > 1) steps = deleteStep(steps, roll(steps.length));
    },
    () => change(roll(steps.length), () => ({ type: LINEAR_STEP_TYPES[roll(LINEAR_STEP_TYPES.length)] ?? "end" })),
    () => {
      const target = roll(steps.length);
      const at = roll(steps.length);
      // No branch is led to its own step here. Steps of a type that doesn't branch may get
      // branches too; stepsToGraph passes over those.
      if (target !== at)
        change(at, ({ branches = [] }) => ({ branches: [...branches, { label: `${target}`, target }] }));
    },
  ];
  // Two rolls in three add a step and the third picks among the five acts, so flows tend to grow
  // long enough for moves and branches to matter.
  for (let count = 0; count < 24; count++) acts[roll(3) ? 0 : roll(acts.length)]?.();
  return steps;
}

test("a flow of any steps keeps its edges when it is stored and opened again", () => {
  for (let seed = 1; seed <= 400; seed++) {
    const steps = buildSteps(seed);
    const stored = stepsToGraph(steps);
    const opened = graphToSteps(stored.nodes, stored.edges, stored.entry_node_id);
    const again = stepsToGraph(opened.steps);
    expect(again.entry_node_id, `seed ${seed}`).toBe(stored.entry_node_id);
    // Edges are compared sorted and without their ids, so neither counts. The nodes below must
    // also match in order, position and data.
    expect(joinsOf(again.edges).sort(), `seed ${seed}`).toEqual(joinsOf(stored.edges).sort());
    expect(again.nodes, `seed ${seed}`).toEqual(stored.nodes);
  }
});

test("the two ways of a condition stay apart when a flow is opened and saved", () => {
  // Step 3 is an end, so the yes way stops there. A type that leads on would get an edge to step 4
  // and so join the no way.
  const steps = [
    step("start", 0),
    step("condition", 1, {
      branches: [
        { label: "yes", target: 2 },
        { label: "no", target: 4 },
      ],
    }),
    step("post_message", 2),
    step("end", 3),
    step("post_message", 4),
    step("end", 5),
  ];
  const stored = stepsToGraph(steps);
  const opened = readSteps(stored.nodes, stored.edges, stored.entry_node_id);
  expect(opened.complex).toBe(false);
  expect(stepsToGraph(opened.steps).edges).toEqual(stored.edges);
});

test.each<[string, string[], string, boolean]>([
  ["a chain", ["a>b", "b>c"], "abc", false],
  ["nodes without edges", [], "abc", false],
  ["a join", ["a>b", "a>c", "b>c"], "abc", true],
  ["a way back", ["a>b", "b>a"], "abc", true],
  ["a fan-out of a message", ["a>b", "a>c"], "abc", true],
  ["a chain stored in another order", ["a>c", "c>b"], "acb", false],
])("%s as steps", (_name, joined, order, complex) => {
  const nodes = [..."abc"].map((id) => node(id));
  const read = readSteps(nodes, edges(...joined), "a");
  expect([read.steps.map(({ id }) => id).join(""), read.complex]).toEqual([order, complex]);
});

test("two chains behind a condition can't be a list of steps unless each has an end", () => {
  const nodes = [node("if", "condition"), ..."abcd".split("").map((id) => node(id))];
  const joined = edges("if>a:yes", "if>c:no", "a>b", "c>d");
  // As a list, b would lead on to c, an edge that this graph lacks, because stepsToGraph joins a
  // message to the step after it. Here graphToSteps lets that pass and readSteps reports it.
  expect(graphToSteps(nodes, joined, "if").complex).toBe(false);
  expect(readSteps(nodes, joined, "if").complex).toBe(true);
});

test("an entry that is gone, and nodes that no edge reaches, lose nothing", () => {
  const nodes = [..."abcd"].map((id) => node(id));
  // The order starts at a since the entry isn't there, follows a>c, finds no node for c>x, and
  // then takes b and d as they are stored.
  expect(orderFlowNodes(nodes, edges("a>c", "c>x"), "gone").map(({ id }) => id)).toEqual(["a", "c", "b", "d"]);
});

test.each<[string, FlowNode, Record<string, unknown>]>([
  ["a method in small letters", node("n", "http_request", { method: "post" }), { method: "POST" }],
  [
    "an unknown way to share",
    node("n", "delegate", { context_sharing: "partial", max_depth: "4" }),
    { context_sharing: "none", max_depth: 3 },
  ],
  [
    "a branch that holds its test as a condition",
    node("n", "expression_branch", { condition: "a == b" }),
    { expression: "a == b" },
  ],
  ["an emptied description", node("n", "create_task", { description: "" }), { description: "" }],
  [
    "what only the graph knows",
    node("n", "parallel", { branches: [1], headers_text: "{" }),
    { branches: [1], headers_text: "{" },
  ],
])("%s goes through the steps and back", (_name, stored, kept) => {
  const { steps } = graphToSteps([stored], [], "n");
  // toMatchObject looks only at the listed keys, so the label added on storing doesn't matter. The
  // depth "4" is text, which reading passes over, so 3 is written.
  expect(stepsToGraph(steps).nodes[0]?.data).toMatchObject(kept);
});

test.each(["{", "[]", "null", "3", ""])("tool arguments %j are no object, and none are sent", (text) => {
  const [stored] = stepsToGraph([step("tool_call", 0, { tool_args_text: text })]).nodes;
  expect(stored?.data?.["tool_args"]).toEqual({});
});

test("moved and deleted steps keep their branches", () => {
  const flow = (...targets: number[]) => [
    ...[0, 1, 2].map((position) => step("message", position)),
    step("condition", 3, { branches: targets.map((target) => ({ label: `${target}`, target })) }),
  ];
  const targetsOf = (steps: readonly FlowStep[]) =>
    steps.flatMap(({ branches = [] }) => branches.map(({ target }) => target));
  // Steps 1 and 0 change places, so targets 0 and 1 are swapped while 2 stays.
  expect(targetsOf(moveStep(flow(0, 1, 2), 1, -1))).toEqual([1, 0, 2]);
  // Target 1 is deleted and the step after it takes its position, while target 2 moves down to
  // that same 1.
  expect(targetsOf(deleteStep(flow(0, 1, 2), 1))).toEqual([0, 1, 1]);
  // What led to the deleted step never leads back to the step that asks.
  expect(targetsOf(deleteStep(flow(2), 2))).toEqual([3]);
  expect(moveStep(flow(), 0, -1)).toEqual(flow().map((held, at) => ({ ...held, id: flow()[at]?.id })));
});

const filled = { label: "x" };
// Labels are trimmed and compared in lower case, so "yes " repeats "Yes". Blank headers pass as an
// object without fields, and a missing depth passes because 3 is stored for it.
test.each<[Partial<FlowStep> & { type: string }, string[]]>([
  [{ type: "start", label: "" }, ["Step 1 (start): label is required."]],
  [
    {
      type: "condition",
      ...filled,
      condition: "c",
      branches: ["Yes", " ", "yes "].map((label) => ({ label, target: 1 })),
    },
    [
      "Step 1 (x): every branch needs a non-empty label.",
      'Step 1 (x): branch label "yes" is duplicated — labels must be unique.',
    ],
  ],
  [{ type: "http_request", ...filled, url: "u", headers_text: "[]" }, ["Step 1 (x): headers must be a JSON object."]],
  [{ type: "http_request", ...filled, url: "u", headers_text: "  " }, []],
  [
    { type: "delegate", ...filled, child_agent_id: "a", max_depth: 2.5 },
    ["Step 1 (x): max depth must be a positive integer."],
  ],
  [{ type: "delegate", ...filled, child_agent_id: "a" }, []],
  [{ type: "tool_call", ...filled, tool_name: "t", tool_args_text: "{" }, ["Step 1 (x): tool args is not valid JSON."]],
])("steps are checked before they are saved: %j", (fields, texts) => {
  expect(validateLinearFlow([{ id: "s", label: "", ...fields }])).toEqual(texts);
});

// Case doesn't count in labels, so Yes serves as met, and a, A, a are one repeated label that is
// named once. An empty expression doesn't fall back to the condition; a missing one does.
test.each<[FlowNode, string[], string[]]>([
  [node("n", "parallel"), [], [`type "parallel" can't run in DAG mode — use linear mode for the parallel node.`]],
  [node("n", "evaluate_goal", { goal: "g" }), ["n>a:Yes", "n>b:No"], []],
  [
    node("n", "evaluate_goal", { goal: "g" }),
    ["n>a:met", "n>b:met"],
    [
      `evaluate_goal needs a "not-met" out-edge (wire it back to retry).`,
      "duplicate edge labels (met) — must be unique.",
    ],
  ],
  [
    node("n", "condition", { condition: "c" }),
    ["n>a:a", "n>b:A", "n>c:a"],
    ["duplicate edge labels (a) — must be unique."],
  ],
  [
    node("n", "expression_branch", { expression: "", condition: "c" }),
    ["n>a:true"],
    ["branch needs a condition expression."],
  ],
  [node("n", "expression_branch", { condition: "c" }), ["n>a:true"], []],
  [node("n", "http_request"), [], []],
])("nodes are checked before they are saved: %j", (checked, joined, texts) => {
  expect(validateFlowGraph([checked], edges(...joined))).toEqual(texts.map((text) => `Node "n": ${text}`));
});

// Entries that aren't text are dropped. Details without an error or a message aren't shown; the
// status is given instead.
test.each<[unknown, string]>([
  [null, "Save failed (HTTP 500)"],
  [{ error: "Broken", validation: { errors: ["a", 3, "b"] } }, "Broken: a; b"],
  [{ message: "Busy", details: ["x"] }, "Busy: x"],
  [{ details: ["x"] }, "Save failed (HTTP 500)"],
])("the engine's refusal %j reads %j", (body, text) => {
  expect(flowErrorText({ status: 500, body }, "Save failed")).toBe(text);
});

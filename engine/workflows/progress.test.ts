/*
 * Walks small workflows, drawn as strings of arrows, through the functions that move a run along,
 * with no engine and no agent. `bodyOf` turns a drawing into a workflow body, `walk` takes its
 * steps wave by wave with verdicts from a table, and the resulting order is compared. The other
 * tests pin down how expressions are recognised and judged, that an endless loop is stopped, and
 * that huge input is read within a time limit.
 */
import { workedMs } from "@shared/worked-ms";
import { expect, test } from "vitest";
import { holds, isTest } from "./expression";
import type { FlowBody } from "./flow";
import { beginning, courseOf, givenTo, leave, readySteps, turnBack } from "./progress";
import { isFollowed } from "./verdict";

/**
 * `ab:Yes` is an arrow from a to b labelled Yes. The arrows share one id, so a walk comes out
 * right only if they are told apart by their place in the list.
 */
const bodyOf = (arrows: string, max_iterations: number | null = null): FlowBody => {
  const edges = arrows.split(" ").map((arrow) => {
    const [, source = "", target = "", label] = /^(\w)(\w)(?::(.+))?$/.exec(arrow) ?? [];
    return { id: "same", source, target, label };
  });
  const ids = [...new Set(edges.flatMap(({ source, target }) => [source, target]))];
  const nodes = ids.map((id) => ({ id, type: "message", position: { x: 0, y: 0 }, data: {} }));
  return { nodes, edges, entry_node_id: "a", execution_mode: "dag", max_iterations };
};

/** Takes all steps that are ready at a time, and tells which they were. */
function walk(body: FlowBody, verdicts: { [node: string]: (boolean | string)[] } = {}): string {
  const course = courseOf(body);
  const progress = beginning(course, "in");
  const taken: string[] = [];
  // The inner loop has to run dry before `turnBack` is asked, since a return erases what lies
  // behind its target and must not overtake steps that are still ready.
  do
    for (let ready = readySteps(course, progress); ready.length; ready = readySteps(course, progress)) {
      taken.push(ready.join("+"));
      for (const id of ready) {
        // Each visit uses up one verdict: `c: [false, false, true]` sends c back twice and lets it
        // go on the third time. With none left, all arrows are followed.
        const verdict = verdicts[id]?.shift();
        const all = course.from.get(id) ?? [];
        const given = givenTo(course, progress, id);
        leave(course, progress, id, `${given}${id}`, (way) => verdict === undefined || isFollowed(way, all, verdict));
      }
    }
  while (turnBack(course, progress, body));
  return taken.join(" ");
}

test.each([
  ["what joins waits for all", "ab ac bd cd ce ef fd", {}, "a b+c e f d"],
  ["a branch that is not taken holds nothing up", "ab:Yes ac:no bd cd de", { a: [true] }, "a b d e"],
  ["both branches may lead to the same step", "ab:yes ab:no bc", { a: [false] }, "a b c"],
  ["without a fitting branch it ends", "ab:true bc", { a: [false] }, "a"],
  ["a branch by its name", "ab:Frost ac:Hail", { a: ["hail"] }, "a c"],
  [
    "a loop begins again, with all behind it",
    "ab bc ca:not-met cd:met de",
    { c: [false, false, true] },
    "a b c a b c a b c d e",
  ],
  ["what runs beside a loop is awaited", "ab ac ba:no bd:yes cd", { b: [false, true] }, "a b+c a b+c d"],
  ["an arrow to itself", "ab bb:false bc:true", { b: [false, true] }, "a b b c"],
])("%s", (_, arrows, verdicts, steps) => {
  expect(walk(bodyOf(arrows), verdicts)).toBe(steps);
});

test.each([
  ["{{last_output}} = yes", false],
  ["{{last_output}}=yes", false],
  ["{{last_output}} contain yes", false],
  ["{{last_output}} contains yes", true],
  ["{{ last_output }}", true],
  ["'yes and no'", true],
])("%s compares something: %s", (expression, isOne) => {
  expect(isTest(expression)).toBe(isOne);
});

test("a loop that never ends is ended", () => {
  // Without verdicts the arrow back is taken on each visit to b; the fourth return exceeds the
  // limit of 3 and throws.
  expect(() => walk(bodyOf("ab ba", 3))).toThrow("3 times");
});

test("no workflow is so large that reading it keeps everybody waiting", () => {
  const begun = workedMs();
  const body = bodyOf("ab");
  const edges = Array.from({ length: 150_000 }, () => ({ id: "same", source: "a", target: "b" }));
  expect(courseOf({ ...body, edges }).into.get("b")).toHaveLength(150_000);
  expect(holds("{{".repeat(1_000_000), {})).toBe(true);
  expect(workedMs() - begun).toBeLessThan(10_000);
});

test.each([
  ["{{last_output}} contains yes", true],
  ['{{last_output}} == "yes, do it"', true],
  ["{{last_output}} not contains 'YES'", false],
  ["{{http_status_step-1}} >= 200", true],
  ["{{http_status_step-1}} == 0200.0", true],
  ["{{odd}} == x", false],
  ["{{missing}} is empty", true],
  ["{{odd}} is not empty", true],
  ["{{last_output}} startswith Yes", true],
  ["{{last_output}}", true],
  ["no", false],
])("%s: %s", (expression, isTrue) => {
  // `odd` is itself full of operators. `{{odd}} == x` must still be false: the value is compared
  // as a whole, not read as part of the expression.
  const values = { last_output: "Yes, do it", "http_status_step-1": "200", odd: "x == x or contains" };
  expect(holds(expression, values)).toBe(isTrue);
});

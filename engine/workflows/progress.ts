import type { FlowBody, FlowEdge } from "./flow";

/** An arrow by its place in the list; ids may repeat. */
interface Way extends FlowEdge {
  index: number;
  /** Leads back to a step from which it was reached. */
  isBack: boolean;
}

/** A workflow as it is walked: only what can be reached from its first step. */
export interface Course {
  entry: string | null;
  from: Map<string, Way[]>;
  /** Without those that lead back. */
  into: Map<string, Way[]>;
}

export interface StepState {
  state: "running" | "done" | "skipped";
  /** Also the id of its entry in the run's record. */
  id: string;
  /** What it left for the next. */
  output?: string;
  /** What it wants to know, while it waits for somebody. */
  question?: string;
  /** Where it asked: replies to this message are answers. */
  message_id?: string;
  /** Whether agents may answer, too. */
  is_for_agents?: boolean;
  asked_at?: string;
  answer?: string;
}

/** How far a run has come; whole enough to go on from after a restart. */
export interface Progress {
  steps: { [node: string]: StepState };
  /** By the place of the arrow. */
  ways: { [index: number]: "taken" | "skipped" };
  /** Steps that begin whatever leads to them, with what they are given. */
  entered: { [node: string]: string };
  /** Arrows back that were taken. They are followed once everything else stands still. */
  returns: number[];
  rounds: number;
  /** A person goes on from here: nothing more begins. */
  isHandedOver?: boolean;
}

const usualRounds = 50;

export function courseOf({ nodes, edges, entry_node_id }: FlowBody): Course {
  const known = new Set(nodes.map(({ id }) => id));
  const entry =
    (entry_node_id && known.has(entry_node_id) ? entry_node_id : nodes.find(({ type }) => type === "start")?.id) ??
    nodes[0]?.id ??
    null;
  const from = new Map<string, Way[]>();
  for (const [index, edge] of edges.entries())
    if (known.has(edge.source) && known.has(edge.target)) {
      const ways = from.get(edge.source) ?? [];
      from.set(edge.source, ways);
      ways.push({ ...edge, index, isBack: false });
    }
  const into = new Map<string, Way[]>();
  // A walk without recursion: a chain may be longer than the stack is deep.
  const open = new Set<string>();
  const seen = new Set<string>();
  const path: { id: string; next: number }[] = [];
  const enter = (id: string) => {
    seen.add(id);
    open.add(id);
    path.push({ id, next: 0 });
  };
  if (entry) enter(entry);
  for (let here = path.at(-1); here; here = path.at(-1)) {
    const way = from.get(here.id)?.[here.next++];
    if (!way) {
      open.delete(here.id);
      path.pop();
      continue;
    }
    way.isBack = open.has(way.target);
    if (!way.isBack) {
      const ways = into.get(way.target) ?? [];
      into.set(way.target, ways);
      ways.push(way);
    }
    if (!seen.has(way.target)) enter(way.target);
  }
  for (const id of from.keys()) if (!seen.has(id)) from.delete(id);
  return { entry, from, into };
}

export const beginning = ({ entry }: Course, input: string): Progress => ({
  steps: {},
  ways: {},
  entered: entry ? { [entry]: input } : {},
  returns: [],
  rounds: 0,
});

/** Steps that can begin now: every arrow to them is decided, and at least one was taken. */
export function readySteps({ into, entry }: Course, { steps, ways, entered }: Progress): string[] {
  const isReady = (id: string, arrows: Way[]) =>
    entered[id] !== undefined ||
    (arrows.every(({ index }) => ways[index]) && arrows.some(({ index }) => ways[index] === "taken"));
  const ready = [...into].flatMap(([id, arrows]) => (!steps[id] && isReady(id, arrows) ? id : []));
  return entry && !steps[entry] ? [entry, ...ready] : ready;
}

/** What a step finds as the last output: that of the step before it, or of all that lead to it. */
export function givenTo({ into }: Course, { steps, ways, entered }: Progress, id: string): string {
  const taken = into.get(id)?.filter(({ index }) => ways[index] === "taken") ?? [];
  const outputs = taken.map(({ source }) => steps[source]?.output ?? "");
  return entered[id] ?? [...new Set(outputs)].filter(Boolean).join("\n\n");
}

/** Writes down that a step is done, and which arrows lead on. */
export function leave(
  course: Course,
  progress: Progress,
  id: string,
  output: string,
  isFollowed: (way: Way) => boolean,
) {
  const { steps, ways, returns } = progress;
  steps[id] = { state: "done", id: steps[id]?.id ?? id, output };
  delete progress.entered[id];
  const out = course.from.get(id) ?? [];
  const back = out.filter((way) => way.isBack && isFollowed(way));
  returns.push(...back.map(({ index }) => index));
  for (const way of out) {
    if (way.isBack) continue;
    if (isFollowed(way)) ways[way.index] = "taken";
    // Undecided as long as the run comes this way again.
    else if (!back.length) ways[way.index] = "skipped";
  }
  skipDeadEnds(course, progress);
}

function skipDeadEnds({ into, from }: Course, { steps, ways, entered }: Progress): void {
  for (let isChanged = true; isChanged; ) {
    isChanged = false;
    for (const [id, arrows] of into) {
      if (steps[id] || entered[id] !== undefined || !arrows.every(({ index }) => ways[index] === "skipped")) continue;
      steps[id] = { state: "skipped", id };
      for (const { index, isBack } of from.get(id) ?? []) if (!isBack) ways[index] = "skipped";
      isChanged = true;
    }
  }
}

/**
 * Begins the next round of a loop, once nothing else can go on: all that lies behind the step to which the run returns
 * is to be done again. Answers false when there is none.
 */
export function turnBack(course: Course, progress: Progress, { edges, max_iterations }: FlowBody): boolean {
  const index = progress.returns.shift();
  const way = index === undefined ? undefined : edges[index];
  if (!way) return false;
  const most = max_iterations ?? usualRounds;
  if (++progress.rounds > most) throw new Error(`It went back ${most} times and did not come to an end.`);
  const given = progress.steps[way.source]?.output ?? "";
  const again = [way.target];
  for (const id of again) {
    delete progress.steps[id];
    for (const { index, isBack, target } of course.from.get(id) ?? []) {
      delete progress.ways[index];
      if (!isBack && !again.includes(target)) again.push(target);
    }
  }
  progress.entered[way.target] = given;
  // Others may have come from steps that are to be done again.
  progress.returns = progress.returns.filter((other) => progress.steps[edges[other]?.source ?? ""]?.state === "done");
  return true;
}

import type { LiveRun } from "../agents/live-run";
import type { Engine } from "../engine";
import type { Agent } from "../people/agents";
import type { Phase } from "../runs/run";
import { fillTemplate, roomForValues } from "../tools/fill-template";
import { type FlowNode, type NodeData, textIn } from "./flow";
import type { FlowRun } from "./flow-run";

export interface StepContext {
  engine: Engine;
  run: FlowRun;
  live: LiveRun;
  /** The agent to whom the workflow belongs. */
  agent: Agent;
  node: FlowNode;
  /** Names the step in the run's record, also when it is taken up again. */
  stepId: string;
  /** What its templates can name. */
  values: { last_output: string; user_message: string; [name: string]: string };
  /** The names of the branches that lead on. */
  branches: string[];
  /** Waits until somebody answers, here or in the thread of the message that `post` makes of the question. */
  waitForAnswer(question: string, post?: () => string): Promise<string>;
}

export interface Outcome {
  output: string;
  /** For later steps, by name. */
  values?: { [name: string]: string };
  /** Decides which branch is followed; without it all are. */
  verdict?: string | boolean;
  /** Nothing comes after it: a person goes on. */
  isHandoff?: boolean;
}

/** Marks a message whose thread is for answers. */
export const asking = { is_question: true };

type Result = Outcome | (() => Outcome);

export interface StepKind {
  /** What is answered as a function is done in the write that ends the step: all of it happens once, or nothing. */
  perform(context: StepContext): Result | Promise<Result>;
  /** What the run's record counts it as; writing, unless it says so. */
  phase?: Phase;
  /** Writes its own entry into the run's record. */
  isRecorded?: boolean;
  /** Whether it may be done again when the engine was stopped and nobody knows what came of it. */
  mayRepeat?(data: NodeData): boolean;
}

/** A text of the step, with its variables filled in. */
export const fill = ({ node, values }: StepContext, name: string): string =>
  fillTemplate(textIn(node.data, name), values);

/** Fills the templates in whatever a tool is given. */
export function fillAll(value: unknown, values: object, room = roomForValues()): unknown {
  if (typeof value === "string") return fillTemplate(value, values, undefined, room);
  if (Array.isArray(value)) return value.map((one) => fillAll(one, values, room));
  if (typeof value !== "object" || value === null) return value;
  return Object.fromEntries(Object.entries(value).map(([name, one]) => [name, fillAll(one, values, room)]));
}

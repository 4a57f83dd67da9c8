import type { ArtifactKind } from "../files/artifacts";
import type { HostFailure } from "../hosting/host-failure";
import type { Agent } from "../people/agents";

/**
 * What answers in an agent's name. The built-in one needs nothing but this program; another may drive a tool that is
 * installed on this machine. It knows nothing of channels or streams: whatever it does goes through the stage.
 */
export interface AgentMind {
  /** Returns when the turn is done. What it throws is told to the people as the reason for the failure. */
  answer(turn: Turn, stage: Stage): Promise<void>;
}

/** What an agent is told of the place where it works. */
export interface Briefing {
  /** What the project or channel asks for. */
  instructions?: string;
  /** What is remembered there: facts, not instructions. */
  memory?: string;
}

export interface Said {
  author: string;
  text: string;
}

/** What may be long is read when it is wanted: a turn may wait for an hour, and for hundreds of megabytes there is no room. */
export interface Turn {
  agent: Agent;
  occasion: Occasion;
  /** What was said before in the same place, oldest first; the message that set the turn off is not among it. */
  history?: () => Said[];
  briefing?: () => Briefing;
  /** The person's, one by one. */
  files?: () => AsyncIterable<{ name: string; text: string }>;
  /** What they are looking at. */
  view?: string;
  /** Several steps without asking back, or a plan before the work; one answer without it. */
  mode?: "autonomous" | "plan_execute";
  /** What has to be reached before the agent may rest. */
  goal?: string;
  /** Other agents whom the person wants to hear. */
  named?: Agent[];
}

/** What set the turn off. The last two come up when an earlier turn could not wait for its answer. */
export type Occasion =
  | { kind: "message"; author: string; text: string }
  /** A part of somebody's mission. What the stage has answered before it answers again, should the work begin anew. */
  | {
      kind: "task";
      author: string;
      title: string;
      description: string;
      criteria: string[];
      constraints: string[];
      /** People follow it step by step, and can pause it. */
      isFollowed?: boolean;
    }
  | { kind: "form"; author: string; blockId: string; values: Record<string, string> }
  | { kind: "answer"; question: Question; answer: Answer }
  | { kind: "decision"; toolName: string; outcome: ToolOutcome };

export interface Stage {
  /** Raised when a person stops the turn. */
  signal: AbortSignal;
  step(step: number, of: number): void;
  /** The next piece of what goes through the agent's head, where the place shows it. */
  think(text: string): void;
  /** The next piece of the reply. */
  write(text: string): void;
  /** Cards, tables and charts that take the place of the reply's text where they can be drawn. */
  show(blocks: object[]): void;
  /** Runs one of the engine's tools, after asking a person where the tool wants that. */
  callTool(toolName: string, args: Record<string, unknown>): Promise<ToolOutcome>;
  /** Tells of a tool that the mind runs by itself; the answered function tells of its end. */
  reportTool(toolName: string, args: Record<string, unknown>): (result: unknown, isError?: boolean) => void;
  /** Waits until somebody answers. */
  ask(question: Question): Promise<Answer>;
  /** A coding agent's question before it runs something on a computer. */
  requestPermission(toolName: string, description: string): Promise<boolean>;
  /** Keeps a file that the run made; answers its id, for links such as `artifact:<id>`. */
  saveFile(file: { title: string; kind: ArtifactKind; content: string }): string;
  /** Work in several steps that people can watch, pause and cancel. */
  runSession(session: SessionPlan): Promise<"completed" | "cancelled">;
  /** What an orchestrator reports beside its words: its plan, and what came of each step. Only conversations have it. */
  note?(report: { kind: string; [field: string]: unknown }): void;
  /** Names the conversation to a machine that remembers it; null when nothing of it is kept. */
  thread?(): { channelId: string; parentId: string | null } | null;
  /** How far the machine is that answers in the agent's name. Only conversations show it. */
  hostNews?(state: "queued" | "running"): void;
  /** Lets the person go on while the work does; its reply comes later. */
  leave?(reason: HostFailure): void;
  /** What people have told the agent since it began; each thing once. */
  heard?(): string[];
  /** Takes as long as a thought of that many milliseconds takes at this engine's speed. */
  pause(ms: number): Promise<void>;
}

export interface ToolOutcome {
  approved: boolean;
  result: unknown;
  isError: boolean;
}

export interface Choice {
  value: string;
  label: string;
  description?: string;
}

export interface Question {
  title: string;
  type: "choice" | "confirm" | "text_input";
  description?: string;
  options?: Choice[];
  allow_custom?: boolean;
  placeholder?: string;
  skippable?: boolean;
  /** Up to four; they take the place of the single question. */
  questions?: {
    key: string;
    title: string;
    type: "choice" | "text_input";
    options?: Choice[];
    placeholder?: string;
  }[];
}

export type Answer =
  { kind: "value"; value: string } | { kind: "answers"; answers: Record<string, string | null> } | { kind: "skipped" };

export interface SessionStep {
  title: string;
  description?: string;
  /** What is seen of it while it is under way. */
  progress?: string;
  /** What has come of it. */
  output?: string;
  ms: number;
  /** Does the step and tells what has come of it; without it the step only takes its time. */
  work?(): Promise<string>;
}

export interface SessionPlan {
  title: string;
  description?: string;
  steps: SessionStep[];
  result: string | (() => string);
}

/** Takes a step of a session; gives what has come of it. */
export async function takeStep(stage: Pick<Stage, "pause">, step: SessionStep): Promise<string | undefined> {
  await stage.pause(step.ms);
  return step.work ? step.work() : step.output;
}

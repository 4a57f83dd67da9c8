/*
 * Holds, for each task, how far a request for a run has come, in a store outside the components.
 * Functions read and write it directly, and components subscribe through the hook. Each write puts
 * in a new map, and a task without an entry counts as idle.
 */
import { createUserStore } from "@core";
import { useStore } from "zustand";

export interface CodingAgentChoice {
  id: string;
  name: string;
  repo?: string;
  runtime?: string;
}

export interface DispatchError {
  code: string;
  message: string;
}

/** How far the wish for a run on a task has come. */
export type DispatchState =
  | { kind: "idle" }
  | { kind: "loading" }
  | { kind: "picking"; agents: CodingAgentChoice[] }
  | { kind: "confirming"; agent: CodingAgentChoice; agents: CodingAgentChoice[] }
  | { kind: "posting"; agent: CodingAgentChoice }
  | {
      kind: "pending";
      agent: CodingAgentChoice;
      /**
       * Milliseconds since the epoch, taken once the comment is posted; the timeout is counted
       * from here.
       */
      since: number;
      /** The runs that were there before. */
      baselineRunIds: readonly string[];
      commentId: string;
      commentCreatedAt?: string;
    }
  | { kind: "started"; agent: CodingAgentChoice; runId: string }
  | { kind: "queued"; agent: CodingAgentChoice; note: string }
  | { kind: "error"; error: DispatchError; agent?: CodingAgentChoice };

export type PendingDispatch = Extract<DispatchState, { kind: "pending" }>;

/**
 * One shared object, so that reading an idle task twice gives the same reference.
 */
const IDLE: DispatchState = { kind: "idle" };

/** By the task's id. It outlives the pane that began it. */
const states = createUserStore<ReadonlyMap<string, DispatchState>>(() => new Map());

export const readDispatchState = (taskId: string): DispatchState => states.getState().get(taskId) ?? IDLE;

/**
 * The map is copied because zustand compares by reference and would not notice a change inside the
 * old one. Idle removes the entry, so finished tasks do not pile up once dismissed.
 */
export function writeDispatchState(taskId: string, state: DispatchState): void {
  const next = new Map(states.getState());
  if (state.kind === "idle") next.delete(taskId);
  else next.set(taskId, state);
  // `true` replaces the state. A merge would copy a Map's own properties into a plain object and
  // lose its entries.
  states.setState(next, true);
}

export const useDispatchState = (taskId: string): DispatchState => useStore(states).get(taskId) ?? IDLE;

export const isDispatchBusy = ({ kind }: DispatchState): boolean => kind === "posting" || kind === "pending";

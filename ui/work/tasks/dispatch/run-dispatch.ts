/*
 * Takes a task from the wish for a run to its outcome, step by step through the shared dispatch
 * state. Loading leads to picking, picking to confirming, and confirming to a posted comment and a
 * pending state, which polling then resolves. Each step first checks the stored state, so a call
 * that comes out of turn does nothing. Where a step waits for an answer that the user may have
 * called off, it compares the stored object itself, not only its kind.
 */
import { textOf } from "@core";
import {
  type CrewlineAgent,
  type CrewlineRun,
  isAssignableAgent,
  isPerson,
  isRepoRuntime,
  listCrewlineAgents,
  listCrewlineTaskComments,
  listCrewlineTaskRuns,
  postCrewlineComment,
} from "../../../crewline";
import { formatAgentMention } from "../comments/mentions";
import { detectRunStart } from "./detect-run-start";
import { classifyRunStartError, dispatchError } from "./dispatch-errors";
import { type CodingAgentChoice, isDispatchBusy, readDispatchState, writeDispatchState } from "./dispatch-state";

export const codingRunRequestText = (agent: CodingAgentChoice): string =>
  `${formatAgentMention(agent)} Please start a coding run on this task, following its description and definition of done.`;

/**
 * Keeps assignable agents with a repo runtime that are not persons, sorted by name. Only an
 * explicit `dispatchable: false` excludes one; a missing flag does not.
 */
export const codingAgentChoices = (agents: readonly CrewlineAgent[]): CodingAgentChoice[] =>
  agents
    .filter(
      (agent) =>
        isAssignableAgent(agent) && agent.dispatchable !== false && !isPerson(agent) && isRepoRuntime(agent.runtime),
    )
    .map(({ id, name, runtime, metadata }) => ({
      id,
      name,
      repo: textOf(textOf(metadata["repo"])?.trim()),
      runtime: runtime ?? undefined,
    }))
    .sort((one, other) => one.name.localeCompare(other.name));

/** Offers the agents that could do it. */
export async function beginRunDispatch(taskId: string): Promise<void> {
  if (isDispatchBusy(readDispatchState(taskId))) return;
  // This very object marks the attempt. If the user cancels and starts again, the store holds
  // another "loading" object, and the older answer is dropped although the kind is equal.
  const loading = { kind: "loading" } as const;
  writeDispatchState(taskId, loading);
  // Called off meanwhile, it stays so.
  const isCurrent = () => readDispatchState(taskId) === loading;
  try {
    const agents = codingAgentChoices(await listCrewlineAgents());
    if (!isCurrent()) return;
    writeDispatchState(
      taskId,
      agents.length ? { kind: "picking", agents } : { kind: "error", error: dispatchError("no_agent") },
    );
  } catch (failure) {
    // A failure of an attempt that was called off must not bring up an error either.
    if (isCurrent()) writeDispatchState(taskId, { kind: "error", error: classifyRunStartError(failure) });
  }
}

export function pickRunAgent(taskId: string, agent: CodingAgentChoice): void {
  const state = readDispatchState(taskId);
  if (state.kind === "picking") writeDispatchState(taskId, { kind: "confirming", agent, agents: state.agents });
}

/** Asks for the run as anybody could: by a comment that names the agent. */
export async function startCodingRun(taskId: string): Promise<void> {
  const state = readDispatchState(taskId);
  if (state.kind !== "confirming") return;
  const { agent } = state;
  // Written before the first await, so a second click no longer finds "confirming" and cannot post
  // a second comment.
  writeDispatchState(taskId, { kind: "posting", agent });
  try {
    // Has to be read before the comment is posted: a run that the comment starts would otherwise
    // land in the baseline and never count as new. If this read fails, nothing is posted.
    const baselineRunIds = (await listCrewlineTaskRuns(taskId)).map(({ id }) => id);
    const { id: commentId, createdAt } = await postCrewlineComment(taskId, codingRunRequestText(agent));
    writeDispatchState(taskId, {
      ...{ kind: "pending", agent, since: Date.now(), baselineRunIds, commentId },
      commentCreatedAt: createdAt,
    });
  } catch (failure) {
    writeDispatchState(taskId, { kind: "error", error: classifyRunStartError(failure), agent });
  }
}

/** Looks once whether something came of the request. */
export async function pollRunDispatch(taskId: string, onRuns: (runs: CrewlineRun[]) => void): Promise<void> {
  const pending = readDispatchState(taskId);
  if (pending.kind !== "pending") return;
  // A failed read does not end the wait. Failed runs become null, to be told apart from a task
  // without runs, and failed comments an empty list, so the timeout can still be reached.
  const [runs, comments] = await Promise.all([
    listCrewlineTaskRuns(taskId).catch(() => null),
    listCrewlineTaskComments(taskId).catch(() => []),
  ]);
  const outcome = detectRunStart(pending, runs ?? [], comments, Date.now());
  // The state may have changed during the reads; only the request that this look began with may be
  // settled by it.
  if (!outcome || readDispatchState(taskId) !== pending) return;
  if (runs) onRuns(runs);
  writeDispatchState(taskId, outcome);
}

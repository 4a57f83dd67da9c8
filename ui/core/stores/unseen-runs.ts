import { useStore } from "zustand";
import { createUserStore, localStore, readStoredJson, readStoredTexts, writeStoredJson } from "../session";
import { type ExecutionSummary, isRunFailed, isRunTerminal, isRunWaiting } from "./run-status";

/** Runs that have ended since the administrator last looked at the list. */
export interface UnseenRunsState {
  count: number;
  /** Whether the newest of them failed. */
  failed: boolean;
}

export interface RunNoticeCandidates {
  waiting: ExecutionSummary[];
  started: ExecutionSummary[];
}

const SEEN_AT_KEY = "qor:runsSeenAt";
const WAIT_NOTIFIED_KEY = "qor:runsWaitNotified";
const MOST_NOTICES = 3;
const MOST_WAIT_KEYS = 300;
const MOST_MET = 500;
/** Older than every run: what an engine without runs leaves as the mark. */
const BEFORE_ALL_RUNS = "1970-01-01T00:00:00.000Z";

const NONE: UnseenRunsState = { count: 0, failed: false };

const unseen = createUserStore(() => NONE);
let metRuns: string[] = [];
let isFirstPoll = true;
let announcedWaits: string[] | null = null;

function setUnseen(next: UnseenRunsState): void {
  const { count, failed } = unseen.getState();
  if (next.count !== count || next.failed !== failed) unseen.setState(next);
}

export const subscribeUnseenRuns = (listener: () => void): (() => void) =>
  unseen.subscribe(() => {
    try {
      listener();
    } catch {
      // Nobody is kept from the news by another's fault.
    }
  });

export const useUnseenRuns = (): UnseenRunsState => useStore(unseen);

/** The administrator has seen the runs up to this one. */
export function markRunsSeen(createdAt: string): void {
  if (!createdAt) return;
  if (createdAt > (localStore.get(SEEN_AT_KEY) ?? "")) localStore.set(SEEN_AT_KEY, createdAt);
  setUnseen(NONE);
}

const newestFirst = (runs: readonly ExecutionSummary[]) =>
  runs.toSorted((one, other) => (one.created_at < other.created_at ? 1 : one.created_at > other.created_at ? -1 : 0));

export function computeUnseenRuns(runs: readonly ExecutionSummary[], seenAt: string): UnseenRunsState {
  const unseen = newestFirst(runs.filter((run) => isRunTerminal(run) && run.created_at > seenAt));
  const [newest] = unseen;
  return newest ? { count: unseen.length, failed: isRunFailed(newest) } : NONE;
}

/** Gives the runs that have begun to wait since the last call. One that waits for something else counts anew. */
export function recordWaitingRuns(runs: readonly ExecutionSummary[], seedOnly: boolean): ExecutionSummary[] {
  const isStored = Array.isArray(readStoredJson(WAIT_NOTIFIED_KEY));
  const seeds = seedOnly || (announcedWaits === null && !isStored);
  const known = announcedWaits ?? readStoredTexts(WAIT_NOTIFIED_KEY);
  const keyOf = ({ id, status }: ExecutionSummary) => `${id}:${status}`;
  const fresh = runs.filter((run) => isRunWaiting(run) && !known.includes(keyOf(run)));
  announcedWaits = [...known, ...fresh.map(keyOf)].slice(-MOST_WAIT_KEYS);
  if (fresh.length > 0 || seeds) writeStoredJson(WAIT_NOTIFIED_KEY, announcedWaits);
  return seeds ? [] : newestFirst(fresh).slice(0, MOST_NOTICES);
}

/** Takes in one look at the latest runs and gives those that deserve a notice. */
export function updateUnseenRuns(runs: readonly ExecutionSummary[]): RunNoticeCandidates {
  const seenAt = localStore.get(SEEN_AT_KEY) ?? "";
  const isFirst = isFirstPoll;
  isFirstPoll = false;
  const waiting = recordWaitingRuns(runs, seenAt === "");
  const unmet = runs.filter(({ id }) => !metRuns.includes(id));
  metRuns = [...metRuns, ...unmet.map(({ id }) => id)].slice(-MOST_MET);

  if (!seenAt) {
    const newest = newestFirst(runs)[0]?.created_at ?? BEFORE_ALL_RUNS;
    localStore.set(SEEN_AT_KEY, newest);
    setUnseen(NONE);
    return { waiting: [], started: [] };
  }
  setUnseen(computeUnseenRuns(runs, seenAt));
  const started = isFirst
    ? []
    : unmet.filter((run) => !isRunTerminal(run) && !isRunWaiting(run) && run.created_at > seenAt);
  return { waiting, started: newestFirst(started).slice(0, MOST_NOTICES) };
}

/** Nobody who looks at the window needs a notice. */
export function pickRunNotices(
  { waiting, started }: RunNoticeCandidates,
  { focused, isMuted }: { focused: boolean; isMuted: (agentId: string) => boolean },
): ExecutionSummary[] {
  if (focused) return [];
  const runs = [...waiting, ...started];
  const isFirstOf = (run: ExecutionSummary, at: number) => runs.findIndex(({ id }) => id === run.id) === at;
  return runs.filter((run, at) => isFirstOf(run, at) && !isMuted(run.agent_id));
}

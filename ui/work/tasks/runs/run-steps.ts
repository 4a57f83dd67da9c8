/*
 * Reads a run's steps page by page, from the last known sequence number on, and keeps only the
 * newest. Each load takes the former log and returns a new one, leaving the old untouched. A
 * failing read rejects the whole load, so the caller still has the log it passed in.
 */
import { type CrewlineRunStep, parseRunStep } from "../../../crewline";

const PAGE_SIZE = 500;
/**
 * With full pages of 500, one load reads at most 5000 entries.
 */
const MOST_PAGES = 10;
const MOST_ENTRIES = 1000;
const KEPT_STEPS = 500;
export const RUN_TIMELINE_LIMIT = 100;

/** The newest steps of a run, in their order. */
export interface RunStepLog {
  steps: readonly CrewlineRunStep[];
  /** How many older ones were let go. */
  dropped: number;
  /** There was more than one load may read. */
  hasMore: boolean;
}

export type StepPageReader = (afterSeq: number, limit: number) => Promise<unknown>;

/**
 * Accepts a bare array or an object with one under data; anything else counts as an empty page.
 */
function entriesOf(page: unknown): unknown[] {
  if (Array.isArray(page)) return page;
  const data: unknown = typeof page === "object" && page !== null && "data" in page ? page.data : null;
  return Array.isArray(data) ? data : [];
}

/** Reads on from where the log ends. */
export async function loadRunStepsIncremental(before: RunStepLog | null, read: StepPageReader): Promise<RunStepLog> {
  let steps = before?.steps ?? [];
  let dropped = before?.dropped ?? 0;
  for (let page = 0; page < MOST_PAGES; page += 1) {
    const after = steps.at(-1)?.seq ?? 0;
    const entries = entriesOf(await read(after, PAGE_SIZE));
    const fresh = entries.slice(0, MOST_ENTRIES).flatMap((entry) => parseRunStep(entry) ?? []);
    // Drops steps already known, and of two with the same number the later entry wins.
    const bySeq = new Map(fresh.filter(({ seq }) => seq > after).map((step) => [step.seq, step]));
    // Nothing new means the next request would be the same, so reading ends here.
    if (bySeq.size === 0) return { steps, dropped, hasMore: false };
    const all = [...steps, ...[...bySeq.values()].sort((one, other) => one.seq - other.seq)];
    // With 500 kept and 200 new, the oldest 200 go and dropped grows by 200.
    steps = all.slice(-KEPT_STEPS);
    dropped += all.length - steps.length;
    if (entries.length < PAGE_SIZE) return { steps, dropped, hasMore: false };
  }
  return { steps, dropped, hasMore: true };
}

export const latestRunSteps = ({ steps }: RunStepLog, limit = RUN_TIMELINE_LIMIT): readonly CrewlineRunStep[] =>
  steps.slice(-limit);

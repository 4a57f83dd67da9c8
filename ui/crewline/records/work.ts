/*
 * Reads two answers of the service that gather many tasks: the user's own work in its buckets, and
 * the workload of the agents. Both first unwrap the answer, then read its parts by name and hand
 * each task to parseCrewlineTask, so a task has the same shape here as elsewhere. Missing lists
 * become empty and missing totals 0.
 */
import { unwrapCrewlineData } from "../transport";
import { parseCrewlineAgent } from "./agent";
import { Fields } from "./fields";
import { parseCrewlineTask } from "./task";

/** In the order in which they are shown. */
export const MY_WORK_BUCKETS = [
  "overdue",
  "due_today",
  "waiting_on_you",
  "blocked",
  "in_flight",
  "backlog",
  "done_today",
] as const;
export type MyWorkBucketKey = (typeof MY_WORK_BUCKETS)[number];

/**
 * The total comes from the answer and isn't counted from the items, so it can differ from their
 * number.
 */
function parseBucket(value: unknown) {
  const bucket = new Fields(value);
  return {
    items: bucket.list("items")?.map(parseCrewlineTask) ?? [],
    total: bucket.number("total") ?? 0,
    truncated: bucket.flag("truncated"),
  };
}

export type MyWorkBucket = ReturnType<typeof parseBucket>;
export type MyCrewlineWork = ReturnType<typeof parseMyCrewlineWork>;

/** The user's own work. */
export function parseMyCrewlineWork(answer: unknown) {
  const work = new Fields(unwrapCrewlineData(answer));
  const buckets = new Fields(work.object("buckets"));
  const identity = new Fields(work.object("identity"));
  // A bucket that the answer lacks is still parsed, so that each key has a value. The `satisfies`
  // below makes the compiler complain when a key is added to MY_WORK_BUCKETS but not here.
  const bucket = (key: MyWorkBucketKey) => parseBucket(buckets.value(key));
  return {
    buckets: {
      overdue: bucket("overdue"),
      due_today: bucket("due_today"),
      waiting_on_you: bucket("waiting_on_you"),
      blocked: bucket("blocked"),
      in_flight: bucket("in_flight"),
      backlog: bucket("backlog"),
      done_today: bucket("done_today"),
    } satisfies Record<MyWorkBucketKey, MyWorkBucket>,
    openTotal: work.number("openTotal") ?? 0,
    identity: {
      authenticated: identity.flag("authenticated"),
      humanAgentLinked: identity.flag("humanAgentLinked"),
    },
    /** "no_identity": the boards don't know who asks. */
    reason: work.text("reason"),
  };
}

export type CrewlineWorkload = ReturnType<typeof parseCrewlineWorkload>;

/**
 * `map` also passes the index, so a second parameter added to parseCrewlineTask would receive it
 * here and in parseBucket.
 */
export function parseCrewlineWorkload(answer: unknown) {
  const load = new Fields(unwrapCrewlineData(answer));
  const summary = new Fields(load.object("summary"));
  return {
    agents: load.list("agents")?.map(parseCrewlineAgent) ?? [],
    tasks: load.list("tasks")?.map(parseCrewlineTask) ?? [],
    summary: {
      totalAgents: summary.number("totalAgents") ?? 0,
      totalTasks: summary.number("totalTasks") ?? 0,
      averageCapacity: summary.number("averageCapacity") ?? 0,
      overloadedAgents: summary.number("overloadedAgents") ?? 0,
    },
  };
}

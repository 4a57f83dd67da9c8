/*
 * Sorts the tasks that concern a person into buckets for a page of their work. The caller's offset
 * from Greenwich fixes which day is today, and both due dates and closed tasks are judged by it. A
 * task lands in one bucket at most. Totals count whole buckets, while the tasks sent are capped.
 */
import { z } from "zod";
import type { Api } from "../core/api";
import { inTurns } from "../core/limits/in-turns";
import type { Engine } from "../engine";
import { boardRoutes } from "./board-api";
import { isClosed, type Task } from "./task";
import { listedTasks } from "./task-view";

const bucketNames = [
  "overdue",
  "due_today",
  "waiting_on_you",
  "blocked",
  "in_flight",
  "backlog",
  "done_today",
] as const;
type Bucket = (typeof bucketNames)[number];

/** How many tasks of a bucket are sent. */
const mostShown = 10;

/** The day (YYYY-MM-DD) at a place that many minutes east of Greenwich. */
const dayAt = (time: number, minutesEast: number) => new Date(time + minutesEast * 60_000).toISOString().slice(0, 10);

/**
 * The order of the checks is the ranking, and the first match wins: a blocked task that was due
 * yesterday is overdue, and one due today that waits for the person is waiting_on_you.
 */
function bucketOf(task: Task, isWaiting: boolean, today: string, minutesEast: number): Bucket | null {
  if (isClosed(task.status))
    return task.status === "done" && dayAt(Date.parse(task.updatedAt), minutesEast) === today ? "done_today" : null;
  // Comparing text works because dates written YYYY-MM-DD sort by time.
  if (task.dueDate && task.dueDate < today) return "overdue";
  if (isWaiting) return "waiting_on_you";
  if (task.dueDate === today) return "due_today";
  if (task.status === "blocked") return "blocked";
  return task.status === "todo" ? "backlog" : "in_flight";
}

/** What a person has to do with on the boards, most urgent first. */
export function registerMyWork(api: Api, engine: Engine): void {
  const { boards, runs } = engine;

  boardRoutes(api, engine.keys)("GET /api/crewline/me/work", async ({ person, query }) => {
    const { tzOffsetMinutes } = query({ tzOffsetMinutes: z.coerce.number().min(-1440).max(1440).catch(0) });
    const today = dayAt(Date.now(), tzOffsetMinutes);
    // Assignee comes before owner, and owner before creator. Null keeps the task out of the
    // answer.
    const relation = (task: Task): string | null => {
      if (task.assignedAgentId === person.id) return "assigned to you";
      if (task.ownerId === person.id) return task.status === "review" ? "you review it" : "you answer for it";
      // Whoever has opened a task follows it; that alone makes it nobody's work.
      return task.createdBy === person.id ? "created by you" : null;
    };
    // Tasks whose run is under way but not running at the moment.
    const waiting = new Set(
      runs
        .underWayOnTasks()
        .filter(({ status }) => status !== "running")
        .map((run) => run.task_id),
    );
    const buckets = new Map(bucketNames.map((name) => [name, [] as Task[]]));
    // The person's midnight in UTC: at 120 minutes east it is 22:00 of the day before.
    const midnight = new Date(Date.parse(today) - tzOffsetMinutes * 60_000).toISOString();
    const { tasks } = await inTurns(
      engine,
      person.id,
      boards.list({ closed: Number.MAX_SAFE_INTEGER, since: midnight }),
    );
    for (const task of tasks) {
      const isMine = task.ownerId === person.id || task.assignedAgentId === person.id;
      // A creator who neither owns the task nor is assigned to it isn't waited for. A review waits
      // for the owner alone.
      const isWaiting = isMine && (waiting.has(task.id) || (task.status === "review" && task.ownerId === person.id));
      const bucket = relation(task) && bucketOf(task, isWaiting, today, tzOffsetMinutes);
      if (bucket) buckets.get(bucket)?.push(task);
    }
    // Called for the tasks sent, after the cut: a bucket of 12 gives 10 items, a total of 12 and
    // truncated true.
    const shown = (task: Task) => ({ ...listedTasks(engine, [task])[0], relation: relation(task) });
    const open = [...buckets].filter(([name]) => name !== "done_today");
    return {
      buckets: Object.fromEntries(
        [...buckets].map(([name, items]) => [
          name,
          { items: items.slice(0, mostShown).map(shown), total: items.length, truncated: items.length > mostShown },
        ]),
      ),
      openTotal: open.reduce((sum, [, items]) => sum + items.length, 0),
      identity: { authenticated: true, humanAgentLinked: true },
    };
  });
}

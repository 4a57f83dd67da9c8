/*
 * Answers requests for sprints: the list, the average velocity of recent completed ones and the
 * burndown of a single one. Sprints come from the record store, while points are summed from the
 * tasks that the boards still know by `taskIds`. Figures stored on a sprint (`planned`,
 * `doneByDay`, `velocity`) go before computed ones, so it can keep its numbers when its tasks are
 * gone.
 */
import type { Api } from "../core/api";
import { recordsOf } from "../core/records";
import { notFound } from "../core/refusal";
import type { Engine } from "../engine";
import { boardRoutes } from "./board-api";

export interface Sprint {
  id: string;
  name: string;
  goal?: string;
  status: "planning" | "active" | "completed" | "cancelled";
  boardId?: string;
  startDate: string;
  endDate: string;
  capacity?: number;
  velocity?: number;
  taskIds: string[];
  /** Of a sprint whose tasks are no longer on the boards: how much was done on each of its days. */
  doneByDay?: number[];
  planned?: number;
}

export const sprintsOf = ({ store }: Engine) => recordsOf<Sprint>(store, "board_sprint");

/** How many finished sprints tell how much the team does. */
const velocityWindow = 5;
const dayMs = 86_400_000;
const round = (value: number) => Math.round(value * 10) / 10;
const shown = ({ doneByDay: _, planned: _planned, ...sprint }: Sprint) => sprint;

function metricsOf({ boards }: Engine, sprint: Sprint) {
  const start = Date.parse(sprint.startDate);
  // Both ends count: from the 1st to the 14th the difference is 13, so 14 days.
  const days = Math.round((Date.parse(sprint.endDate) - start) / dayMs) + 1;
  const tasks = sprint.taskIds.flatMap((id) => boards.task(id) ?? []);
  const points = tasks.map(({ storyPoints }) => storyPoints ?? 0);
  const total = sprint.planned ?? points.reduce((sum, one) => sum + one, 0);
  const doneOn = (day: number) =>
    sprint.doneByDay?.[day] ??
    tasks
      .filter(({ status, updatedAt }) => {
        // Work finished before the start gives a negative day, which is lifted to day 0 below so
        // that its points still count.
        const on = Math.floor((Date.parse(updatedAt) - start) / dayMs);
        return status === "done" && Math.max(0, on) === day;
      })
      .reduce((sum, { storyPoints }) => sum + (storyPoints ?? 0), 0);
  // Today counts as begun: two and a half days after the start gives 3. Before the start it is 0,
  // after the end it stays at `days`.
  const elapsed = Math.min(days, Math.max(0, Math.floor((Date.now() - start) / dayMs) + 1));
  let completed = 0;
  // Days must be walked in order, since `completed` grows from one to the next and is read again
  // below. With 40 points over 10 days the ideal falls to 36 after the first day and to 0 after
  // the last.
  const dailyBurndown = Array.from({ length: elapsed }, (_, day) => {
    completed += doneOn(day);
    return {
      date: new Date(start + day * dayMs).toISOString().slice(0, 10),
      remaining: total - completed,
      completed,
      ideal: round(total * (1 - (day + 1) / days)),
    };
  });
  return {
    sprintId: sprint.id,
    totalPoints: total,
    completedPoints: completed,
    remainingPoints: total - completed,
    velocity: sprint.velocity ?? completed,
    completionPercentage: total ? Math.round((100 * completed) / total) : 0,
    daysRemaining: days - elapsed,
    daysElapsed: elapsed,
    averagePointsPerDay: elapsed ? round(completed / elapsed) : 0,
    dailyBurndown,
  };
}

export function registerSprints(api: Api, engine: Engine): void {
  const on = boardRoutes(api, engine.keys);
  const sprints = sprintsOf(engine);

  on("GET /api/crewline/sprints", () => sprints.list().map(shown));

  on("GET /api/crewline/sprints/velocity", () => {
    const samples = sprints
      .list()
      .filter(({ status }) => status === "completed")
      .slice(-velocityWindow)
      .map(({ id, name, velocity = 0 }) => ({ sprintId: id, sprintName: name, velocity }));
    const sum = samples.reduce((all, { velocity }) => all + velocity, 0);
    // Samples of 21, 24 and 25 give 23.3, and a suggested capacity of 23. Without samples both
    // stay undefined, so that no 0 is taken for a measured average.
    const average = samples.length ? round(sum / samples.length) : undefined;
    return {
      window: velocityWindow,
      sampleCount: samples.length,
      averageVelocity: average,
      samples,
      suggestedCapacity: average === undefined ? undefined : Math.round(average),
    };
  });

  on("GET /api/crewline/sprints/:id/metrics", ({ params }) => {
    const sprint = sprints.get(params.id);
    if (!sprint) throw notFound("sprint");
    return metricsOf(engine, sprint);
  });
}

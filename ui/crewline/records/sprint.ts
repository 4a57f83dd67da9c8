/*
 * Reads a sprint and its metrics from raw records, each by its own function with no state between
 * them. In a sprint, texts and numbers without a default may be missing, while the metrics put 0
 * for each missing number so that they can be drawn and added up at once.
 */
import { Fields } from "./fields";

export type CrewlineSprint = ReturnType<typeof parseCrewlineSprint>;

/**
 * Lists that are missing come out empty, and a missing board is null rather than undefined, so a
 * test for undefined doesn't find it.
 */
export function parseCrewlineSprint(value: unknown) {
  const sprint = new Fields(value);
  return {
    id: sprint.text("id") ?? "",
    name: sprint.text("name") ?? "Sprint",
    goal: sprint.text("goal"),
    status: sprint.text("status") ?? "planning",
    boardId: sprint.text("boardId") ?? null,
    startDate: sprint.text("startDate"),
    endDate: sprint.text("endDate"),
    capacity: sprint.number("capacity"),
    velocity: sprint.number("velocity", "velocityPoints"),
    taskIds: sprint.ids("taskIds") ?? [],
    teamMembers: sprint.list("teamMembers") ?? [],
    createdAt: sprint.text("createdAt"),
    updatedAt: sprint.text("updatedAt"),
  };
}

export type SprintMetrics = ReturnType<typeof parseSprintMetrics>;

export function parseSprintMetrics(value: unknown) {
  const metrics = new Fields(value);
  // After this a missing number and a real 0 look the same.
  const count = (name: string) => metrics.number(name) ?? 0;
  return {
    sprintId: metrics.text("sprintId") ?? "",
    totalPoints: count("totalPoints"),
    completedPoints: count("completedPoints"),
    remainingPoints: count("remainingPoints"),
    velocity: count("velocity"),
    completionPercentage: count("completionPercentage"),
    daysRemaining: count("daysRemaining"),
    daysElapsed: count("daysElapsed"),
    averagePointsPerDay: count("averagePointsPerDay"),
    dailyBurndown: (metrics.list("dailyBurndown") ?? []).map((entry) => {
      // Days keep the order of the answer, and one without a date stays in the list with an empty
      // date.
      const day = new Fields(entry);
      return {
        date: day.text("date") ?? "",
        remaining: day.number("remaining") ?? 0,
        completed: day.number("completed") ?? 0,
        ideal: day.number("ideal") ?? 0,
      };
    }),
  };
}

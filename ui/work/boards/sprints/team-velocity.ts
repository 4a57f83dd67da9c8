import { listOf, numberOf, recordOf, textOf } from "@core";
import { type CrewlineSprint, crewlineFetch, unwrapCrewlineData } from "../../../crewline";

export interface VelocityPoint {
  sprintId: string;
  sprintName: string;
  velocity: number;
  capacity: number;
  /** In percent. */
  completionRate: number;
}

export type VelocityTrend = "increasing" | "decreasing" | "stable";

export interface TeamVelocity {
  points: VelocityPoint[];
  averageVelocity: number;
  lastThree: number;
  predictedVelocity: number;
  trend: VelocityTrend;
}

export interface SprintVelocityReport {
  window: number;
  sampleCount: number;
  averageVelocity: number | null;
  samples: { sprintId: string; sprintName: string; velocity: number }[];
  suggestedCapacity: number | null;
}

export async function getSprintVelocity(): Promise<SprintVelocityReport> {
  const report = recordOf(unwrapCrewlineData(await crewlineFetch("/sprints/velocity")));
  return {
    window: numberOf(report["window"]) ?? 0,
    sampleCount: numberOf(report["sampleCount"]) ?? 0,
    averageVelocity: numberOf(report["averageVelocity"]) ?? null,
    samples: listOf(report["samples"])
      .map(recordOf)
      .map(({ sprintId, sprintName, velocity }) => ({
        sprintId: textOf(sprintId) ?? "",
        sprintName: textOf(sprintName) ?? "Sprint",
        velocity: numberOf(velocity) ?? 0,
      })),
    suggestedCapacity: numberOf(report["suggestedCapacity"]) ?? null,
  };
}

const GROUP = 3;

const mean = (values: readonly number[]): number =>
  values.length ? values.reduce((sum, value) => sum + value, 0) / values.length : 0;

const pointOf = (sprint: Pick<VelocityPoint, "sprintId" | "sprintName" | "velocity">, capacity: number) => ({
  ...sprint,
  capacity,
  completionRate: capacity > 0 ? (sprint.velocity / capacity) * 100 : 0,
});

/** The last three sprints against the up to three before them; a tenth more or less is a trend. */
function withTrend(points: VelocityPoint[], averageVelocity: number): TeamVelocity {
  const velocities = points.map(({ velocity }) => velocity);
  const lastThree = mean(velocities.slice(-GROUP));
  const before = velocities.slice(-2 * GROUP, -GROUP);
  const past = mean(before);
  let trend: VelocityTrend = "stable";
  if (before.length && lastThree > past * 1.1) trend = "increasing";
  else if (before.length && lastThree < past * 0.9) trend = "decreasing";
  return { points, averageVelocity, lastThree, predictedVelocity: lastThree || averageVelocity, trend };
}

/** As the service reports it. */
export function buildTeamVelocity(report: SprintVelocityReport, sprints: readonly CrewlineSprint[]): TeamVelocity {
  const capacities = new Map(sprints.map(({ id, capacity }) => [id, capacity ?? 0]));
  const points = report.samples.map((sample) => pointOf(sample, capacities.get(sample.sprintId) ?? 0));
  return withTrend(points, report.averageVelocity ?? 0);
}

/** From the sprints that have ended, where the service reports nothing. */
export function computeVelocityTrend(sprints: readonly CrewlineSprint[]): TeamVelocity {
  const dateOf = ({ startDate = "" }: CrewlineSprint) => startDate;
  const points = sprints
    .filter(({ status }) => status === "completed")
    .sort((one, other) => Number(dateOf(one) > dateOf(other)) - Number(dateOf(one) < dateOf(other)))
    .map(({ id, name, velocity = 0, capacity = 0 }) => pointOf({ sprintId: id, sprintName: name, velocity }, capacity));
  return withTrend(points, mean(points.map(({ velocity }) => velocity)));
}

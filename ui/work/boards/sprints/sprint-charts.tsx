/*
 * Draws a sprint's burndown and the team's velocity, each as a chart with a row of sums below.
 * Where there is too little to draw, NoChart takes the chart's place and says so, while the sums
 * can still appear. The figures arrive ready as props; this code only labels and rounds them.
 */
import { Chart, StateLabel, type Tone } from "@core";
import { type LucideIcon, MoveRight, TrendingDown, TrendingUp } from "lucide-react";
import type { ReactNode } from "react";
import type { SprintMetrics } from "../../../crewline";
import { calendarDay, shortDayText } from "../frame/calendar-days";
import type { TeamVelocity, VelocityTrend } from "./team-velocity";

/**
 * The Record type demands an entry for each VelocityTrend, so the chart can look a trend up
 * without a fallback. A new trend will not compile until it is added here.
 */
export const VELOCITY_TREND_INFO: Readonly<Record<VelocityTrend, { label: string; icon: LucideIcon; tone?: Tone }>> = {
  increasing: { label: "Increasing", icon: TrendingUp, tone: "ok" },
  decreasing: { label: "Decreasing", icon: TrendingDown, tone: "danger" },
  stable: { label: "Stable", icon: MoveRight },
};

/** Says why there is no drawing, in its place. */
const NoChart = ({ title, children }: { title: string; children: ReactNode }) => (
  <div className="sprint-no-chart">
    <h2>{title}</h2>
    <p>{children}</p>
  </div>
);

/**
 * Each key is at once the label and the React key, and the sums appear in the order in which the
 * caller wrote them.
 */
const Sums = ({ sums }: { sums: Readonly<Record<string, number>> }) => (
  <dl className="sprint-sums">
    {Object.entries(sums).map(([name, value]) => (
      <div key={name}>
        <dt>{name}</dt>
        <dd>{value}</dd>
      </div>
    ))}
  </dl>
);

/**
 * A date that calendarDay cannot read is shown as it came, so a point on the axis keeps a label.
 */
const dayLabel = (date: string) => {
  const day = calendarDay(date);
  return day ? shortDayText(day) : date;
};

export function SprintBurndownChart({ metrics }: { metrics: SprintMetrics | undefined }) {
  // Undefined metrics and metrics without daily figures both end in the note, but only the second
  // still has sums to show below it.
  const days = metrics?.dailyBurndown ?? [];
  return (
    <section className="sprint-chart">
      {days.length === 0 ? (
        <NoChart title="Burndown">No burndown data for this sprint.</NoChart>
      ) : (
        <Chart
          title="Burndown"
          isTall
          isWhole
          labels={days.map(({ date }) => dayLabel(date))}
          series={[
            { kind: "line", name: "Ideal", tone: 6, isDashed: true, values: days.map(({ ideal }) => ideal) },
            { kind: "line", name: "Remaining", values: days.map(({ remaining }) => remaining) },
          ]}
        />
      )}
      {metrics && (
        <Sums
          sums={{
            Total: metrics.totalPoints,
            Remaining: metrics.remainingPoints,
            Completed: metrics.completedPoints,
          }}
        />
      )}
    </section>
  );
}

export function SprintVelocityChart({ velocity }: { velocity: TeamVelocity }) {
  const { points, averageVelocity, lastThree, predictedVelocity, trend } = velocity;
  // The trend label stands above the chart's place even when there are too few sprints for a
  // drawing.
  const { label, icon, tone } = VELOCITY_TREND_INFO[trend];
  // The same numbers are drawn twice, as bars and as the line named "Trend"; the line joins the
  // sprints' own velocities and is not a computed average. Rounding is left to the sums below: an
  // average of 21.4 reads 21 there, while the chart gets the values as they are.
  const velocities = points.map((point) => point.velocity);
  return (
    <section className="sprint-chart">
      <StateLabel icon={icon} tone={tone} className="sprint-trend">
        {label}
      </StateLabel>
      {points.length < 2 ? (
        <NoChart title="Velocity">Velocity needs at least 2 completed sprints.</NoChart>
      ) : (
        <Chart
          title="Velocity"
          isTall
          isWhole
          labels={points.map(({ sprintName }) => sprintName)}
          series={[
            { kind: "bar", name: "Capacity", tone: "pale", values: points.map(({ capacity }) => capacity) },
            { kind: "bar", name: "Velocity", tone: "plain", values: velocities },
            { kind: "line", name: "Trend", values: velocities, hasDots: true, isUnlisted: true },
          ]}
        />
      )}
      <Sums
        sums={{
          Avg: Math.round(averageVelocity),
          "Last 3": Math.round(lastThree),
          Predicted: Math.round(predictedVelocity),
          Sprints: points.length,
        }}
      />
    </section>
  );
}

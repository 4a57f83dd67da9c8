/*
 * Sums up one sprint in a line with its name, status, dates and goal, and in tiles with its
 * progress. The sprint itself is required, but its metrics may still be on their way: the tiles
 * then show zeros or dashes and fill in once the figures arrive.
 */
import { mergeClassNames, StateLabel, StatTile, StatTiles, type Tone } from "@core";
import { CalendarCheck, CircleCheck, Flag, Hourglass } from "lucide-react";
import type { CrewlineSprint, SprintMetrics } from "../../../crewline";
import { calendarDay, shortDayText } from "../frame/calendar-days";

/**
 * Keyed by plain string, so a status that is not listed here gives undefined; whoever looks one up
 * needs a fallback of their own.
 */
export const SPRINT_STATUS_INFO: Readonly<Record<string, { label: string; tone?: Tone }>> = {
  planning: { label: "Planning" },
  active: { label: "Active", tone: "ok" },
  completed: { label: "Completed", tone: "working" },
  cancelled: { label: "Cancelled", tone: "danger" },
};

const GOAL_LENGTH = 40;

/**
 * A missing date and one that cannot be read both become a dash, so the range keeps its two ends.
 */
const dateText = (date: string | undefined) => {
  const day = calendarDay(date);
  return day ? shortDayText(day) : "—";
};

/**
 * A goal of 40 characters stays whole. One of 41 is cut to its first 39, loses any space at the
 * end and gets the ellipsis, so the result never exceeds 40.
 */
const cutGoal = (goal: string) => (goal.length > GOAL_LENGTH ? `${goal.slice(0, GOAL_LENGTH - 1).trimEnd()}…` : goal);

/** What a sprint has taken on, and how far it is. */
export function SprintSummary({ sprint, metrics }: { sprint: CrewlineSprint; metrics: SprintMetrics | undefined }) {
  const { name, goal, capacity = 0 } = sprint;
  const { label, tone } = SPRINT_STATUS_INFO[sprint.status] ?? { label: "Planning" };
  const committed = metrics?.totalPoints ?? 0;
  // With 30 points on a capacity of 40 the bar fills to 75; with 50 it would be 125 and stops at
  // 100, which also sets the "spent" class. Without a capacity the share is 0, which avoids
  // dividing by zero.
  const fill = capacity > 0 ? Math.min(100, Math.round((committed / capacity) * 100)) : 0;
  return (
    <>
      <div className="sprint-line">
        <b className="cut">{name}</b>
        <StateLabel tone={tone}>{label}</StateLabel>
        <span>{`${dateText(sprint.startDate)} – ${dateText(sprint.endDate)}`}</span>
        {goal && <span className="cut" title={goal}>{`· ${cutGoal(goal)}`}</span>}
      </div>
      <StatTiles label="Sprint">
        <StatTile
          icon={Flag}
          value={`${committed} / ${capacity > 0 ? capacity : "—"}`}
          label="Committed / Capacity"
          detail={
            <span
              className={mergeClassNames("sprint-fill", fill === 100 && "spent")}
              style={{ "--share": `${fill}%` }}
            />
          }
        />
        <StatTile
          icon={CircleCheck}
          value={`${Math.round(metrics?.completionPercentage ?? 0)}%`}
          label="Completion"
          detail={metrics && `${metrics.completedPoints} pts done`}
        />
        <StatTile icon={CalendarCheck} value={metrics?.daysElapsed ?? "—"} label="Days elapsed" />
        <StatTile icon={Hourglass} value={metrics?.daysRemaining ?? "—"} label="Days remaining" />
      </StatTiles>
    </>
  );
}

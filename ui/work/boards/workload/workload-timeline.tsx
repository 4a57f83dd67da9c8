/*
 * Draws a row for each agent with its tasks as bars over 21 days, weekends included. The head has
 * a cell for each day, while a row has one wide cell in which the bars are placed by custom
 * properties that the stylesheet reads. The table finds today's column once and hands its index to
 * the rows, so that the head and the rows mark the same day.
 */
import { mergeClassNames } from "@core";
import { addDays, calendarDay, shortDayText } from "../frame/calendar-days";
import { type AgentLoad, AgentName } from "./agent-load";
import type { WorkloadViewProps } from "./workload-heatmap";
import { agentCapacityPercent, laneOf, loadBand, TIMELINE_DAYS, timelineBarGeometry } from "./workload-rules";

/**
 * getDay gives 0 for Sunday and 6 for Saturday, the only two of its values that 6 divides.
 */
const isWeekend = (day: Date) => day.getDay() % 6 === 0;

/** What each agent has, over three weeks. */
export function WorkloadTimeline({ loads, start, today }: WorkloadViewProps) {
  const days = Array.from({ length: TIMELINE_DAYS }, (_, place) => addDays(start, place));
  // Is -1 when today lies outside the window. No column then matches, and the rows leave out
  // "has-today".
  const todayAt = days.findIndex((day) => day.getTime() === today.getTime());
  return (
    <table className="load-spans" aria-label="Tasks over three weeks">
      <thead>
        <tr>
          <th scope="col">Agent</th>
          {days.map((day, place) => (
            <th
              key={day.getTime()}
              scope="col"
              className={mergeClassNames(place === todayAt && "today", isWeekend(day) && "off-day")}
            >
              {day.getDate()}
            </th>
          ))}
        </tr>
      </thead>
      <tbody>
        {loads.map((load) => (
          <WorkloadTimelineRow key={load.agent.id} load={load} start={start} todayAt={todayAt} />
        ))}
      </tbody>
    </table>
  );
}

function WorkloadTimelineRow({ load, start, todayAt }: { load: AgentLoad; start: Date; todayAt: number }) {
  const { agent, isOffline, tasks } = load;
  // Rounded for display only; the band is judged by the exact value. An agent with 11 of 13 tasks
  // has 84.6%, which reads "85%" but still falls in the band "some".
  const percent = Math.round(agentCapacityPercent(agent));
  const band = isOffline ? "none" : loadBand(agentCapacityPercent(agent));
  // The bar stops at 100% while the text goes on: 3 tasks where 2 are allowed give a full bar and
  // "150%". An offline agent gets an empty bar and "off", whatever its tasks.
  return (
    <tr>
      <th scope="row">
        <AgentName load={load}>
          <span
            className={`load-bar load-${band}`}
            style={{ "--share": `${isOffline ? 0 : Math.min(100, percent)}%` }}
          />
          <span className={mergeClassNames("load-percent", band === "over" && "tone-danger")}>
            {isOffline ? "off" : `${percent}%`}
          </span>
          <span className="meta">{`${agent.currentTasks.length}/${agent.maxConcurrentTasks} tasks`}</span>
        </AgentName>
      </th>
      <td
        colSpan={TIMELINE_DAYS}
        style={{ "--today": todayAt }}
        className={mergeClassNames(todayAt >= 0 && "has-today")}
      >
        {isOffline ? (
          <span className="load-gone">Agent offline</span>
        ) : (
          tasks.map(({ task, span }, place) => {
            // The bar is cut to the window: a task that began two days before it and ends on its
            // fourth day gets from 0 and days 4. A task wholly outside gives null and draws
            // nothing, but it still uses up its place, so the lanes of the others do not shift.
            // Places 0, 1 and 2 take a lane each, and place 3 is back in lane 0.
            const bar = timelineBarGeometry(span, start);
            const due = calendarDay(task.dueDate);
            // Facts that are missing are filtered out before joining, so no separator stands
            // alone.
            const facts = [task.title, task.status, task.priority, due && `due ${shortDayText(due)}`];
            return (
              bar && (
                <i
                  key={task.id}
                  className={`load-${band}`}
                  style={{ "--from": bar.from, "--days": bar.days, "--lane": laneOf(place) }}
                  title={facts.filter(Boolean).join(" · ")}
                />
              )
            );
          })
        )}
      </td>
    </tr>
  );
}

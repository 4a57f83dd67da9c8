/*
 * Draws a table with a row for each agent and a column for each working day, where a cell counts
 * the tasks whose span covers that day. The columns are worked out once, with their names and
 * classes, and the head and all rows use the same ones, so the marks for today and for a new week
 * run straight down.
 */
import { mergeClassNames } from "@core";
import { shortDayText } from "../frame/calendar-days";
import { type AgentLoad, AgentName } from "./agent-load";
import { dayTitle, heatCellBand, heatmapDays, isActiveOn } from "./workload-rules";

const WEEKDAYS = ["Mon", "Tue", "Wed", "Thu", "Fri"];

export interface WorkloadViewProps {
  loads: readonly AgentLoad[];
  start: Date;
  today: Date;
}

/** How many tasks each agent has on each working day. */
export function WorkloadHeatmap({ loads, start, today }: WorkloadViewProps) {
  // Names go by place, which holds only while heatmapDays begins on a Monday and gives five days a
  // week. Places 5 and 10 get "week"; place 0 does not, as no week stands before it. Today is
  // matched to the millisecond, so it has to be cut to its day by dayOf as the start is.
  const days = heatmapDays(start).map((day, place) => ({
    day,
    name: WEEKDAYS[place % WEEKDAYS.length],
    className: mergeClassNames(
      day.getTime() === today.getTime() && "today",
      place > 0 && place % WEEKDAYS.length === 0 && "week",
    ),
  }));
  return (
    <table className="load-heat" aria-label="Tasks a day">
      <thead>
        <tr>
          <th scope="col">Agent</th>
          {days.map(({ day, name, className }) => (
            <th key={day.getTime()} scope="col" className={className}>
              <span>{name}</span>
              {day.getDate()}
            </th>
          ))}
        </tr>
      </thead>
      <tbody>
        {loads.map((load) => (
          <tr key={load.agent.id}>
            <th scope="row">
              <AgentName load={load}>
                <span className="faint">{`${load.agent.currentTasks.length}/${load.agent.maxConcurrentTasks}`}</span>
              </AgentName>
            </th>
            {days.map(({ day, className }) => (
              <HeatCell key={day.getTime()} load={load} day={day} className={className} />
            ))}
          </tr>
        ))}
      </tbody>
    </table>
  );
}

function HeatCell({ load, day, className }: { load: AgentLoad; day: Date; className: string | undefined }) {
  const { name } = load.agent;
  // An offline agent shows no count, even where tasks are assigned to it.
  if (load.isOffline) return <td className={mergeClassNames("gone", className)} title={`${name} · offline`} />;
  // Both ends of a span count, so a task from Monday to Wednesday adds one to each of three cells.
  const titles = load.tasks.filter(({ span }) => isActiveOn(span, day)).map(({ task }) => task.title);
  // The band comes from the count alone: 2 tasks give "free", 3 give "some", 5 give "over". A
  // count of 0 becomes null, since React would print the zero.
  return (
    <td
      className={mergeClassNames(`load-${heatCellBand(titles.length)}`, className)}
      title={dayTitle(name, shortDayText(day), titles)}
    >
      {titles.length || null}
    </td>
  );
}

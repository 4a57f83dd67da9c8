/*
 * Loads three sets of figures side by side and shows them as tiles, charts and a table. Until each
 * has a value or an error, one placeholder covers the page; after that each section shows its own
 * data or failure. Only when none has a value does a single failure replace them all. The trend in
 * the tiles is derived from the daily figures, so it depends on two of the loads.
 */
import { Bones, Chart, FailedState, ListStates, type Loaded, useLoaded } from "@core";
import { LayoutDashboard } from "lucide-react";
import { ConsoleScreen } from "../layout/console-screen";
import { messageTrend } from "./activity-rules";
import { AgentActivityTable } from "./agent-activity-table";
import { type DailyActivity, fetchAgentActivity, fetchDailyActivity, fetchOverview } from "./analytics";
import { dayLabel, dayMarks } from "./day-labels";
import { OverviewTiles } from "./overview-tiles";
import "./dashboard.css";

/** Says which of several figures could not be loaded. */
const named = <T,>(what: string, loaded: Loaded<T>) => ({
  ...loaded,
  error: loaded.error && `${what}: ${loaded.error}`,
});

/** The console's first page: how busy the workspace is. */
export function ConsolePage() {
  const overview = useLoaded("overview", fetchOverview);
  const daily = useLoaded("daily", fetchDailyActivity);
  const agents = useLoaded("agents", fetchAgentActivity);
  const all = [overview, daily, agents];
  // Used by the page-wide retry, which has to ask for all three again. A single section's retry
  // goes through its own loaded state instead.
  const reload = () => Promise.all(all.map((one) => one.reload()));

  const content = () => {
    // All of them come at once, so that nothing moves under the hand.
    if (all.some(({ value, error }) => value === undefined && !error)) return <Bones label="Loading dashboard..." />;
    // Three refusals would otherwise repeat themselves in three places. The overview's error
    // speaks for all, and no tile shows a zero that was never measured.
    if (all.every(({ value }) => value === undefined))
      return (
        <FailedState onRetry={() => void reload()} retrying={all.some(({ loading }) => loading)}>
          {overview.error}
        </FailedState>
      );
    return (
      <>
        <ListStates loaded={named("Overview", overview)} isEmpty={false} empty={null}>
          {overview.value && <OverviewTiles overview={overview.value} trend={messageTrend(daily.value ?? [])} />}
        </ListStates>
        <ListStates loaded={named("Activity per day", daily)} isEmpty={!daily.value?.length} empty={null}>
          {daily.value && <DailyCharts days={daily.value} />}
        </ListStates>
        <ListStates loaded={named("Agent Activity", agents)} isEmpty={!agents.value?.length} empty={null}>
          {agents.value && <AgentActivityTable agents={agents.value} />}
        </ListStates>
      </>
    );
  };

  return (
    <ConsoleScreen icon={LayoutDashboard} title="Dashboard">
      {content()}
    </ConsoleScreen>
  );
}

function DailyCharts({ days }: { days: readonly DailyActivity[] }) {
  const dates = days.map(({ date }) => date);
  // Labels name every day, while marks leave every second one blank to save room on the axis. Both
  // have one entry per day and must keep the order of the values.
  const shared = { labels: dates.map(dayLabel), marks: dayMarks(dates), isWhole: true };
  const messages = days.map((day) => day.messages);
  // Tokens are rounded to whole thousands: 1499 becomes 1 and 1500 becomes 2.
  const thousands = days.map(({ totalTokens }) => Math.round(totalTokens / 1000));
  return (
    <section className="dashboard-charts" aria-label="Activity per day">
      <Chart {...shared} title="Messages (14 days)" series={[{ kind: "area", values: messages }]} />
      <Chart {...shared} title="Tokens (K) per Day" series={[{ kind: "bar", values: thousands }]} />
    </section>
  );
}

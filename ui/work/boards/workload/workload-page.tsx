/*
 * Loads the workload of a three-week window and shows it as a heatmap or a timeline. The filters
 * become part of the query and are not applied to what has been loaded; the answer is then grouped
 * by agentLoads. Both views take the same props, so switching between them changes the drawing and
 * not the data. The start of the window is fixed when the page mounts, while today is worked out
 * at each render.
 */
import { Bones, Button, Checkbox, EmptyState, ListStates, SearchField, Segmented, Select, useSettled } from "@core";
import type { UiMode } from "@shared/bridge";
import { Gauge } from "lucide-react";
import { useMemo, useState } from "react";
import { type CrewlineWorkload, getCrewlineWorkload } from "../../../crewline";
import { BoardFrame } from "../frame/board-frame";
import { addDays, dayOf } from "../frame/calendar-days";
import { useBoardLoad, useBoardPage, useQuietRefresh } from "../frame/use-board-page";
import { agentLoads } from "./agent-load";
import { WorkloadHeatmap } from "./workload-heatmap";
import { averageLoad, rangeStart, TIMELINE_DAYS } from "./workload-rules";
import { WorkloadTimeline } from "./workload-timeline";
import "./workload.css";

const VIEWS = [
  { value: "heatmap", label: "Heatmap" },
  { value: "timeline", label: "Timeline" },
] as const;

/**
 * The value "all" has a meaning on this page only; the query gets undefined in its place. The same
 * goes for the priorities.
 */
const STATUSES = [
  { value: "all", label: "All statuses" },
  { value: "todo", label: "To Do" },
  { value: "in_progress", label: "In Progress" },
  { value: "review", label: "Review" },
  { value: "done", label: "Done" },
];

const PRIORITIES = [
  { value: "all", label: "All priorities" },
  { value: "low", label: "Low" },
  { value: "medium", label: "Medium" },
  { value: "high", label: "High" },
];

const WORKLOAD_LEGEND = [
  { band: "free", text: "Available · <60%" },
  { band: "some", text: "Moderate · 60–85%" },
  { band: "over", text: "Overloaded · >85%" },
  { band: "none", text: "No tasks · 0%" },
];

/**
 * Serves as the first state, as what Clear goes back to, and as the list of names that isFiltered
 * compares. A new filter has to be added here to be covered by all three.
 */
const NO_FILTERS = { search: "", status: "all", priority: "all", includeOffline: true };

/** How much each agent has to do over three weeks. */
export function WorkloadPage(_: { skin?: UiMode }) {
  const page = useBoardPage();
  const [view, setView] = useState<"heatmap" | "timeline">("heatmap");
  // The function form runs once, so the window keeps its Monday for as long as the page is
  // mounted, also when a new week begins meanwhile.
  const [start] = useState(() => rangeStart(new Date()));
  const [filters, setFilters] = useState(NO_FILTERS);
  const { search, status, priority, includeOffline } = filters;
  // Merges into the filters of the current render. Change several in one call: of two calls from
  // the same event, the second would undo the first.
  const set = (changed: Partial<typeof filters>) => setFilters({ ...filters, ...changed });
  // The search is compared as typed, so Clear can appear before the settled text is in the query.
  const isFiltered = Object.entries(NO_FILTERS).some(([name, value]) => Reflect.get(filters, name) !== value);

  const { warning } = page;
  // The end is the Monday three weeks after the start. A search of nothing but spaces is sent as
  // undefined, like the choice "all".
  const query = {
    startDate: start.toISOString(),
    endDate: addDays(start, TIMELINE_DAYS).toISOString(),
    includeOffline,
    agentSearch: useSettled(search).trim() || undefined,
    taskStatus: status === "all" ? undefined : status,
    priority: priority === "all" ? undefined : priority,
    limitAgents: 2000,
    limitTasks: 10_000,
  };
  const workload = useBoardLoad(page, query, getCrewlineWorkload, {
    failure: "Failed to load workload",
    owner: warning ?? "",
  });
  useQuietRefresh(page, [workload]);

  // Worked out at each render, so a page left open past midnight moves to the new day the next
  // time it renders.
  const today = dayOf(new Date());
  // Both are undefined until something has loaded. The empty lists are put in inside the memo
  // below; as defaults here they would be new arrays at each render and the memo would never hold.
  const { agents, tasks } = workload.value ?? {};
  // biome-ignore lint/correctness/useExhaustiveDependencies: a day is the same one however often it is made
  const loads = useMemo(() => agentLoads(agents ?? [], tasks ?? [], today), [agents, tasks, today.getTime()]);
  // The two are different components to React, so a switch mounts the other view anew and keeps no
  // state of the first.
  const View = view === "heatmap" ? WorkloadHeatmap : WorkloadTimeline;

  return (
    <BoardFrame
      page={page}
      icon={Gauge}
      title="Workload"
      view={<Segmented quiet label="View" options={VIEWS} value={view} onChange={setView} />}
      isLoading={workload.loading}
      onRefresh={() => void workload.reload()}
    >
      <div className="load-filters">
        <SearchField
          label="Search agents"
          placeholder="Search agents…"
          value={search}
          onChange={(text) => set({ search: text })}
        />
        <Select
          fit
          aria-label="Status"
          options={STATUSES}
          value={status}
          onChange={(value) => set({ status: value })}
        />
        <Select
          fit
          aria-label="Priority"
          options={PRIORITIES}
          value={priority}
          onChange={(value) => set({ priority: value })}
        />
        <Checkbox checked={includeOffline} onChange={(isOn) => set({ includeOffline: isOn })}>
          Include offline
        </Checkbox>
        {isFiltered && (
          <Button kind="quiet" small onClick={() => setFilters(NO_FILTERS)}>
            Clear
          </Button>
        )}
        <span className="load-count faint">{`${agents?.length ?? 0} agents · ${tasks?.length ?? 0} tasks`}</span>
      </div>
      <WorkloadSummaryStrip workload={workload.value} />
      <div className="scroll load-view">
        <ListStates
          loaded={workload}
          isEmpty={loads.length === 0}
          empty={<EmptyState icon={Gauge}>No agents match these filters.</EmptyState>}
          bones={<Bones label="Loading workload…" />}
        >
          <View loads={loads} start={start} today={today} />
        </ListStates>
      </div>
    </BoardFrame>
  );
}

/**
 * The key to the band colours, with the sums beside it. It also stands while nothing has loaded,
 * and then says 0 agents and 0% avg.
 */
function WorkloadSummaryStrip({ workload }: { workload: CrewlineWorkload | undefined }) {
  const { agents = [], summary } = workload ?? {};
  const overloaded = summary?.overloadedAgents ?? 0;
  // A total of 0 or none gives way to the number of agents listed. An average of 0 makes
  // averageLoad work it out from the agents that are not offline: one with 1 of 2 tasks and one
  // with 3 of 3 give (50 + 100) / 2, so 75%.
  return (
    <div className="load-key">
      {WORKLOAD_LEGEND.map(({ band, text }) => (
        <span key={band}>
          <i className={`load-swab load-${band}`} />
          {text}
        </span>
      ))}
      <span className="load-sum">
        <span>{`${summary?.totalAgents || agents.length} agents`}</span>
        <span>{`${averageLoad(summary?.averageCapacity ?? 0, agents)}% avg`}</span>
        {overloaded > 0 && <span className="tone-danger">{`${overloaded} overloaded`}</span>}
      </span>
    </div>
  );
}

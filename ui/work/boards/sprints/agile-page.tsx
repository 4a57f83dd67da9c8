/*
 * Shows one chosen sprint with its figures, its burndown and the team's velocity. Three loads feed
 * it: the list of sprints, the velocity report and the metrics of the chosen sprint, which wait
 * until the list has given a sprint. The quiet refresh covers all three. Velocity comes from the
 * report where there is one, and is otherwise worked out from the list.
 */
import { Bones, EmptyState, ListStates, Select } from "@core";
import type { UiMode } from "@shared/bridge";
import { Timer } from "lucide-react";
import { useMemo, useState } from "react";
import {
  type CrewlineSprint,
  getCrewlineSprintMetrics,
  listCrewlineSprints,
  type SprintMetrics,
} from "../../../crewline";
import { BoardFrame } from "../frame/board-frame";
import { useBoardLoad, useBoardPage, useQuietRefresh } from "../frame/use-board-page";
import { SprintBurndownChart, SprintVelocityChart } from "./sprint-charts";
import { SPRINT_STATUS_INFO, SprintSummary } from "./sprint-summary";
import { buildTeamVelocity, computeVelocityTrend, getSprintVelocity } from "./team-velocity";
import "./sprints.css";

/**
 * Empty parts drop out, so an active sprint named "Sprint 4" reads "Sprint 4 · Active", with "·
 * squad" after it if it has a board. An unknown status appears as the service wrote it.
 */
const nameOf = ({ name, status, boardId }: CrewlineSprint) =>
  [name, SPRINT_STATUS_INFO[status]?.label ?? status, boardId && "squad"].filter(Boolean).join(" · ");

async function metricsOf(sprintId: string): Promise<SprintMetrics> {
  const metrics = await getCrewlineSprintMetrics(sprintId);
  // Figures under another sprint's name would mislead, so they count as a failed load. An answer
  // that names no sprint is accepted.
  if (metrics.sprintId && metrics.sprintId !== sprintId) throw new Error("The figures are those of another sprint.");
  return metrics;
}

/** How the team's sprints go. */
export function AgilePage(_: { skin?: UiMode }) {
  const page = useBoardPage();
  const loaded = useBoardLoad(page, "sprints", () => listCrewlineSprints(), { failure: "Failed to load sprints" });
  const report = useBoardLoad(page, "velocity", () => getSprintVelocity());
  const sprints = loaded.value ?? [];
  // It stays the one on screen for as long as there is such a sprint, whatever becomes of it.
  const [chosenId, choose] = useState<string>();
  // The user's choice comes first, then the first active sprint, then the first of the list. If
  // the chosen sprint disappears, the search falls through to the other two.
  const sprint =
    sprints.find(({ id }) => id === chosenId) ?? sprints.find(({ status }) => status === "active") ?? sprints[0];
  // Pins the default choice, so a sprint that was picked for being active stays on screen after it
  // is completed. Setting state while rendering is allowed here because the condition is false on
  // the next pass, when both ids agree.
  if (sprint && sprint.id !== chosenId) choose(sprint.id);
  const metrics = useBoardLoad(page, sprint?.id ?? null, metricsOf);
  useQuietRefresh(page, [loaded, report, metrics]);

  // After a failed load the report may still hold an earlier value, hence the test for an error as
  // well.
  const velocity = useMemo(
    () =>
      report.value && !report.error
        ? buildTeamVelocity(report.value, loaded.value ?? [])
        : computeVelocityTrend(loaded.value ?? []),
    [report.value, report.error, loaded.value],
  );
  const refresh = () => {
    void loaded.reload();
    void report.reload();
  };

  return (
    <BoardFrame
      page={page}
      icon={Timer}
      title="Sprints"
      topic={
        sprint && (
          <Select
            fit
            aria-label="Sprint"
            options={sprints.map((one) => ({ value: one.id, label: nameOf(one) }))}
            value={sprint.id}
            onChange={choose}
          />
        )
      }
      isLoading={loaded.loading}
      onRefresh={refresh}
    >
      <div className="scroll sprint">
        <ListStates
          loaded={loaded}
          isEmpty={sprints.length === 0}
          empty={<EmptyState icon={Timer}>No sprints on this Crewline instance.</EmptyState>}
          bones={<Bones label="Loading sprints…" />}
        >
          {sprint && <SprintSummary sprint={sprint} metrics={metrics.value} />}
          <div className="sprint-charts">
            <SprintBurndownChart metrics={metrics.value} />
            <SprintVelocityChart velocity={velocity} />
          </div>
        </ListStates>
      </div>
    </BoardFrame>
  );
}

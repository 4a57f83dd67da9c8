import { type CueKind, countText } from "@core";
import {
  boardColumnsForTasks,
  type CrewlineBoardColumn,
  type CrewlineTask,
  colorCue,
  type OlderTasks,
} from "../../../crewline";

/** A lane of the board, with what it holds. */
export interface KanbanColumn {
  key: string;
  label: string;
  colour: string;
  /** What a task becomes that is dropped here; null where the lane says nothing about that. */
  status: string | null;
  /** The board's own column, where the lane is one. */
  boardColumn: CrewlineBoardColumn | null;
  wipLimit: number | null;
  overWip: boolean;
  tasks: CrewlineTask[];
  /** How many more there are, closed before all that are listed. */
  older: number;
}

const TONES: Readonly<Record<string, string>> = {
  blue: "blue",
  cyan: "blue",
  red: "red",
  yellow: "amber",
  amber: "amber",
  green: "green",
};

/** The sign of a lane's tasks. */
export const columnCue = ({ colour }: Pick<KanbanColumn, "colour">): CueKind => colorCue(TONES[colour] ?? "grey");

const laneOf = (lane: Omit<KanbanColumn, "overWip" | "tasks" | "older">): KanbanColumn => ({
  ...lane,
  overWip: false,
  tasks: [],
  older: 0,
});

/**
 * The board's own columns; a task that none of them takes stands in one for its status, after them. A board without
 * columns shows the statuses.
 */
export function buildKanbanColumns(
  tasks: readonly CrewlineTask[],
  boardColumns: readonly CrewlineBoardColumn[],
  older: readonly OlderTasks[] = [],
): KanbanColumn[] {
  const statuses = boardColumnsForTasks(tasks);
  const statusLane = (status: string, key: string) => {
    const { label = status, color = "slate" } = statuses.find((known) => known.key === status) ?? {};
    return laneOf({ key, label, colour: color, status, boardColumn: null, wipLimit: null });
  };
  const lanes = boardColumns.length
    ? boardColumns.map((column) =>
        laneOf({
          key: column.id,
          label: column.name,
          colour: column.color ?? "gray",
          status: column.mapsToStatus ?? null,
          boardColumn: column,
          wipLimit: column.wipLimit ?? null,
        }),
      )
    : statuses.map(({ key }) => statusLane(key, key));

  const byColumn = new Map(lanes.flatMap((lane) => (lane.boardColumn ? [[lane.key, lane] as const] : [])));
  const byStatus = new Map<string, KanbanColumn>();
  for (const lane of lanes) if (lane.status && !byStatus.has(lane.status)) byStatus.set(lane.status, lane);
  const laneFor = (task: Pick<CrewlineTask, "columnId" | "status">) => {
    const status = task.status || "todo";
    let lane = (task.columnId ? byColumn.get(task.columnId) : undefined) ?? byStatus.get(status);
    if (!lane) {
      lane = statusLane(status, `status:${status}`);
      byStatus.set(status, lane);
      lanes.push(lane);
    }
    return lane;
  };
  for (const task of tasks) laneFor(task).tasks.push(task);
  for (const group of older) laneFor(group).older += group.count;
  return lanes.map((lane) => ({ ...lane, overWip: lane.wipLimit !== null && countOf(lane) > lane.wipLimit }));
}

export const countOf = ({ tasks, older }: KanbanColumn): number => tasks.length + older;

export function wipCountLabel(lane: KanbanColumn): string {
  const { wipLimit, overWip } = lane;
  const count = countOf(lane);
  if (wipLimit === null) return countText(count, "task");
  return overWip ? `Over WIP limit: ${count} of ${wipLimit}` : `WIP: ${count} of ${wipLimit}`;
}

/** What a drop into a lane changes. Null where the task is there already. */
export function moveInto(lane: KanbanColumn, task: CrewlineTask): { columnId: string } | { status: string } | null {
  if (lane.boardColumn) return task.columnId === lane.boardColumn.id ? null : { columnId: lane.boardColumn.id };
  return lane.status && lane.status !== task.status ? { status: lane.status } : null;
}

import { type CueKind, countText } from "@core";
import { boardColumnsForTasks, type CrewlineBoardColumn, type CrewlineTask, colorCue } from "../../../crewline";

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

const laneOf = (lane: Omit<KanbanColumn, "overWip" | "tasks">): KanbanColumn => ({
  ...lane,
  overWip: false,
  tasks: [],
});

/**
 * The board's own columns; a task that none of them takes stands in one for its status, after them. A board without
 * columns shows the statuses.
 */
export function buildKanbanColumns(
  tasks: readonly CrewlineTask[],
  boardColumns: readonly CrewlineBoardColumn[],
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
  for (const task of tasks) {
    const status = task.status || "todo";
    let lane = (task.columnId ? byColumn.get(task.columnId) : undefined) ?? byStatus.get(status);
    if (!lane) {
      lane = statusLane(status, `status:${status}`);
      byStatus.set(status, lane);
      lanes.push(lane);
    }
    lane.tasks.push(task);
  }
  return lanes.map((lane) => ({ ...lane, overWip: lane.wipLimit !== null && lane.tasks.length > lane.wipLimit }));
}

export function wipCountLabel({ tasks: { length }, wipLimit, overWip }: KanbanColumn): string {
  if (wipLimit === null) return countText(length, "task");
  return overWip ? `Over WIP limit: ${length} of ${wipLimit}` : `WIP: ${length} of ${wipLimit}`;
}

/** What a drop into a lane changes. Null where the task is there already. */
export function moveInto(lane: KanbanColumn, task: CrewlineTask): { columnId: string } | { status: string } | null {
  if (lane.boardColumn) return task.columnId === lane.boardColumn.id ? null : { columnId: lane.boardColumn.id };
  return lane.status && lane.status !== task.status ? { status: lane.status } : null;
}

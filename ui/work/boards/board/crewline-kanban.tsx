/*
 * Draws tasks in lanes and turns a drop into a request to move. Tasks, columns and older counts
 * are built into lanes; a drop finds its task and lane, lets moveInto work out the change and
 * hands that to onMove. The board doesn't move the card itself: its new place comes back through
 * the tasks. It keeps only the id of the card moved last, for the focus and for the number of
 * lanes drawn.
 */
import { type FocusHeir, useKeptFocus, useLatest, useShownPart } from "@core";
import type { UiMode } from "@shared/bridge";
import { useMemo, useState } from "react";
import { CardDrag } from "../../../channels";
import type { CrewlineBoardColumn, CrewlineTask, OlderTasks } from "../../../crewline";
import { buildKanbanColumns, columnCue, type KanbanColumn, moveInto } from "./kanban-columns";
import { KanbanLane } from "./kanban-lane";
import { TaskCardFace } from "./task-card";
import "./kanban.css";

export interface CrewlineKanbanProps {
  tasks: readonly CrewlineTask[];
  columns: readonly CrewlineBoardColumn[];
  /** What the tasks leave out. */
  older?: readonly OlderTasks[];
  skin: UiMode;
  /** The task that is open beside the board. */
  openId?: string;
  onMove: (task: CrewlineTask, change: { columnId: string } | { status: string }) => void;
  onSelect: (task: CrewlineTask) => void;
  onAddTask?: (lane: KanbanColumn) => void;
  onShowOlder: (() => void) | undefined;
}

/** The tasks in lanes, between which they are dragged. */
export function CrewlineKanban(props: CrewlineKanbanProps) {
  const { tasks, columns, older, skin, openId, onMove, onSelect, onAddTask, onShowOlder } = props;
  const lanes = useMemo(() => buildKanbanColumns(tasks, columns, older), [tasks, columns, older]);
  const [movedId, setMoved] = useState<string | null>(null);
  // The focus function below is made once, so it has to read the id through this ref; movedId
  // itself would stay null there.
  const moved = useLatest(movedId);
  // A card takes the focus along, also back when the move is refused.
  const [toMovedCard] = useState(
    (): FocusHeir => (around) =>
      moved.current ? around.at(-1)?.querySelector(`[data-task="${CSS.escape(moved.current)}"]`) : null,
  );
  const region = useKeptFocus<HTMLDivElement>(toMovedCard);

  // The cards are drawn anew only when something of theirs has changed.
  const latest = useLatest({ onSelect, onAddTask, onShowOlder });
  // Made once, so the lanes get the same functions at each render while the calls still reach the
  // current props. These wrappers are always defined, so the render below checks the props
  // themselves to decide whether a lane gets one.
  const [stable] = useState(() => ({
    onSelect: (task: CrewlineTask) => latest.current.onSelect(task),
    onAddTask: (lane: KanbanColumn) => latest.current.onAddTask?.(lane),
    onShowOlder: () => latest.current.onShowOlder?.(),
  }));

  const taskOf = (id: string) => tasks.find((task) => task.id === id);
  // Goes by the lane that holds the task, not by the task's status, so it agrees with what is
  // drawn.
  const laneOf = (id: string) => lanes.find(({ tasks: held }) => held.some((task) => task.id === id));
  const drop = (id: string, key: string) => {
    const task = taskOf(id);
    const lane = lanes.find((known) => known.key === key);
    const change = task && lane && moveInto(lane, task);
    // Ends the drop for an unknown task or lane, or when moveInto gives no change, before the card
    // is marked as moved.
    if (!change) return;
    setMoved(task.id);
    onMove(task, change);
  };
  const carried = (id: string) => {
    const task = taskOf(id);
    const lane = laneOf(id);
    return (
      task &&
      lane && <TaskCardFace task={task} laneLabel={lane.label} cue={columnCue(lane)} skin={skin} className="carried" />
    );
  };

  // Whatever people write as a status may have a lane of its own.
  const least = lanes.findLastIndex(({ tasks: held }) => held.some(({ id }) => id === movedId || id === openId)) + 1;
  // The lanes up to the last one with the moved or the open card are counted in least. With the
  // open card in the lane at index 6 it is 7; with neither card in a lane, findLastIndex gives -1
  // and least is 0.
  const { shown, end } = useShownPart(lanes.length, least);

  return (
    <CardDrag
      card="task"
      place="column"
      nameOf={(id) => taskOf(id)?.title ?? "The task"}
      placeOf={(id) => laneOf(id)?.key}
      placeName={(key) => lanes.find((lane) => lane.key === key)?.label}
      onDrop={drop}
      carried={carried}
    >
      <div ref={region} className="lanes scroll">
        {lanes.slice(0, shown).map((lane) => (
          <KanbanLane
            key={lane.key}
            {...{ lane, skin, openId, movedId }}
            onSelect={stable.onSelect}
            onAddTask={onAddTask && stable.onAddTask}
            onShowOlder={onShowOlder && stable.onShowOlder}
          />
        ))}
        {end}
      </div>
    </CardDrag>
  );
}

import { type FocusHeir, useKeptFocus } from "@core";
import {
  DndContext,
  type DragEndEvent,
  DragOverlay,
  KeyboardSensor,
  MouseSensor,
  TouchSensor,
  useSensor,
  useSensors,
} from "@dnd-kit/core";
import type { UiMode } from "@shared/bridge";
import { useMemo, useRef, useState } from "react";
import type { CrewlineBoardColumn, CrewlineTask } from "../../../crewline";
import { DRAG_KEYS, LIFT_KEY, laneUnder, toNextLane } from "./drag-by-key";
import { buildKanbanColumns, columnCue, type KanbanColumn, moveInto } from "./kanban-columns";
import { KanbanLane } from "./kanban-lane";
import { TaskCardFace } from "./task-card";
import "./kanban.css";

export interface CrewlineKanbanProps {
  tasks: readonly CrewlineTask[];
  columns: readonly CrewlineBoardColumn[];
  skin: UiMode;
  /** The task that is open beside the board. */
  openId?: string;
  onMove: (task: CrewlineTask, change: { columnId: string } | { status: string }) => void;
  onSelect: (task: CrewlineTask) => void;
  onAddTask?: (lane: KanbanColumn) => void;
}

const INSTRUCTIONS = {
  draggable: `To move the task, press ${LIFT_KEY}, choose a column with the left and right arrows, and press Enter. Escape leaves it where it is.`,
};

/** The tasks in lanes, between which they are dragged. */
export function CrewlineKanban(props: CrewlineKanbanProps) {
  const { tasks, columns, skin, openId, onMove, onSelect, onAddTask } = props;
  const lanes = useMemo(() => buildKanbanColumns(tasks, columns), [tasks, columns]);
  const [carriedId, setCarried] = useState<string | null>(null);
  const [movedId, setMoved] = useState<string | null>(null);
  const moved = useRef(movedId);
  moved.current = movedId;
  // A card takes the focus along, also back when the move is refused.
  const [toMovedCard] = useState(
    (): FocusHeir => (around) =>
      moved.current ? around.at(-1)?.querySelector(`[data-task="${CSS.escape(moved.current)}"]`) : null,
  );
  const region = useKeptFocus<HTMLDivElement>(toMovedCard);
  const sensors = useSensors(
    useSensor(MouseSensor, { activationConstraint: { distance: 5 } }),
    useSensor(TouchSensor, { activationConstraint: { delay: 250, tolerance: 8 } }),
    useSensor(KeyboardSensor, { keyboardCodes: DRAG_KEYS, coordinateGetter: toNextLane }),
  );

  // The cards are drawn anew only when something of theirs has changed.
  const latest = useRef({ onSelect, onAddTask });
  latest.current = { onSelect, onAddTask };
  const [stable] = useState(() => ({
    onSelect: (task: CrewlineTask) => latest.current.onSelect(task),
    onAddTask: (lane: KanbanColumn) => latest.current.onAddTask?.(lane),
  }));

  const laneOf = (id: unknown) => lanes.find(({ tasks: held }) => held.some((task) => task.id === id));
  const carried = tasks.find(({ id }) => id === carriedId);
  const carriedFrom = laneOf(carriedId);
  const drop = ({ active, over }: DragEndEvent) => {
    setCarried(null);
    const task = tasks.find(({ id }) => id === active.id);
    const lane = lanes.find(({ key }) => key === over?.id);
    const change = task && lane && moveInto(lane, task);
    if (!change) return;
    setMoved(task.id);
    onMove(task, change);
  };

  const nameOf = (id: unknown) => tasks.find((task) => task.id === id)?.title ?? "The task";
  const laneName = (key: unknown) => lanes.find((lane) => lane.key === key)?.label;
  const announcements = {
    onDragStart: ({ active }: Pick<DragEndEvent, "active">) =>
      `${nameOf(active.id)} is lifted from ${laneOf(active.id)?.label}.`,
    onDragOver: ({ over }: Pick<DragEndEvent, "over">) => (over ? `Over ${laneName(over.id)}.` : "Over no column."),
    onDragEnd: ({ active, over }: Pick<DragEndEvent, "active" | "over">) =>
      over && over.id !== laneOf(active.id)?.key
        ? `${nameOf(active.id)} is now in ${laneName(over.id)}.`
        : `${nameOf(active.id)} stays in ${laneOf(active.id)?.label}.`,
    onDragCancel: ({ active }: Pick<DragEndEvent, "active">) =>
      `${nameOf(active.id)} stays in ${laneOf(active.id)?.label}.`,
  };

  return (
    <DndContext
      sensors={sensors}
      collisionDetection={laneUnder}
      accessibility={{ announcements, screenReaderInstructions: INSTRUCTIONS }}
      onDragStart={({ active }) => setCarried(String(active.id))}
      onDragCancel={() => setCarried(null)}
      onDragEnd={drop}
    >
      <div ref={region} className="lanes scroll">
        {lanes.map((lane) => (
          <KanbanLane
            key={lane.key}
            {...{ lane, skin, openId, movedId }}
            onSelect={stable.onSelect}
            onAddTask={onAddTask && stable.onAddTask}
          />
        ))}
      </div>
      <DragOverlay dropAnimation={null}>
        {carried && carriedFrom && (
          <TaskCardFace
            task={carried}
            laneLabel={carriedFrom.label}
            cue={columnCue(carriedFrom)}
            skin={skin}
            className="carried"
          />
        )}
      </DragOverlay>
    </DndContext>
  );
}

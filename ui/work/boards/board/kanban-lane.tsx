import { IconButton, mergeClassNames } from "@core";
import { useDroppable } from "@dnd-kit/core";
import { Plus } from "lucide-react";
import { type KeyboardEvent, memo, useEffect, useMemo, useRef } from "react";
import type { CrewlineTask } from "../../../crewline";
import { columnCue, type KanbanColumn, wipCountLabel } from "./kanban-columns";
import { TaskCard, type TaskCardProps } from "./task-card";
import { useShownCards } from "./use-shown-cards";

export interface KanbanLaneProps extends Pick<TaskCardProps, "skin" | "onSelect"> {
  lane: KanbanColumn;
  openId: string | undefined;
  /** The card that was moved last, which the lane brings into view. */
  movedId: string | null;
  onAddTask?: (lane: KanbanColumn) => void;
}

const STEPS: Readonly<Record<string, number>> = { ArrowDown: 1, ArrowUp: -1 };

/** One column of the board. */
export const KanbanLane = memo(function KanbanLane(props: KanbanLaneProps) {
  const { lane, skin, openId, movedId, onSelect, onAddTask } = props;
  const { label, tasks, wipLimit, overWip } = lane;
  const { setNodeRef, isOver } = useDroppable({ id: lane.key });
  const list = useRef<HTMLDivElement>(null);
  const keys = useMemo(() => tasks.map(({ id }) => id), [tasks]);
  const { indexes, before, height, measure, reveal } = useShownCards(list, keys);

  const movedAt = movedId ? keys.indexOf(movedId) : -1;
  // biome-ignore lint/correctness/useExhaustiveDependencies: only when a card has come in
  useEffect(() => {
    if (movedAt >= 0) reveal(movedAt);
  }, [movedId, movedAt >= 0]);

  const onKeyDown = (event: KeyboardEvent<HTMLElement>) => {
    const { key, target } = event;
    const step = STEPS[key];
    const card = target instanceof Element && target.closest<HTMLElement>("[data-index]");
    if (!step || !card || event.defaultPrevented) return;
    const next = list.current?.querySelector<HTMLElement>(`[data-index="${Number(card.dataset["index"]) + step}"]`);
    next?.querySelector<HTMLElement>(".task-card")?.focus();
    event.preventDefault();
  };

  const count = wipCountLabel(lane);
  const cue = columnCue(lane);
  return (
    <section ref={setNodeRef} className={mergeClassNames("lane", isOver && "target")} aria-label={label}>
      <header className="lane-head">
        <h2 className="cut" title={label}>
          {label}
        </h2>
        <span className={mergeClassNames("lane-count", overWip && "over")} role="img" title={count} aria-label={count}>
          {wipLimit === null ? tasks.length : `${tasks.length}/${wipLimit}`}
        </span>
        {onAddTask && (
          <IconButton icon={Plus} size="sm" label={`New task in ${label}`} onClick={() => onAddTask(lane)} />
        )}
      </header>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: the arrows lead from card to card */}
      <div ref={list} className="lane-tasks scroll" onKeyDown={onKeyDown}>
        {tasks.length === 0 && <p className="lane-none meta">No tasks</p>}
        <div style={{ height, paddingTop: before }}>
          {indexes.map((index) => {
            const task = tasks[index] as CrewlineTask | undefined;
            return (
              task && (
                <div key={task.id} ref={measure} data-index={index}>
                  <TaskCard {...{ task, cue, skin, onSelect }} laneLabel={label} isOpen={task.id === openId} />
                </div>
              )
            );
          })}
        </div>
      </div>
    </section>
  );
});

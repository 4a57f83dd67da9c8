/*
 * Draws one column of the board from a lane that has been built beforehand. The generic Lane gets
 * the cards and a function to draw each of them, with the count, the line for older tasks and the
 * button for a new one placed around them. No state is kept here: which card is open and which was
 * moved last both come from the parent.
 */
import { IconButton } from "@core";
import { Plus } from "lucide-react";
import { memo, useCallback } from "react";
import { Lane } from "../../../channels";
import type { CrewlineTask } from "../../../crewline";
import { columnCue, countOf, type KanbanColumn, wipCountLabel } from "./kanban-columns";
import { ShowOlder } from "./show-older";
import { TaskCard, type TaskCardProps } from "./task-card";

export interface KanbanLaneProps extends Pick<TaskCardProps, "skin" | "onSelect"> {
  lane: KanbanColumn;
  openId: string | undefined;
  /** The card that was moved last, which the lane brings into view. */
  movedId: string | null;
  /**
   * Without this the lane has no button for a new task.
   */
  onAddTask?: (lane: KanbanColumn) => void;
  onShowOlder: (() => void) | undefined;
}

/** One column of the board. */
export const KanbanLane = memo(function KanbanLane(props: KanbanLaneProps) {
  const { lane, skin, openId, movedId, onSelect, onAddTask, onShowOlder } = props;
  const { label, tasks, older, wipLimit, overWip } = lane;
  const count = wipCountLabel(lane);
  const cue = columnCue(lane);
  // This is a new function only when one of the listed values changes. openId is among them
  // because isOpen is worked out here.
  const draw = useCallback(
    (task: CrewlineTask) => (
      <TaskCard {...{ task, cue, skin, onSelect }} laneLabel={label} isOpen={task.id === openId} />
    ),
    [cue, skin, onSelect, label, openId],
  );
  return (
    <Lane
      id={lane.key}
      label={label}
      cards={tasks}
      draw={draw}
      movedId={movedId}
      empty={older === 0 && <p className="task-none meta">No tasks</p>}
      end={<ShowOlder count={older} onShow={onShowOlder} />}
      count={
        <span className={overWip ? "task-limit" : undefined} role="img" title={count} aria-label={count}>
          {wipLimit === null ? countOf(lane) : `${countOf(lane)}/${wipLimit}`}
        </span>
      }
      acts={
        onAddTask && <IconButton icon={Plus} size="sm" label={`New task in ${label}`} onClick={() => onAddTask(lane)} />
      }
    />
  );
});

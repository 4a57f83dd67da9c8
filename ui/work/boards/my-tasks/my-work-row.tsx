/*
 * Draws one task of My Work as a list item with a tick button, its title, the reason it is listed,
 * its due label and a status button. The row changes nothing itself: both buttons pass the task to
 * the callbacks of the page. MY_WORK_NEXT_STATUS is shared with that page, so the status button is
 * enabled for the statuses that have a next step there.
 */
import { Icon, mergeClassNames } from "@core";
import { Circle, CircleCheck } from "lucide-react";
import { CREWLINE_BOARD_STATUSES, type CrewlineTask, isClosedStatus } from "../../../crewline";
import { PriorityMark, TaskKey } from "../frame/task-signs";
import { myWorkDueLabel } from "./my-work-due-label";

/** What the next step of a task is. From any other status there is none. */
export const MY_WORK_NEXT_STATUS: Readonly<Record<string, string>> = {
  todo: "in_progress",
  in_progress: "review",
  blocked: "in_progress",
  review: "done",
};

export interface MyWorkRowProps {
  task: CrewlineTask;
  now: Date;
  onToggleComplete: (task: CrewlineTask) => void;
  onCycleStatus: (task: CrewlineTask) => void;
}

export function MyWorkRow({ task, now, onToggleComplete, onCycleStatus }: MyWorkRowProps) {
  const { status, priority, key, relation, title } = task;
  const isDone = status === "done";
  // A task that is done gets no due label, so it cannot show as overdue; its place in the row
  // stays, but empty.
  const due = isDone ? null : myWorkDueLabel(task.dueDate, now);
  // The page's toggle decides by isClosedStatus too, so the words name what the click will do.
  const toggle = isClosedStatus(status) ? "Reopen task" : "Mark done";
  const canCycle = status in MY_WORK_NEXT_STATUS;
  return (
    <li className={mergeClassNames("my-work-row", isDone && "closed")}>
      <button
        type="button"
        className="my-work-tick"
        title={toggle}
        aria-label={`${toggle}: ${title}`}
        onClick={() => onToggleComplete(task)}
      >
        <Icon icon={isDone ? CircleCheck : Circle} />
      </button>
      <span className="my-work-title">
        <PriorityMark priority={priority} />
        <span className="cut" title={title}>
          {title}
        </span>
        {key && <TaskKey>{key}</TaskKey>}
      </span>
      <span className="my-work-why cut" title={relation && "Why this task is in My Work"}>
        {relation}
      </span>
      <span className={mergeClassNames("my-work-due", due?.tone)}>{due?.text}</span>
      <button
        type="button"
        className="my-work-status"
        disabled={!canCycle}
        title={canCycle ? "Cycle status" : `Status '${status}' cannot be cycled automatically`}
        onClick={() => onCycleStatus(task)}
      >
        {CREWLINE_BOARD_STATUSES.find((known) => known.key === status)?.label ?? status}
      </button>
    </li>
  );
}

/*
 * Draws the upper part of the task pane: title, status and facts, the assignee and the
 * description. It holds no state: `inspected` supplies the current task together with the
 * functions that change it, and these are passed on to the assignee menu and the description
 * editor.
 */
import { StatusCue } from "@core";
import { type CrewlineAgent, crewlineStatusLabel, taskStatusCue } from "../../../crewline";
import { TASK_STATUS_TONES, TaskPriority } from "../parts/status-chip";
import { AssigneeMenu } from "./assignee-menu";
import { TaskDescription } from "./task-description";
import { TaskOriginLink } from "./task-origin-link";
import type { InspectedTask } from "./use-inspected-task";

export interface TaskDetailsProps {
  inspected: InspectedTask;
  agents: readonly CrewlineAgent[] | undefined;
  /**
   * The description can be read-only even when this is false: a text that arrived cut must not be
   * saved over the whole one. Assigning stays possible then.
   */
  readOnly: boolean;
  /**
   * Also called once the link to the originating chat has been followed, so the pane does not stay
   * in front of it.
   */
  onClose: () => void;
}

/** What a task is, who does it, and what it is about. */
export function TaskDetails({ inspected, agents, readOnly, onClose }: TaskDetailsProps) {
  const { task, assignee, isAssigning, assign, describe } = inspected;
  // Missing story points count as 0, and 0 is not shown.
  const { title, status, priority, storyPoints = 0, dueDate, description } = task;
  const label = crewlineStatusLabel(status);
  const tone = TASK_STATUS_TONES[status];
  return (
    <div className="task-details">
      <div className="item">
        <StatusCue kind={taskStatusCue(status)} label={label} className="mark" />
        <h2>{title}</h2>
      </div>
      <div className="task-words facts">
        <span className={tone && `tone-${tone}`}>{label}</span>
        {priority && <TaskPriority value={priority} />}
        {storyPoints > 0 && <span>{storyPoints} pts</span>}
        {dueDate && <span>Due {dueDate.slice(0, 10)}</span>}
      </div>
      <div className="item task-assign">
        <AssigneeMenu
          task={task}
          assignee={assignee}
          agents={agents}
          busy={isAssigning}
          readOnly={readOnly}
          onAssign={(agent) => void assign(agent)}
        />
        <TaskOriginLink description={description} onOpen={onClose} />
      </div>
      <TaskDescription
        taskId={task.id}
        text={description}
        readOnly={readOnly || task.isDescriptionCut}
        onSave={describe}
      />
    </div>
  );
}

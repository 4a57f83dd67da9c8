/*
 * Draws a task as a card, in two layers. TaskCard makes it draggable and decides what a click or
 * key does; TaskCardFace only draws, so it can also serve for the copy that is carried. The face
 * ends with Assignee, which shows who has the task. The skin chooses the signs throughout: "new"
 * shows the lane's cue and avatars, while otherwise the priority mark takes the cue's place.
 */
import { AgentRing, Avatar, Clamp, type CueKind, Icon, mergeClassNames, StatusCue } from "@core";
import { useDraggable } from "@dnd-kit/core";
import type { UiMode } from "@shared/bridge";
import { Bot, User } from "lucide-react";
import { type ComponentProps, type KeyboardEvent, memo } from "react";
import { LIFT_KEY, LiftHint } from "../../../channels";
import { type CrewlineTask, isClosedStatus } from "../../../crewline";
import { PriorityMark, TaskKey } from "../frame/task-signs";

export interface TaskCardProps {
  task: CrewlineTask;
  /** The lane that it lies in, and that lane's sign. */
  laneLabel: string;
  cue: CueKind;
  skin: UiMode;
  isOpen?: boolean;
  onSelect: (task: CrewlineTask) => void;
}

/**
 * Further labels are left out without a sign: of five, the first three show.
 */
const MAX_LABELS = 3;

/** A card that can be lifted: with the mouse, a long touch, or its key. */
export const TaskCard = memo(function TaskCard({ onSelect, ...card }: TaskCardProps) {
  const { task } = card;
  // The draggable goes by the task's id, so that id has to be unique among the cards on the board.
  const { attributes, listeners, setNodeRef, isDragging } = useDraggable({ id: task.id });
  const press = (event: KeyboardEvent) => {
    // What ends the move must not open the card.
    if (isDragging) return;
    // Enter and Space stop here and never reach the drag listeners; every other key is passed on
    // to them, or the lift key would do nothing.
    if (event.key === "Enter" || event.key === " ") {
      event.preventDefault();
      onSelect(task);
    } else listeners?.["onKeyDown"]?.(event);
  };
  // The order of the props matters. onKeyDown comes after the spread listeners and replaces
  // theirs, which is why press calls it itself. The undefined role description likewise overrides
  // the one from the attributes.
  return (
    <TaskCardFace
      {...card}
      {...attributes}
      {...listeners}
      ref={setNodeRef}
      isLifted={isDragging}
      data-task={task.id}
      aria-roledescription={undefined}
      aria-label={`Open task ${task.key || task.title}`}
      onClick={() => onSelect(task)}
      onKeyDown={press}
      aria-keyshortcuts={LIFT_KEY}
    >
      <LiftHint />
    </TaskCardFace>
  );
});

/**
 * What TaskCardFace does not name goes on to the article, ref and handlers included. A className
 * is merged with the card's own classes instead of replacing them.
 */
interface TaskCardFaceProps extends Omit<TaskCardProps, "onSelect">, ComponentProps<"article"> {
  isLifted?: boolean;
}

/** How a card looks, also while it is carried. */
export function TaskCardFace({
  task,
  laneLabel,
  cue,
  skin,
  isOpen,
  isLifted,
  className,
  children,
  ...rest
}: TaskCardFaceProps) {
  const { key, title, priority, activeRun, coordinatorMode, storyPoints, labels } = task;
  const isRunning = activeRun?.status === "running";
  return (
    <article
      className={mergeClassNames(
        "task-card",
        isClosedStatus(task.status) && "closed",
        isOpen && "open",
        isLifted && "lifted",
        className,
      )}
      {...rest}
    >
      {skin === "new" ? (
        <StatusCue kind={cue} label={laneLabel} />
      ) : (
        <span className="task-prio">{priority && <PriorityMark priority={priority} />}</span>
      )}
      <Clamp as="div" className="task-title" style={{ "--lines": 3 }}>
        {title}
      </Clamp>
      <div className="facts">
        {key && <TaskKey>{key}</TaskKey>}
        {isRunning && (
          <span className="tone-working" title={activeRun.agentName ? `Running — ${activeRun.agentName}` : "Running"}>
            Running
          </span>
        )}
        {coordinatorMode === "skip" && (
          <span title="coordinatorMode: skip — assigned agents will NOT auto-run this task (execution-exempt)">
            skip
          </span>
        )}
        {Boolean(storyPoints && storyPoints > 0) && <span>{`${storyPoints} pts`}</span>}
        {labels.slice(0, MAX_LABELS).map((label) => (
          <span key={label}>{label}</span>
        ))}
      </div>
      <Assignee task={task} skin={skin} />
      {children}
    </article>
  );
}

/** Who has a task: the face, then the name. */
export function Assignee({ task, skin }: { task: CrewlineTask; skin: UiMode }) {
  const { assigneeName: name, assigneeType, assignedAgentId: id, activeRun } = task;
  const isAgent = assigneeType === "agent";
  // A running run wins over a task that waits for input.
  const ring = activeRun?.status === "running" ? "working" : task.awaitingInput ? "waits" : "idle";
  // Turns percent into a fraction, so 40 becomes 0.4. An unknown progress stays undefined and is
  // not taken for 0.
  const progress = activeRun?.progress === undefined ? undefined : activeRun.progress / 100;
  // The name alone decides: without one the task reads as unassigned, even if it carries an
  // agent's id.
  if (!name) {
    return (
      <>
        <span className={skin === "new" ? "avatar sm nobody" : "mark"} />
        <span className="task-who faint">Unassigned</span>
      </>
    );
  }
  return (
    <>
      {skin === "classic" && (
        <span className="mark">
          <Icon icon={isAgent ? Bot : User} size="sm" />
        </span>
      )}
      {skin === "new" && isAgent && <AgentRing id={id} name={name} size="sm" state={ring} done={progress} />}
      {skin === "new" && !isAgent && <Avatar id={id} name={name} size="sm" />}
      <span className={mergeClassNames("task-who cut", isAgent && "mono")}>{name}</span>
    </>
  );
}

/*
 * Draws one task as a list item, as a row for the new look and as a card for the classic one. Both
 * ask isStuck first, since a blocked or failed task shows its status and result but neither
 * description, time nor steps. Changes are not made here: buttons and menu call onMove with a
 * status or null, and busy disables them meanwhile. Labels, tones, steps and times come from the
 * task rules, which get the skin where the looks differ.
 */
import {
  AgentRing,
  Avatar,
  Button,
  Clamp,
  cutText,
  Icon,
  IconButton,
  Menu,
  mergeClassNames,
  useMenuButton,
} from "@core";
import { ArrowRightLeft, Bot, Circle, CircleCheck, Clock, TriangleAlert, User } from "lucide-react";
import type { ComponentProps } from "react";
import { LongText } from "../../../agents";
import { cleanMessageText, type Skin, withoutFormatting } from "../../record";
import type { ChannelTask } from "./channel-task";
import { CHANNEL_TASK_GROUPS, taskPriorityTone, taskSteps, taskTimeText } from "./task-rules";

/**
 * Takes the attributes of a list item too, so the caller can put draggable and drag handlers on
 * it. The className is taken out and merged, because the rest is spread last and would replace the
 * item's own classes.
 */
export interface TaskItemProps extends ComponentProps<"li"> {
  task: ChannelTask;
  /** A change of it is under way. */
  busy: boolean;
  /** Another status, or null to cancel the task. */
  onMove: (to: string | null) => void;
}

/**
 * Stuck statuses have no group in CHANNEL_TASK_GROUPS and no entry in the table of steps, so
 * neither look offers a way on from them here.
 */
const isStuck = ({ status }: ChannelTask) => status === "blocked" || status === "failed";

type StepsProps = Pick<TaskItemProps, "task" | "busy" | "onMove"> & { skin: Skin };

/** The next steps, and for who can't drag a way to every group. */
function Steps({ task, skin, busy, onMove }: StepsProps) {
  const { button, menu } = useMenuButton();
  // Leaves out the group the task is in: a pending task gets In Progress, Review and Completed.
  // This gives a way to move a task without dragging.
  const items = CHANNEL_TASK_GROUPS.filter(({ key }) => key !== task.status).map(({ key, label }) => ({
    key,
    label,
    // The key is a group's status and never null, so cancelling is left to the step buttons.
    onSelect: () => onMove(key),
  }));
  return (
    <>
      {taskSteps(task.status, skin).map(({ label, to }) => (
        <Button key={label} kind="quiet" small disabled={busy} onClick={() => onMove(to)}>
          {label}
        </Button>
      ))}
      <IconButton icon={ArrowRightLeft} size="sm" label="Move to" disabled={busy} {...button} />
      {menu && <Menu label="Move to" placement="bottom-end" items={items} {...menu} />}
    </>
  );
}

/** Agents write their results as they write messages. */
const resultText = (result: string) => withoutFormatting(cleanMessageText(result)).replace(/\n{2,}/g, "\n");

/**
 * Takes one plain string as its child, since the text goes to LongText whole and is also cut here
 * to the length that LongText asks for.
 */
const Words = ({ className, children }: { className?: string; children: string }) => (
  <div className={mergeClassNames("channel-task-words", className)}>
    <LongText text={children}>{(most) => cutText(children, most)}</LongText>
  </div>
);

/** A task on a line of its own, in the new look. */
export function TaskRow({ task, busy, onMove, className, ...rest }: TaskItemProps) {
  const { title, description, status, priority, result, assigned_to, assigned_type, assigned_name } = task;
  // Decides where the tick leads: a completed task goes back to pending, and another goes straight
  // to completed, whatever steps lie between.
  const isDone = status === "completed";
  const stuck = isStuck(task);
  // Serves as tooltip and, with the title added, as the button's name, as in "Mark complete:
  // Print", which tells the ticks of several rows apart.
  const tick = isDone ? "Reopen" : "Mark complete";
  // Needs its capital letter, as JSX takes a lower-case name for an HTML element. A task without
  // an assigned type gets the plain Avatar.
  const Face = assigned_type === "agent" ? AgentRing : Avatar;
  return (
    <li className={mergeClassNames("item channel-task-row", isDone && "done", className)} {...rest}>
      {stuck ? (
        <span className="mark tone-danger">
          <Icon icon={TriangleAlert} />
        </span>
      ) : (
        <button
          type="button"
          className="mark channel-task-tick"
          title={tick}
          aria-label={`${tick}: ${title}`}
          disabled={busy}
          onClick={() => onMove(isDone ? "pending" : "completed")}
        >
          <Icon icon={isDone ? CircleCheck : Circle} />
        </button>
      )}
      <div className="item-body">
        <div className="channel-task-title">{title}</div>
        {description && !stuck && <Words>{description}</Words>}
        {result && <Words className={stuck ? "tone-danger" : "tone-ok"}>{resultText(result)}</Words>}
      </div>
      <div className="channel-task-acts">{!stuck && <Steps task={task} skin="new" busy={busy} onMove={onMove} />}</div>
      <div className="channel-task-facts">
        <span className="channel-task-priority">
          <span className={`dot ${taskPriorityTone(priority, "new")}`} />
          {stuck ? status : priority}
        </span>
        <span className="channel-task-time">
          {!stuck && (
            <>
              <Icon icon={Clock} size="sm" />
              {taskTimeText(task)}
            </>
          )}
        </span>
        <span className="channel-task-whose">
          {assigned_name && (
            <Face id={assigned_to} name={assigned_name} size="sm" title={assigned_name} label={assigned_name} />
          )}
        </span>
      </div>
    </li>
  );
}

/** A task as a card of a column, in the classic look. */
export function TaskCard({ task, busy, onMove, className, ...rest }: TaskItemProps) {
  // The due date is set to null before the time is worked out, so a card tells a task's age even
  // when the task is due on some day.
  const { title, description, status, priority, result, assigned_type, assigned_name } = task;
  const stuck = isStuck(task);
  // Keeps the two stuck statuses apart by colour, failed in danger and blocked in attention, while
  // a row marks both as danger. Otherwise the colour follows the priority, so a low one is faint.
  const tone = stuck ? (status === "failed" ? "tone-danger" : "tone-attention") : taskPriorityTone(priority, "classic");
  return (
    <li className={mergeClassNames("channel-task-card", className)} {...rest}>
      <span className={`state ${tone}`}>
        <span className="dot" />
        {stuck ? status : priority}
      </span>
      <div className="strong">{title}</div>
      {description && !stuck && (
        <Clamp as="div" className="meta">
          {description}
        </Clamp>
      )}
      {result && (
        <Clamp as="div" className={stuck ? "tone-danger" : "tone-ok"}>
          {resultText(result)}
        </Clamp>
      )}
      <div className="facts">
        <span>
          {assigned_name && <Icon icon={assigned_type === "agent" ? Bot : User} size="sm" />}
          {assigned_name || "unassigned"}
        </span>
        {!stuck && <span>{taskTimeText({ ...task, due_at: null })}</span>}
      </div>
      {!stuck && (
        <div className="channel-task-acts">
          <Steps task={task} skin="classic" busy={busy} onMove={onMove} />
        </div>
      )}
    </li>
  );
}

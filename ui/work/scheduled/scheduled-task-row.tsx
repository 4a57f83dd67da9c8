/*
 * Draws one task as a button in the list, with its icon, title, schedule and either the next run
 * or the state in words. It keeps no state: everything comes from the props, and a click is passed
 * to the parent.
 */
import { Clamp, Icon, mergeClassNames } from "@core";
import { Bell, CircleAlert, CircleCheck, CirclePause, CircleSlash, Clock, type LucideIcon } from "lucide-react";
import type { ScheduledTask } from "./scheduled-records";
import {
  formatScheduleTime,
  type ScheduledTaskState,
  scheduledTaskScheduleLabel,
  scheduledTaskState,
  scheduledTaskTitle,
} from "./scheduled-texts";

const ICONS: Record<ScheduledTaskState["state"], LucideIcon> = {
  active: Clock,
  paused: CirclePause,
  "auto-paused": CircleAlert,
  done: CircleCheck,
  cancelled: CircleSlash,
};

/**
 * A reminder has the bell only while it is active; paused, done or deleted, it takes the icon of
 * that state like an agent task.
 */
export function scheduledTaskIcon(task: ScheduledTask): LucideIcon {
  const { state } = scheduledTaskState(task);
  return state === "active" && task.mode === "notify" ? Bell : ICONS[state];
}

/**
 * The page finds a row by this id to give it focus, so both sides must build the id here.
 */
export const scheduledRowId = (id: string) => `scheduled-${id}`;

export interface ScheduledTaskRowProps {
  task: ScheduledTask;
  /** Runs that the user has not seen. */
  unread: number;
  isCurrent: boolean;
  onOpen: () => void;
}

export function ScheduledTaskRow({ task, unread, isCurrent, onOpen }: ScheduledTaskRowProps) {
  const { state, label } = scheduledTaskState(task);
  // Empty without a next run, which makes an active row say "Not scheduled".
  const next = formatScheduleTime(task.next_run_at, task.timezone);
  return (
    <li>
      <button
        type="button"
        id={scheduledRowId(task.id)}
        className={mergeClassNames("item scheduled-row", unread > 0 && "unread")}
        aria-current={isCurrent || undefined}
        onClick={onOpen}
      >
        <span className={mergeClassNames("mark", state === "auto-paused" && "tone-danger")}>
          <Icon icon={scheduledTaskIcon(task)} />
        </span>
        <span className="item-body">
          <span className="item-line">
            <Clamp className="item-title">{scheduledTaskTitle(task)}</Clamp>
            {unread > 0 && <span className="dot" role="img" aria-label={`${unread} unread`} />}
          </span>
          <span className="meta">{scheduledTaskScheduleLabel(task)}</span>
          <span className="meta">{state === "active" ? (next ? `Next ${next}` : "Not scheduled") : label}</span>
        </span>
      </button>
    </li>
  );
}

import { SHORT_DAY_TIME, timeText } from "@core";
import { dailyScheduleLabel, scheduleLabel } from "../../../../agents";
import { isChannelAdmin } from "../../../members/channel-admin";
import type { ChannelMember } from "../../../record";
import type { ScheduledTask } from "../../../scheduled-tasks";

/** The signed-in user, as far as it decides about scheduled tasks. */
export interface ScheduledTaskViewer {
  id: string;
  isAdmin: boolean;
}

/** Its owner and the admins of the channel and the workspace may change a task. */
export const canEditScheduledTask = (
  task: Pick<ScheduledTask, "created_by">,
  viewer: ScheduledTaskViewer | null,
  members: readonly ChannelMember[] = [],
): boolean =>
  viewer !== null &&
  (isChannelAdmin({ id: viewer.id, role: viewer.isAdmin ? "admin" : "user" }, members) ||
    (Boolean(task.created_by) && task.created_by === viewer.id));

/** In the zone of this device. */
export const formatScheduledTime = (time: string | null): string => timeText(SHORT_DAY_TIME, time, "—");

/** `offset` is the device's, as `Date` has it: minutes from local time to UTC. */
export function scheduleKindLabel(kind: ScheduledTask["schedule_kind"], value: string, offset: number): string {
  if (kind === "daily") return dailyScheduleLabel(value, offset);
  if (kind === "once") return `Once on ${timeText(SHORT_DAY_TIME, value, value)}`;
  const minutes = Number(value);
  return `Every ${Number.isNaN(minutes) ? value : minutes} min`;
}

export const taskScheduleLabel = (task: ScheduledTask, offset: number): string =>
  task.schedule_kind === "daily"
    ? scheduleLabel(task, offset)
    : scheduleKindLabel(task.schedule_kind, task.schedule_value, offset);

import { isChannelAdmin, mayRead } from "../channels/channel-access";
import { Refusal } from "../core/refusal";
import type { Engine } from "../engine";
import type { Person } from "../people/people";
import { nextTime, type Schedule } from "./schedule";
import { isOpen, type ScheduledRun, type ScheduledTask } from "./scheduled-task";

/** Tasks of one person that may be switched on at a time. */
const mostActive = 25;

/** Of one person, paused ones too. */
const mostKept = 100;
/** Of one person, that are deleted or have had their only time: their history stays for a while. */
const mostOver = 100;

const longestInterval = 366 * 24 * 60;

const deletedReason = "cancelled_by_user";
export const isDeleted = ({ disabled_reason }: ScheduledTask): boolean => disabled_reason === deletedReason;

const lastActive = ({ last_run_at, created_at }: ScheduledTask): string => last_run_at ?? created_at;

const isOver = (task: ScheduledTask): boolean =>
  isDeleted(task) || (task.schedule_kind === "once" && task.last_run_at !== null && !task.enabled);

export type TaskChange = Partial<
  Pick<ScheduledTask, "enabled" | "prompt" | "schedule_kind" | "schedule_value" | "timezone">
>;

/** What is wrong with a schedule that a person set by its fields. */
export function faultOf(
  { schedule_kind: kind, schedule_value: value, timezone }: Schedule,
  now: number,
): string | null {
  if (kind === "interval" && !(/^\d+$/.test(value) && Number(value) >= 15)) return "Repeat at least every 15 minutes.";
  if (kind === "interval" && Number(value) > longestInterval) return "Repeat at least once a year.";
  if (kind === "daily" && !/^([01]\d|2[0-3]):[0-5]\d$/.test(value)) return "Enter the time as HH:MM.";
  if (kind === "once" && Number.isNaN(Date.parse(value))) return "Enter a date and time, such as 2026-06-10T09:00:00Z.";
  return nextTime({ schedule_kind: kind, schedule_value: value, timezone }, now) === null
    ? "This time has passed."
    : null;
}

/** Who may change a scheduled task, and how it changes, whether from its person's page or from its channel's. */
export class TaskChanges {
  constructor(private readonly engine: Engine) {}

  /** Refuses one more that is on, and a new one also when too many rest. */
  checkCap(ownerId: string, isNew = true): void {
    const tasks = this.engine.scheduledTasks.ofOwner(ownerId).filter((task) => !isOver(task));
    const refusal = (message: string) => new Refusal(409, message, { code: "active_cap" });
    if (tasks.filter(({ enabled }) => enabled).length >= mostActive)
      throw refusal(`You have ${mostActive} active tasks. Pause or delete one first.`);
    if (isNew && tasks.length >= mostKept) throw refusal(`You have ${mostKept} tasks. Delete one first.`);
  }

  /** Keeps a new one. Of those that are over, the ones that did nothing for longest make room. */
  add(task: ScheduledTask): ScheduledTask {
    const { store, scheduledTasks } = this.engine;
    store.write(() => {
      const over = scheduledTasks
        .ofOwner(task.created_by)
        .filter(isOver)
        .sort((one, other) => lastActive(one).localeCompare(lastActive(other)));
      for (const { id } of over.slice(0, -mostOver)) scheduledTasks.forget(id);
      scheduledTasks.save(task);
    });
    return task;
  }

  /** Its owner, the admins of its channel and those of the workspace may change it. */
  find(person: Person, id: string): ScheduledTask {
    const { scheduledTasks, channels } = this.engine;
    const task = scheduledTasks.get(id);
    const channel = task?.channel_id ? channels.byId(task.channel_id) : undefined;
    const isAdmin = person.role === "admin" || (channel && isChannelAdmin(this.engine, person, channel));
    if (task?.created_by === person.id || (task?.scope === "channel" && isAdmin)) return task;
    if (task && channel && mayRead(this.engine, person, channel))
      throw new Refusal(403, "Only the task owner or a channel admin can change this scheduled task.", {
        code: "not_task_owner",
      });
    throw new Refusal(404, "There is no such scheduled task.", { code: "not_found" });
  }

  /** Of a deleted one, only its history is left. */
  findKept(person: Person, id: string): ScheduledTask {
    const task = this.find(person, id);
    if (isDeleted(task)) throw new Refusal(409, "This task was deleted.", { code: "task_changed" });
    return task;
  }

  change(person: Person, id: string, wanted: TaskChange): ScheduledTask {
    const { store, scheduler, scheduledTasks } = this.engine;
    const task = this.findKept(person, id);
    // Its agent works in their name: with what they may read, and what was allowed to them.
    if (wanted.prompt !== undefined && wanted.prompt !== task.prompt && task.created_by !== person.id)
      throw new Refusal(403, "Only its owner can change what a scheduled task says.", { code: "not_task_owner" });
    const { schedule_kind: kind = task.schedule_kind, schedule_value: value = task.schedule_value } = wanted;
    const isMoved = [wanted.schedule_kind, wanted.schedule_value, wanted.timezone].some((part) => part !== undefined);
    const changed: ScheduledTask = {
      ...{ ...task, schedule_kind: kind, prompt: wanted.prompt ?? task.prompt },
      schedule_value: kind === "daily" ? value.padStart(5, "0") : value,
      timezone: wanted.timezone ?? task.timezone,
      weekdays: kind === task.schedule_kind ? task.weekdays : null,
      // A new time starts a one-off task again: it cannot be resumed.
      enabled: wanted.enabled ?? (task.enabled || (isMoved && task.schedule_kind === "once" && !task.next_run_at)),
    };
    const fault = isMoved || wanted.enabled ? faultOf(changed, scheduler.now()) : null;
    if (fault) throw new Refusal(400, fault);
    if (task.mode === "notify" && kind !== "once") throw new Refusal(400, "A reminder is one-off.");
    if (changed.enabled && !task.enabled) {
      this.checkCap(task.created_by, false);
      Object.assign(changed, { disabled_reason: null, last_error: null });
    }
    const isPlanned = isMoved || changed.enabled !== task.enabled;
    const next = isPlanned ? scheduler.plan(changed) : changed;
    store.write(() => {
      scheduledTasks.save(next);
      // What was allowed was allowed for the old words.
      if (next.prompt !== task.prompt) scheduledTasks.grants.revokeAll(task.id);
    });
    return next;
  }

  remove(person: Person, id: string): void {
    const { store, scheduledTasks } = this.engine;
    const task = this.find(person, id);
    store.write(() =>
      scheduledTasks.save({ ...task, enabled: false, next_run_at: null, disabled_reason: deletedReason }),
    );
  }

  run(person: Person, id: string): ScheduledRun {
    const { scheduler, scheduledTasks } = this.engine;
    const task = this.findKept(person, id);
    if (scheduledTasks.runs(task.id).some(isOpen))
      throw new Refusal(409, "This task is already running.", { code: "run_in_progress" });
    const { run } = scheduledTasks.begin(task, new Date(scheduler.now()).toISOString(), "manual");
    if (run.outcome === "blocked") throw new Refusal(502, run.reason ?? "No run could be made.", { code: "blocked" });
    return run;
  }
}

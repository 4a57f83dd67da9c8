import { deviceTimeZone } from "@core";
import {
  localTimeToUtc,
  normaliseWeekdays,
  type RoutineTemplate,
  routineTemplateDefaults,
  weekdaySetLabel,
} from "../../../../agents";
import type { ScheduledTask } from "../../../scheduled-tasks";
import { scheduleKindLabel } from "./channel-schedule";
import type { NewChannelTask } from "./channel-task-requests";

export const SCHEDULE_MIN_INTERVAL_MINUTES = 15;
export const SCHEDULED_PROMPT_MAX_CHARS = 2000;
export const ALL_WEEKDAYS: readonly number[] = [0, 1, 2, 3, 4, 5, 6];
const DAILY_TIME_PATTERN = /^([01]\d|2[0-3]):[0-5]\d$/;

/** The clock of this device. */
export interface DeviceTime {
  /** As `Date` has it: minutes from local time to UTC. */
  offset: number;
  zone: string;
}

export const deviceTime = (): DeviceTime => ({
  offset: new Date().getTimezoneOffset(),
  zone: deviceTimeZone(),
});

export interface TaskForm {
  agentId: string;
  mode: "prompt" | "skill";
  prompt: string;
  skillId: string;
  kind: ScheduledTask["schedule_kind"];
  /** Local times, as their fields have them. */
  onceAt: string;
  minutes: string;
  dailyAt: string;
  weekdays: readonly number[];
}

export const FRESH_FORM: TaskForm = {
  ...{ agentId: "", mode: "prompt", prompt: "", skillId: "" },
  ...{ kind: "daily", onceAt: "", minutes: "30", dailyAt: "09:00", weekdays: ALL_WEEKDAYS },
};

export function withTemplate(form: TaskForm, template: RoutineTemplate): TaskForm {
  const { kind, prompt, dailyLocal, intervalMinutes } = routineTemplateDefaults(template);
  return {
    ...{ ...form, mode: "prompt", prompt, kind },
    dailyAt: dailyLocal ?? form.dailyAt,
    minutes: intervalMinutes ?? form.minutes,
  };
}

/** When a task would run, as the engine is told; null while the form does not say it. */
export interface PlannedTime {
  value: string;
  /** Only these days; null for every day. */
  days: number[] | null;
}

/** `hasWeekdays` is whether the engine can keep to some days. */
export function plannedTime(form: TaskForm, hasWeekdays: boolean, { offset }: DeviceTime, now: number) {
  const planned = (value: string | null, days: number[] | null = null): PlannedTime | null =>
    value === null ? null : { value, days };
  if (form.kind === "once") {
    const at = new Date(form.onceAt);
    return planned(at.getTime() > now ? at.toISOString() : null);
  }
  if (form.kind === "interval") {
    const minutes = Number(form.minutes);
    const isLongEnough = Number.isFinite(minutes) && minutes >= SCHEDULE_MIN_INTERVAL_MINUTES;
    return planned(isLongEnough ? String(Math.trunc(minutes)) : null);
  }
  if (hasWeekdays && form.weekdays.length === 0) return null;
  const days = hasWeekdays ? normaliseWeekdays(form.weekdays) : null;
  // Some days are those of this zone; a time of every day is kept in UTC.
  if (days) return planned(DAILY_TIME_PATTERN.test(form.dailyAt) ? form.dailyAt : null, days);
  return planned(localTimeToUtc(form.dailyAt, offset));
}

/** What is sent, once the form says all that is needed. */
export function newTaskOf(form: TaskForm, time: PlannedTime | null, { zone }: DeviceTime): NewChannelTask | null {
  const { agentId, mode, skillId, kind } = form;
  const prompt = form.prompt.trim();
  const isSaid = mode === "skill" ? skillId : prompt && form.prompt.length <= SCHEDULED_PROMPT_MAX_CHARS;
  if (!agentId || !isSaid || !time) return null;
  return {
    agent_id: agentId,
    ...(mode === "skill" ? { skill_id: skillId } : { prompt }),
    ...{ schedule_kind: kind, schedule_value: time.value },
    ...(time.days && { timezone: zone, weekdays: time.days }),
  };
}

/** How often, within a sentence. */
export function cadenceOf(kind: TaskForm["kind"], { value, days }: PlannedTime, { offset, zone }: DeviceTime): string {
  if (days) return `${weekdaySetLabel(days.join())} ${value} (${zone})`;
  return scheduleKindLabel(kind, value, offset).replace(/^Once on /, "once on ");
}

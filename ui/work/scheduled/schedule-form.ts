/*
 * Holds the rules of the edit form apart from its display: turning a task into form fields,
 * comparing the two, checking them and describing the difference. A task becomes a form, the form
 * and the task give a patch with only what differs, and that patch gives the rows to confirm. The
 * functions keep no state, and the validation takes the current time as an argument.
 */
import type { ScheduledTaskPatch } from "./scheduled-client";
import type { ScheduledTask } from "./scheduled-records";
import { scheduledTaskScheduleLabel } from "./scheduled-texts";

/**
 * The interval message in validateScheduleForm spells this number out, so the two have to change
 * together.
 */
export const MIN_INTERVAL_MINUTES = 15;

export interface ScheduleForm {
  text: string;
  kind: ScheduledTask["schedule_kind"];
  value: string;
  zone: string;
}

/**
 * A task without a prompt becomes a form with blank text, and scheduleEditPatch treats the two as
 * equal.
 */
export const scheduleFormOf = ({ prompt, schedule_kind, schedule_value, timezone }: ScheduledTask): ScheduleForm => ({
  ...{ text: prompt ?? "", kind: schedule_kind, value: schedule_value, zone: timezone },
});

/**
 * Trims only the form's side, so "07:00 " still equals a stored "07:00" and stray spaces do not
 * count as a change.
 */
const isMoved = ({ kind, value, zone }: ScheduleForm, task: ScheduledTask): boolean =>
  kind !== task.schedule_kind || value.trim() !== task.schedule_value || zone.trim() !== task.timezone;

/** What the form changes about the task. */
export function scheduleEditPatch(form: ScheduleForm, task: ScheduledTask): ScheduledTaskPatch {
  const text = form.text.trim();
  // The three schedule fields travel together: moving a daily task from 07:00 to 08:00 also sends
  // its kind and timezone. Spreading false adds no key, so an untouched form gives an empty
  // object, which the form reads as no changes.
  return {
    ...(text !== (task.prompt ?? "").trim() && { prompt: text }),
    ...(isMoved(form, task) && {
      schedule_kind: form.kind,
      schedule_value: form.value.trim(),
      timezone: form.zone.trim(),
    }),
  };
}

export interface ScheduleChange {
  label: string;
  from: string;
  to: string;
}

/** The changes as the user confirms them. */
export function scheduleChangeRows(patch: ScheduledTaskPatch, task: ScheduledTask): ScheduleChange[] {
  const { prompt, schedule_kind: kind, schedule_value: value = "", timezone = "UTC" } = patch;
  const rows: ScheduleChange[] = [];
  if (prompt !== undefined) {
    const label = task.mode === "notify" ? "Reminder text" : "Instructions";
    rows.push({ label, from: task.prompt || "(none)", to: prompt });
  }
  if (kind) {
    // The patch carries no weekdays. The new label keeps the task's own only if it was daily and
    // stays daily; for a change to or from another kind they would mean nothing.
    const weekdays = kind === "daily" && task.schedule_kind === "daily" ? task.weekdays : null;
    const next = { schedule_kind: kind, schedule_value: value, timezone, weekdays };
    rows.push({ label: "Schedule", from: scheduledTaskScheduleLabel(task), to: scheduledTaskScheduleLabel(next) });
  }
  return rows;
}

function isTimeZone(zone: string): boolean {
  try {
    // The constructor throws a RangeError for a zone it does not know, so the runtime's own zone
    // data decides and no list is needed here.
    return Boolean(new Intl.DateTimeFormat("en-US", { timeZone: zone }));
  } catch {
    return false;
  }
}

/** Why the form cannot be saved; null when it can. */
export function validateScheduleForm(form: ScheduleForm, now: number, task: ScheduledTask): string | null {
  // The checks run in order and the first fault is returned, so the zone is judged before the
  // time.
  const { text, kind, value, zone } = form;
  const isReminder = task.mode === "notify";
  // A task that runs a skill has no text of its own.
  if (!text.trim() && task.prompt) return isReminder ? "Enter the reminder text." : "Enter the instructions.";
  if (isReminder && kind !== "once") return "A reminder is one-off: pick a single date and time.";
  if (!zone.trim()) return "Enter a timezone, for example Asia/Ho_Chi_Minh.";
  if (!isTimeZone(zone.trim())) return "That timezone is not recognised.";
  if (kind === "once") {
    const at = Date.parse(value);
    if (Number.isNaN(at)) return "Pick a date and time.";
    // A past time passes if the schedule is untouched, so the text of a one-off task that has
    // already run can still be edited.
    return at > now || !isMoved(form, task)
      ? null
      : "This one-off time has passed. Pick a new time to run it again, or save only the text.";
  }
  if (kind === "interval") {
    const minutes = Number(value.trim() || Number.NaN);
    // "15" and "90" pass; "14", "20.5" and a blank field do not.
    return Number.isInteger(minutes) && minutes >= MIN_INTERVAL_MINUTES ? null : "Repeat at least every 15 minutes.";
  }
  // Takes "7:05" and "23:59", and refuses "24:00" and "7:5".
  return /^([01]?\d|2[0-3]):[0-5]\d$/.test(value.trim()) ? null : "Enter the time as HH:MM.";
}

/** The device's local time of a moment, as its input wants it. */
export function localInputOf(iso: string): string {
  const at = new Date(iso);
  if (Number.isNaN(at.getTime())) return "";
  // toISOString prints UTC, so the moment is first shifted by the offset, which is negative east
  // of UTC. At UTC+2 it is -120 minutes, so 05:00Z becomes 07:00. The first 16 characters end at
  // the minutes; seconds are dropped.
  return new Date(at.getTime() - at.getTimezoneOffset() * 60_000).toISOString().slice(0, 16);
}

export function isoOfLocalInput(local: string): string {
  const at = new Date(local);
  // A date and time without an offset is read as local time, which undoes localInputOf. The check
  // comes first because toISOString throws on an invalid date.
  return Number.isNaN(at.getTime()) ? "" : at.toISOString();
}

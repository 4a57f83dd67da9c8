/*
 * Words for how often a mission repeats, how it stands and who runs it. The functions are pure and
 * take schedules that were already parsed, so the panel, the runner choice and the outcome of a
 * set-up share the same wording. Values they do not know are shown in a readable form instead of
 * failing.
 */
import { countText } from "@core";
import type { ProposalSchedule } from "../proposals/parse-proposals";
import { type MissionNote, noteOf } from "../requests/mission-messages";
import { capabilityLabel, type MissionSchedule, type ScheduleRunnerList } from "./mission-schedule";

/**
 * The position is the weekday number used on the wire, so Sunday has to stay at 0.
 */
export const WEEKDAYS = ["Sunday", "Monday", "Tuesday", "Wednesday", "Thursday", "Friday", "Saturday"] as const;

const MINUTES_A_DAY = 1440;

const MISSION_SCHEDULE_STOP_REASONS: ReadonlyMap<string, string> = new Map([
  ["paused_by_user", "Paused"],
  ["completed", "Finished (one-time)"],
  ["dead_letter", "Stopped after repeated failures"],
  ["owner_inactive", "Stopped: your account is inactive"],
  ["owner_not_found", "Stopped: your account was not found"],
  ["owner_has_no_email", "Stopped: your account has no email"],
  ["conversation_unavailable", "Stopped: its chat is gone"],
  ["agent_unavailable", "Stopped: the agent is unavailable"],
  ["agent_is_app", "Stopped: app agents cannot run schedules"],
  ["agent_not_permitted", "Stopped: you no longer have access to the agent"],
]);

/** "Tue, Mar 5, 09:00" in the schedule's own time zone. */
export function formatMissionScheduleTime(time: string, timeZone: string): string {
  // Both an unknown time zone and an unreadable date make `Intl` throw a RangeError. The raw text
  // is then shown, since one bad schedule must not break the drawing of the list.
  try {
    return new Intl.DateTimeFormat("en-US", {
      timeZone,
      weekday: "short",
      month: "short",
      day: "numeric",
      hour: "2-digit",
      minute: "2-digit",
      hourCycle: "h23",
    }).format(new Date(time));
  } catch {
    return time;
  }
}

function intervalText(value: string): string {
  const minutes = Number(value);
  // Written as a negation so that NaN is caught along with zero and negatives: "x" becomes NaN,
  // and NaN > 0 is false.
  if (!(minutes > 0)) return "Repeats";
  if (minutes === MINUTES_A_DAY) return "Every day";
  // Whole days come before hours: 2880 / 1440 gives "Every 2 days". Other values from 60 up are
  // rounded to hours, so 90 / 60 = 1.5 reads "Every 2 hours".
  if (minutes % MINUTES_A_DAY === 0) return `Every ${minutes / MINUTES_A_DAY} days`;
  return minutes < 60 ? `Every ${minutes} min` : `Every ${Math.round(minutes / 60)} hours`;
}

function daysText(weekdays: readonly number[] | null): string {
  if (!weekdays) return "day";
  // Compares the order too. [5, 1] is no match and keeps its order as "Fri, Mon", while a single
  // day is written in full.
  if (weekdays.join() === "1,2,3,4,5") return "weekday";
  const names = weekdays.map((day) => WEEKDAYS[day] ?? "");
  return names.length === 1 ? names.join() : names.map((name) => name.slice(0, 3)).join(", ");
}

export function scheduleCadenceLabel({ kind, value, timezone, weekdays }: ProposalSchedule): string {
  switch (kind) {
    case "once":
      return `Once, ${formatMissionScheduleTime(value, timezone)}`;
    case "interval":
      return intervalText(value);
    case "daily":
      return `Every ${daysText(weekdays)} at ${value} (${timezone})`;
  }
}

export function scheduleStateNote(schedule: MissionSchedule): MissionNote {
  const { enabled, nextRunAt, timezone, lastError, disabledReason: reason } = schedule;
  if (enabled) {
    const next = nextRunAt ? `Next run ${formatMissionScheduleTime(nextRunAt, timezone)}` : "Waiting for its next run";
    // Drops a leading machine code, so "timed_out: No answer" reads "No answer". An error makes
    // the note a warning even though the repeat is still on.
    return lastError ? noteOf("warn", `${next}. ${lastError.replace(/^[a-z_]+:\s+/, "")}`) : noteOf("ok", next);
  }
  if (!reason) return noteOf("warn", "Paused");
  // An unknown reason is shown with spaces for its underscores: "quota_exceeded" becomes "Stopped:
  // quota exceeded".
  const text = MISSION_SCHEDULE_STOP_REASONS.get(reason) ?? `Stopped: ${reason.replaceAll("_", " ")}`;
  return noteOf(reason === "paused_by_user" || reason === "completed" ? "info" : "warn", text);
}

export function scheduleRunnerNote({ taskCapability }: Pick<MissionSchedule, "taskCapability">): string | null {
  // Undefined and null differ: undefined means the schedule says nothing about a runner, so no
  // line is shown, while null means automatic.
  if (taskCapability === undefined) return null;
  return `Runs as: ${taskCapability === null ? "Automatic" : capabilityLabel(taskCapability)}`;
}

export function scheduleRunnerOptions(list: ScheduleRunnerList | null, value: string) {
  const automatic = list && (list.defaultLabel ?? list.defaultCapability.replaceAll("-", " "));
  const options = [
    { value: "", label: automatic ? `Automatic (${automatic})` : "Automatic" },
    ...(list?.suggestions ?? []).map(({ capability, label, agents }) => ({
      value: capability,
      label: agents === null ? label : `${label} (${countText(agents, "agent")})`,
    })),
  ];
  // The current runner may be absent from the suggestions. It is then added at the end, so the
  // select can still show the value it holds. The empty value matches the automatic option.
  const isListed = options.some((option) => option.value === value);
  return isListed ? options : [...options, { value, label: capabilityLabel(value) }];
}

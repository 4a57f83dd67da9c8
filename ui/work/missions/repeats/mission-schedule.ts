/*
 * Turns untyped engine answers about repeating missions into typed values: the schedules
 * themselves, and the list of who can run them. Both parsers give null when the answer lacks what
 * it cannot do without, and otherwise replace a bad optional field by null, a default or nothing.
 * Callers can therefore rely on the types without checking fields again.
 */
import { isRecord } from "@shared/is-record";
import { isCapability } from "../mission/mission-task";
import { filledText, recordsIn, textUpTo } from "../mission/wire-fields";
import { isDate, type ProposalSchedule, parseWeekdays, scheduleKindOf } from "../proposals/parse-proposals";

/** A mission that begins anew at each run. */
export interface MissionSchedule extends ProposalSchedule {
  id: string;
  conversationId: string | null;
  title: string;
  goal: string;
  lastRunAt: string | null;
  enabled: boolean;
  disabledReason: string | null;
  lastError: string | null;
  /**
   * Only the number of tasks is kept; it is 0 when the answer has no array of them.
   */
  taskCount: number;
  /** Null for automatic; absent where the engine offers no choice. */
  taskCapability?: string | null;
}

/**
 * One to 64 letters, digits, underscores or hyphens, so an id holds no slash, dot or space.
 */
const SCHEDULE_ID = /^[\w-]{1,64}$/;
export const isScheduleId = (value: unknown): value is string => typeof value === "string" && SCHEDULE_ID.test(value);

const dateOrNull = (value: unknown): string | null => (isDate(value) ? value : null);

export function parseMissionSchedule(from: unknown): MissionSchedule | null {
  if (!isRecord(from)) return null;
  const { id, last_error: lastError, task_capability: capability, tasks } = from;
  const kind = scheduleKindOf(from["schedule_kind"]);
  const goal = textUpTo(from["goal"], 4000);
  const value = textUpTo(from["schedule_value"], 64);
  const timezone = textUpTo(from["timezone"], 64);
  // Without any one of these there is no usable schedule, so the whole record is given up. A goal
  // of blanks counts as missing.
  if (!isScheduleId(id) || !kind || !goal.trim() || !value || !timezone) return null;
  // Only a literal true enables a schedule. A capability that came but is not valid becomes null,
  // while one that did not come leaves the key out, which keeps "automatic" apart from "no
  // choice".
  return {
    id,
    conversationId: filledText(from["conversation_id"]),
    title: textUpTo(from["title"], 300),
    goal,
    kind,
    value,
    timezone,
    weekdays: parseWeekdays(from["weekdays"]),
    nextRunAt: dateOrNull(from["next_run_at"]),
    lastRunAt: dateOrNull(from["last_run_at"]),
    enabled: from["enabled"] === true,
    disabledReason: filledText(from["disabled_reason"]),
    lastError: typeof lastError === "string" ? lastError.slice(0, 300) : null,
    taskCount: Array.isArray(tasks) ? tasks.length : 0,
    ...(capability !== undefined && { taskCapability: isCapability(capability) ? capability : null }),
  };
}

export interface ScheduleRunnerList {
  suggestions: { capability: string; label: string; agents: number | null }[];
  defaultCapability: string;
  defaultLabel: string | null;
  source: "crewline" | "curated";
}

/** "seo-audit" as "Seo audit". */
export const capabilityLabel = (capability: string): string => {
  const words = capability.replaceAll("-", " ");
  return words.charAt(0).toUpperCase() + words.slice(1);
};

/**
 * Takes 0 and 12, but gives null for -1, 2.5 and the text "12".
 */
const wholeOrNull = (value: unknown) => (Number.isInteger(value) && Number(value) >= 0 ? Number(value) : null);

export function parseScheduleRunners(from: unknown): ScheduleRunnerList | null {
  if (!isRecord(from) || !Array.isArray(from["suggestions"])) return null;
  const fallback = from["default_capability"];
  // Trimmed first, then measured: a label over 40 characters is dropped below, not cut.
  const label = typeof from["default_label"] === "string" ? from["default_label"].trim() : "";
  return {
    suggestions: recordsIn(from["suggestions"], 50).flatMap(({ capability, label: named, agents }) => {
      // An empty array makes flatMap skip this entry, so one bad suggestion does not cost the
      // others.
      if (!isCapability(capability)) return [];
      const words = textUpTo(named, 80);
      // A blank label is replaced by one made from the capability.
      return [{ capability, label: words.trim() ? words : capabilityLabel(capability), agents: wholeOrNull(agents) }];
    }),
    defaultCapability: isCapability(fallback) ? fallback : "research",
    defaultLabel: label && label.length <= 40 ? label : null,
    source: from["source"] === "crewline" ? "crewline" : "curated",
  };
}

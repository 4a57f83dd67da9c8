import { textOf } from "@core";
import { isRecord } from "@shared/is-record";

/** What an agent does, or of what the user is reminded, by itself. */
export interface ScheduledTask {
  id: string;
  prompt: string | null;
  schedule_kind: "once" | "interval" | "daily";
  /** An ISO time, whole minutes, or HH:MM in the zone. */
  schedule_value: string;
  timezone: string;
  weekdays: string | null;
  next_run_at: string | null;
  last_run_at: string | null;
  enabled: boolean;
  last_error: string | null;
  disabled_reason: string | null;
  scope: "personal" | "channel";
  mode: "agent" | "notify";
  agent_name: string | null;
  agent_slug: string | null;
  channel_slug: string | null;
  channel_name: string | null;
  goal: string | null;
  created_at: string | null;
}

/** One time at which a task came due. */
export interface ScheduledRun {
  id: string;
  task_id: string;
  scheduled_for: string;
  status: string;
  outcome: string | null;
  reason: string | null;
  attempt_count: number;
  finished_at: string | null;
  completed_at: string | null;
  delivery_status: string | null;
  trace_id: string | null;
  hold_cause: string | null;
  acted_outward: boolean;
}

/** How the engine has read what somebody wants to schedule. */
export interface ScheduledTaskPreview {
  previewId: string;
  instructions: string;
  name: string;
  scheduleHuman: string;
  cron: string | null;
  runAt: string | null;
  intervalMinutes: number | null;
  timezone: string;
  nextRunAt: string | null;
  permissions: string[];
  destination: string;
}

const text = (value: unknown): string | null => textOf(value) ?? null;
const isOn = (value: unknown): boolean => value === true || value === 1;
const KINDS = ["once", "interval", "daily"] as const;

export function parseScheduledTask(value: unknown): ScheduledTask | null {
  if (!isRecord(value)) return null;
  const { id, prompt, schedule_value: when } = value;
  const kind = KINDS.find((known) => known === value.schedule_kind);
  if (typeof id !== "string" || !id || !kind) return null;
  return {
    weekdays: text(value.weekdays),
    next_run_at: text(value.next_run_at),
    last_run_at: text(value.last_run_at),
    last_error: text(value.last_error),
    disabled_reason: text(value.disabled_reason),
    agent_name: text(value.agent_name),
    agent_slug: text(value.agent_slug),
    channel_slug: text(value.channel_slug),
    channel_name: text(value.channel_name),
    goal: text(value.goal),
    created_at: text(value.created_at),
    id,
    prompt: typeof prompt === "string" ? prompt : null,
    schedule_kind: kind,
    schedule_value: when === null || when === undefined ? "" : String(when),
    timezone: text(value.timezone) ?? "UTC",
    enabled: isOn(value.enabled),
    scope: value.scope === "personal" ? "personal" : "channel",
    mode: value.mode === "notify" ? "notify" : "agent",
  };
}

export function parseScheduledRun(value: unknown): ScheduledRun | null {
  if (!isRecord(value)) return null;
  const [id, task_id, scheduled_for] = [value.id, value.task_id, value.scheduled_for].map(text);
  if (!id || !task_id || !scheduled_for) return null;
  return {
    outcome: text(value.outcome),
    reason: text(value.reason),
    finished_at: text(value.finished_at),
    completed_at: text(value.completed_at),
    delivery_status: text(value.delivery_status),
    trace_id: text(value.trace_id),
    hold_cause: text(value.hold_cause),
    ...{ id, task_id, scheduled_for },
    status: text(value.status) ?? "unknown",
    attempt_count: typeof value.attempt_count === "number" ? value.attempt_count : 0,
    acted_outward: isOn(value.acted_outward),
  };
}

export function parseScheduledTaskPreview(value: unknown): ScheduledTaskPreview | null {
  if (!isRecord(value)) return null;
  const [previewId, instructions] = [text(value.previewId), text(value.instructions)];
  if (!previewId || !instructions) return null;
  const { intervalMinutes: minutes, permissions } = value;
  return {
    cron: text(value.cron),
    runAt: text(value.runAt),
    nextRunAt: text(value.nextRunAt),
    ...{ previewId, instructions },
    name: text(value.name) ?? "Scheduled task",
    scheduleHuman: text(value.scheduleHuman) ?? "",
    intervalMinutes: typeof minutes === "number" && Number.isFinite(minutes) ? minutes : null,
    timezone: text(value.timezone) ?? "UTC",
    permissions: Array.isArray(permissions) ? permissions.flatMap((entry) => text(entry) ?? []) : [],
    destination: text(value.destination) ?? "",
  };
}

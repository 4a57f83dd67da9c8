import { listOf, textOf } from "@core";
import { isRecord } from "@shared/is-record";

/** What an agent does, or of what somebody is reminded, by itself: in a channel, or for one person. */
export interface ScheduledTask {
  id: string;
  /** The member id of the agent. */
  agent_id: string | null;
  agent_name: string | null;
  agent_slug: string | null;
  prompt: string | null;
  /** Run in place of a prompt. */
  skill_id: string | null;
  schedule_kind: "once" | "interval" | "daily";
  /** An ISO time, whole minutes, or HH:MM in the zone. */
  schedule_value: string;
  timezone: string;
  /** Numbers of days, such as "1,2,3"; null for every day. */
  weekdays: string | null;
  next_run_at: string | null;
  last_run_at: string | null;
  enabled: boolean;
  last_error: string | null;
  disabled_reason: string | null;
  scope: "personal" | "channel";
  mode: "agent" | "notify";
  channel_slug: string | null;
  channel_name: string | null;
  goal: string | null;
  /** The user whose task it is. */
  created_by: string | null;
  created_at: string | null;
}

const text = (value: unknown): string | null => textOf(value) ?? null;
const KINDS = ["once", "interval", "daily"] as const;

export const isScheduledTaskEnabled = ({ enabled }: { enabled?: unknown }): boolean =>
  enabled === true || enabled === 1;

export function parseScheduledTask(value: unknown): ScheduledTask | null {
  if (!isRecord(value)) return null;
  const { id, prompt, schedule_value: when } = value;
  const kind = KINDS.find((known) => known === value.schedule_kind);
  if (typeof id !== "string" || !id || !kind) return null;
  return {
    agent_id: text(value.agent_id),
    agent_name: text(value.agent_name),
    agent_slug: text(value.agent_slug),
    skill_id: text(value.skill_id),
    weekdays: text(value.weekdays),
    next_run_at: text(value.next_run_at),
    last_run_at: text(value.last_run_at),
    last_error: text(value.last_error),
    disabled_reason: text(value.disabled_reason),
    channel_slug: text(value.channel_slug),
    channel_name: text(value.channel_name),
    goal: text(value.goal),
    created_by: text(value.created_by),
    created_at: text(value.created_at),
    id,
    prompt: typeof prompt === "string" ? prompt : null,
    schedule_kind: kind,
    schedule_value: when === null || when === undefined ? "" : String(when),
    timezone: text(value.timezone) ?? "UTC",
    enabled: isScheduledTaskEnabled(value),
    scope: value.scope === "personal" ? "personal" : "channel",
    mode: value.mode === "notify" ? "notify" : "agent",
  };
}

export const parseScheduledTasks = (value: unknown): ScheduledTask[] =>
  listOf(value).flatMap((entry) => parseScheduledTask(entry) ?? []);

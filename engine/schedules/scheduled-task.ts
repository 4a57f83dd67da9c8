import { type Records, recordsOf } from "../core/records";
import type { Store } from "../core/store";
import type { Appointment } from "./scheduler";

/** What an agent does, or of what a person is reminded, by itself. */
export interface ScheduledTask extends Appointment {
  scope: "personal" | "channel";
  mode: "agent" | "notify";
  agent_id: string;
  agent_name: string;
  agent_slug: string;
  prompt: string | null;
  /** In place of a prompt. */
  skill_id?: string;
  goal?: string;
  disabled_reason: "cancelled_by_user" | "failure_streak" | "agent_left_the_channel" | "channel_deleted" | null;
  last_error: string | null;
  channel_id?: string;
  channel_slug?: string;
  channel_name?: string;
  created_by: string;
  created_at: string;
}

export type ScheduledOutcome = "succeeded" | "failed" | "waiting" | "blocked" | "skipped" | "interrupted";

/** One time at which a scheduled task came due, and what came of it. */
export interface ScheduledRun {
  id: string;
  task_id: string;
  trigger: "schedule" | "manual";
  scheduled_for: string;
  status: "claimed" | "running" | "ended";
  outcome: ScheduledOutcome | null;
  reason: string | null;
  attempt_count: number;
  finished_at: string | null;
  delivery_status: string | null;
  trace_id: string | null;
  hold_cause: "owner_needed" | null;
  acted_outward: boolean;
}

export const scheduledTasks = (store: Store): Records<ScheduledTask> => recordsOf(store, "scheduled_task");
export const scheduledRuns = (store: Store): Records<ScheduledRun> => recordsOf(store, "scheduled_run");

/** Whether it still goes on, or waits for a person. */
export const isOpen = ({ status }: ScheduledRun): boolean => status !== "ended";

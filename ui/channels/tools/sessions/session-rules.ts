/*
 * Holds the rules by which sessions are put into words, groups, icons and figures, shared by the
 * card and the details panel. They are plain tables and functions without state. A status is an
 * open string here, so each lookup has to allow for one it doesn't know.
 */
import type { CueKind, Tone } from "@core";
import { formatElapsed } from "@core";
import type { AgentSession } from "../../realtime";

/** In a side pane, where there is room for whole words. */
export const SESSION_STATUS_LABELS: Readonly<Record<string, { label: string; tone?: Tone }>> = {
  pending: { label: "Pending" },
  running: { label: "Running", tone: "working" },
  waiting_input: { label: "Waiting Input", tone: "attention" },
  paused: { label: "Paused", tone: "attention" },
  completed: { label: "Completed", tone: "ok" },
  failed: { label: "Failed", tone: "danger" },
  cancelled: { label: "Cancelled" },
};

export const sessionStatusLabel = (status = ""): { label: string; tone?: Tone } =>
  SESSION_STATUS_LABELS[status] ?? { label: "Pending" };

export type SessionGroup = "active" | "paused" | "completed" | "failed" | "cancelled";

const GROUPS: Readonly<Record<string, SessionGroup>> = {
  ...{ running: "active", pending: "active", waiting_input: "active" },
  ...{ paused: "paused", completed: "completed", failed: "failed", cancelled: "cancelled" },
};

/**
 * An unknown or missing status has no group; callers must handle undefined.
 */
export const sessionGroup = ({ status = "" }: AgentSession): SessionGroup | undefined => GROUPS[status];

/** What a card says of the status: a word for what one waits for, else the status itself. */
export function sessionCardStatus(status = ""): string {
  if (status === "running") return "Working";
  return status === "waiting_input" ? "Waiting" : status;
}

export const SESSION_STEP_ICONS: Readonly<Record<string, CueKind>> = {
  pending: "idle",
  running: "run",
  completed: "ok",
  failed: "err",
  skipped: "off",
  waiting_input: "review",
};

/**
 * Below a second the milliseconds stand as they are: 999 gives "999ms", while 61,000 gives "1m
 * 1s".
 */
export const formatSessionDuration = (ms: number): string => (ms < 1000 ? `${ms}ms` : formatElapsed(ms));

/**
 * Adds up the times of the steps, not the time since the start. Steps without a duration count as
 * 0.
 */
export const sessionDuration = ({ steps = [] }: AgentSession): number =>
  steps.reduce((sum, { duration_ms = 0 }) => sum + duration_ms, 0);

/**
 * The total is checked first because 0 of 0 would give NaN as the share; such a session reads "0/0
 * steps" with an empty bar.
 */
export function sessionProgress({ completed_steps: done = 0, total_steps: total = 0 }: AgentSession) {
  return { done: total > 0 ? done / total : 0, text: `${done}/${total} steps` };
}

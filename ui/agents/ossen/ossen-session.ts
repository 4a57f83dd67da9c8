/*
 * Reads the sessions out of an engine answer and words the age and state of each against a given
 * now. A time that can't be read counts as infinitely long ago, which leaves the age empty and the
 * cue idle.
 */
import { listOf, parseEngineTime, recordOf, sanitizeText, textOf } from "@core";

const MINUTE_MS = 60_000;
const TITLE_MAX = 120;

export const OSSEN_SESSIONS_SHOWN = 5;

/** A conversation with Ossen. */
export interface OssenSession {
  id: string;
  title: string;
  updatedAt: string | null;
}

export const parseOssenSessions = (answer: unknown): OssenSession[] =>
  listOf(recordOf(answer)["conversations"]).flatMap((entry) => {
    const { id, title, updated_at: updatedAt } = recordOf(entry);
    // Without an id a session can't be selected, so the entry is left out.
    if (typeof id !== "string") return [];
    return [{ id, title: sanitizeText(textOf(title) ?? "", TITLE_MAX), updatedAt: textOf(updatedAt) ?? null }];
  });

/** Minutes from an engine time until now; endless without a time. */
export function minutesSince(time: string | null, now = Date.now()): number {
  const at = parseEngineTime(time);
  // The floor of 0 covers an engine clock that runs ahead of this one.
  return at === null ? Number.POSITIVE_INFINITY : Math.max(0, (now - at) / MINUTE_MS);
}

export function sessionAgeText(time: string | null, now = Date.now()): string {
  const minutes = Math.round(minutesSince(time, now));
  if (!Number.isFinite(minutes)) return "";
  if (minutes < 1) return "just now";
  if (minutes < 60) return `${minutes}m ago`;
  // Built on the rounded minutes, as the days are on the rounded hours: 90 minutes read 2h ago and
  // 36 hours 2d ago.
  const hours = Math.round(minutes / 60);
  if (hours < 24) return `${hours}h ago`;
  const days = Math.round(hours / 24);
  return days === 1 ? "Yesterday" : `${days}d ago`;
}

export type SessionCue = { kind: "run" | "done" | "idle"; label: string };

export function sessionCue(time: string | null, isRunning: boolean, now = Date.now()): SessionCue {
  if (isRunning) return { kind: "run", label: "Running" };
  // Uses unrounded minutes, so 59.6 still counts here although its age reads 1h ago.
  if (minutesSince(time, now) < 60) return { kind: "done", label: "Active in the last hour" };
  return { kind: "idle", label: "Idle" };
}

import { dateFormat, formatElapsed, parseEngineTime } from "@core";

/** How long a step of a plan took: "940 ms", "8.4 s", "2 min 6 s". */
export function formatPlanStepDuration(ms: number): string {
  if (ms < 1000) return `${Math.round(ms)} ms`;
  if (ms < 60_000) return `${(ms / 1000).toFixed(1)} s`;
  const seconds = Math.round(ms / 1000);
  return `${Math.floor(seconds / 60)} min ${seconds % 60} s`;
}

/** How long a phase took: "51s", "2m 51s", "3h 4m". Null when one of its ends is not known. */
export function formatSegmentDuration(startedAt: string | null, endedAt: string | null): string | null {
  const [start, end] = [parseEngineTime(startedAt), parseEngineTime(endedAt)];
  if (start === null || end === null || end < start) return null;
  const ms = end - start;
  if (ms < 1000) return "<1s";
  const minutes = Math.floor(ms / 60_000);
  return minutes < 60 ? formatElapsed(ms) : `${Math.floor(minutes / 60)}h ${minutes % 60}m`;
}

const STEP_TIME = dateFormat("en-US", { hour: "2-digit", minute: "2-digit", second: "2-digit" });

export function formatStepTime(at: string | null): string | null {
  const time = parseEngineTime(at);
  return time === null ? null : STEP_TIME.format(time);
}

import { dateFormat, parseEngineTime, SHORT_DAY_TIME } from "@core";
import type { RunRecord } from "../../agents";

const CLOCK = dateFormat("en-US", { hour: "numeric", minute: "2-digit" });

/** "Mar 5, 10:00 PM"; null for what is no time. */
export function runTime(time: string | null): string | null {
  const at = parseEngineTime(time);
  return at === null ? null : SHORT_DAY_TIME.format(at);
}

export const clockTime = (at: number): string => CLOCK.format(at);

/** From the first to the last moment that is known of a run. */
export function timelineOf(run: RunRecord): { from: number; to: number } | null {
  const parts = [...run.plan, ...(run.activity?.segments ?? [])];
  const known = [
    run.completedAt,
    run.lastActivityAt,
    ...parts.flatMap(({ startedAt, endedAt }) => [startedAt, endedAt]),
  ];
  const times = known.flatMap((time) => parseEngineTime(time) ?? []);
  const starts = parts.flatMap(({ startedAt }) => parseEngineTime(startedAt) ?? []);
  const [from, to] = [Math.min(...starts), Math.max(...times)];
  return starts.length && to > from ? { from, to } : null;
}

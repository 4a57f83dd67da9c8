import { parseEngineTime, SHORT_DAY } from "@core";

/** Milliseconds of a time that the engine wrote; 0 for none. */
export const timestampMs = (time: unknown): number => parseEngineTime(typeof time === "string" ? time : null) ?? 0;

/** "Jan 2"; empty for a time that is none. */
export function formatShortDate(time: unknown): string {
  const at = timestampMs(time);
  return at ? SHORT_DAY.format(at) : "";
}

import { dateFormat } from "@core";
import { parseEngineTime } from "../../agents";

const SHORT_DATE = dateFormat("en-US", { month: "short", day: "numeric" });

/** Milliseconds of a time that the engine wrote; 0 for none. */
export const timestampMs = (time: unknown): number => parseEngineTime(typeof time === "string" ? time : null) ?? 0;

/** "Jan 2"; empty for a time that is none. */
export function formatShortDate(time: unknown): string {
  const at = timestampMs(time);
  return at ? SHORT_DATE.format(at) : "";
}

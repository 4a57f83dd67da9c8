import { cutText, dateFormat, parseEngineTime } from "@core";
import { isText } from "../wire-values";

// Control characters, and those that hide or turn text round.
const UNSEEN = /[\0-\x1f\x7f-\x9f\u200b-\u200f\u202a-\u202e\u2066-\u2069\ufeff]/g;

/** A text on one line, of at most `cap` characters; null when nothing is left. */
export function cleanReportText(value: unknown, cap: number): string | null {
  if (!isText(value)) return null;
  const text = value.replace(UNSEEN, " ").replace(/\s+/g, " ").trim();
  return text.length > cap ? `${cutText(text, cap - 1)}…` : text || null;
}

export const parseReportTimestamp = (value: unknown): string | null =>
  isText(value) && value.length <= 64 && parseEngineTime(value) !== null ? value : null;

const shownTime = dateFormat("en-US", {
  month: "short",
  day: "numeric",
  hour: "numeric",
  minute: "2-digit",
});

export const formatReportTime = (time: string): string => shownTime.format(parseEngineTime(time) ?? 0);

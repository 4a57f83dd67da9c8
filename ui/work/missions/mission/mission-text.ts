import { dateFormat, quoteUntrustedText, textOf, timeText } from "@core";

/** A text of the engine's or of an agent's, as a screen may show it. */
export const cleanText = (value: unknown, max = 2000, multiline = false): string =>
  typeof value === "string" ? quoteUntrustedText(value, max, { multiline }) : "";

/** "needs_review" as "Needs review". */
export function humanizeCode(code: unknown): string {
  const words = cleanText(code, 60).replace(/[_-]+/g, " ").trim();
  return words.charAt(0).toUpperCase() + words.slice(1).toLowerCase();
}

const MISSION_TIME = dateFormat("en-US", {
  month: "short",
  day: "numeric",
  hour: "numeric",
  minute: "2-digit",
});

/** "Mar 5, 3:07 PM"; nothing for a time that cannot be read. */
export const formatMissionTime = (time: unknown): string => timeText(MISSION_TIME, textOf(time));

/** The lines of a field in which each line is an entry. */
export const linesOf = (text: string): string[] =>
  text
    .split(/\r?\n/)
    .map((line) => line.trim())
    .filter(Boolean);

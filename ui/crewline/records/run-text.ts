import { formatElapsed, parseEngineTime, recordOf } from "@core";

/** Everything about a run comes from agents and their tools: it is cut and cleaned before anybody reads it. */

export const UNKNOWN_LABEL = "Unknown";

const UNSEEN = "\\x7f-\\x9f\\u200b-\\u200f\\u202a-\\u202e\\u2066-\\u2069";
const NOT_IN_A_NAME = new RegExp(`[\\0-\\x1f${UNSEEN}]`);
const NOT_IN_A_TEXT = new RegExp(`[\\0-\\x08\\x0b-\\x1f${UNSEEN}\\ufeff]`, "g");

/** A name or a short fact: what does not look like one is left out rather than mended. */
export function cleanShortText(value: unknown, max: number): string | undefined {
  const text = typeof value === "string" ? value.trim() : "";
  return text && text.length <= max && !NOT_IN_A_NAME.test(text) ? text : undefined;
}

export interface ClampedText {
  text?: string;
  truncated: boolean;
}

export function clampRunText(value: unknown, max: number): ClampedText {
  if (typeof value !== "string") return { truncated: false };
  const looked = 2 * max + 64;
  const text = value.slice(0, looked).replace(/\r\n?/g, "\n").replace(NOT_IN_A_TEXT, "").trim();
  if (!text) return { truncated: false };
  if (text.length <= max && value.length <= looked) return { text, truncated: false };
  return { text: `${text.slice(0, max).trimEnd()}…`, truncated: true };
}

export function boundedInt(value: unknown, min: number, max: number): number | undefined {
  const number = typeof value === "string" && /^\d{1,15}$/.test(value) ? Number(value) : value;
  if (typeof number !== "number" || !Number.isSafeInteger(number)) return undefined;
  return number >= min && number <= max ? number : undefined;
}

export function timestampText(value: unknown): string | undefined {
  const text = cleanShortText(value, 40);
  return parseEngineTime(text) !== null ? text : undefined;
}

export function jsonPreview(value: unknown, max: number): string | undefined {
  if (value === undefined || value === null) return undefined;
  try {
    return JSON.stringify(value)?.slice(0, 2 * max);
  } catch {
    return undefined;
  }
}

/** A JSON object; null for a list and all else. */
export const plainObject = (value: unknown): Record<string, unknown> | null =>
  typeof value === "object" && value !== null && !Array.isArray(value) ? recordOf(value) : null;

/** A text that is exactly of the wanted form. */
export const matching = (value: unknown, form: RegExp): string | undefined =>
  typeof value === "string" && form.test(value) ? value : undefined;

/** From its start to its end, or to now while it runs. */
export function formatRunDuration(startedAt?: string | null, completedAt?: string | null, now = Date.now()): string {
  const end = completedAt ? parseEngineTime(completedAt) : now;
  const start = parseEngineTime(startedAt);
  if (start === null || end === null || end < start) return UNKNOWN_LABEL;
  const ms = end - start;
  const [minutes, hours] = [Math.floor(ms / 60_000), Math.floor(ms / 3_600_000)];
  if (hours < 1) return formatElapsed(ms);
  return hours < 24 ? `${hours}h ${minutes % 60}m` : `${Math.floor(hours / 24)}d ${hours % 24}h`;
}

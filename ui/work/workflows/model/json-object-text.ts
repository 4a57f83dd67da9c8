import { isRecord, type UnknownRecord } from "@shared/is-record";

export type JsonObjectProblem = "unreadable" | "no-object";

const isBlankText = (text: string) => text.trim() === "";

/** What keeps a text from being a JSON object. A blank one stands for an object without fields. */
export function jsonObjectProblem(text: string): JsonObjectProblem | null {
  if (isBlankText(text)) return null;
  try {
    return isRecord(JSON.parse(text)) ? null : "no-object";
  } catch {
    return "unreadable";
  }
}

export const jsonObjectTextIsBad = (text: string): boolean => jsonObjectProblem(text) !== null;

export function parseJsonObjectText(text: string): UnknownRecord {
  if (isBlankText(text) || jsonObjectTextIsBad(text)) return {};
  const value: unknown = JSON.parse(text);
  return isRecord(value) ? value : {};
}

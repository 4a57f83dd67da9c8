import { isRecord, type UnknownRecord } from "@shared/is-record";

/** A mission is shown as far as it can be read: a field that is missing or odd takes its default. */
export const filledText = (value: unknown): string | null => (typeof value === "string" && value ? value : null);

export const countOf = (value: unknown, otherwise = 0): number =>
  typeof value === "number" && Number.isFinite(value) && value >= 0 ? Math.floor(value) : otherwise;

export const recordsIn = (value: unknown, most: number): UnknownRecord[] =>
  Array.isArray(value) ? value.slice(0, most).filter(isRecord) : [];

export const textsIn = (value: unknown, most: number): string[] =>
  Array.isArray(value) ? value.filter((entry): entry is string => filledText(entry) !== null).slice(0, most) : [];

/** The start of a text, or "" for anything else. */
export const textUpTo = (value: unknown, most: number): string =>
  typeof value === "string" ? value.slice(0, most) : "";

export const isWholeNumber = (value: unknown): value is number => Number.isSafeInteger(value) && Number(value) >= 0;

import { isRecord } from "@shared/is-record";

/** What the engine sends is looked at field by field; these say what counts as there. */
export type Fields = Record<string, unknown>;

export const asFields = (value: unknown): Fields | null => (isRecord(value) ? value : null);

export const isText = (value: unknown): value is string => typeof value === "string";

export const isFilled = (value: unknown): value is string => typeof value === "string" && value !== "";

export const filledText = (value: unknown): string | null => (isFilled(value) ? value : null);

/** A text that is more than blanks, as it is. */
export const wordsOf = (value: unknown): string | null => (isText(value) && value.trim() ? value : null);

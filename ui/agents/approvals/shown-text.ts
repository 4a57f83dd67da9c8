import { stripControlChars } from "@core";

/** These show a text in another order than the one in which it runs. */
const DIRECTION_MARKS = /[\u061C\u200E\u200F\u202A-\u202E\u2066-\u2069]/g;

/** A text from outside as it is read before a decision: in the order of its characters. */
export const shownText = (value: unknown): string => stripControlChars(value).replace(DIRECTION_MARKS, "");

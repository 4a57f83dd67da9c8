import { messageDateTimeLabel } from "@core";

/** Empty for a time that cannot be read. */
export const shownTime = (time: string | null | undefined): string => (time ? messageDateTimeLabel(time) : "");

/** The same within a sentence: "Started today at 18:00". */
export const timeInSentence = (time: string | null | undefined): string =>
  shownTime(time).replace(/^(Today|Yesterday)/, (day) => day.toLowerCase());

/*
 * Turns ISO time texts into short en-US ones, a day with its time or the time alone, and an
 * unreadable one into an empty text.
 */
import { dateFormat } from "@core";

const DAY_AND_TIME = dateFormat("en-US", { month: "short", day: "numeric", hour: "2-digit", minute: "2-digit" });
const TIME = dateFormat("en-US", { hour: "2-digit", minute: "2-digit" });

const shown = (format: typeof TIME) => (iso: string) => {
  const time = new Date(iso);
  return Number.isNaN(time.getTime()) ? "" : format.format(time);
};

export const lastUsedText = shown(DAY_AND_TIME);
export const deliveryTimeText = shown(TIME);

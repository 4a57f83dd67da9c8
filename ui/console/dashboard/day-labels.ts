import { dateFormat, timeText } from "@core";

const DAY = dateFormat("en-GB", { day: "numeric", month: "short", timeZone: "UTC" });

/** "2025-04-16" as "16 Apr". */
export const dayLabel = (date: string): string => timeText(DAY, date, date);

/** Every second day below a chart, the latest among them. Only the first one of a month names it. */
export function dayMarks(dates: readonly string[]): string[] {
  let month = "";
  return dates.map((date, place) => {
    if ((dates.length - 1 - place) % 2 !== 0) return "";
    const label = dayLabel(date);
    const [day = label, named = ""] = label.split(" ");
    if (named === month) return day;
    month = named;
    return label;
  });
}

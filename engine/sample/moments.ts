const day = 24 * 60 * 60 * 1000;

/** The id of a person of the sample. */
export const idOf = (key: string): string => `usr_${key}`;

/** By the calendar: the days on which the clocks change are shorter or longer. */
function daysBefore(days: number, now: number): Date {
  const then = new Date(now);
  then.setDate(then.getDate() - days);
  return then;
}

/** The moment that "5d 09:14", "3h" or "28m" stands for, counted back from now. */
export function momentOf(at: string, now: number): string {
  const [, count = "0", unit, hours, minutes] = /^(\d+)([dhm])(?: (\d\d):(\d\d))?$/.exec(at) ?? [];
  if (unit !== "d") return new Date(now - Number(count) * (unit === "h" ? 60 : 1) * 60_000).toISOString();
  const then = daysBefore(Number(count), now);
  then.setHours(Number(hours), Number(minutes), 0, 0);
  return then.toISOString();
}

/** A plain date so many days from now. */
export const dateIn = (days: number, now: number): string => new Date(now + days * day).toISOString().slice(0, 10);

/** "{3d}" becomes the name of the day three days ago. */
export const withDayNames = (text: string, now: number): string =>
  text.replace(/\{(\d+)d\}/g, (_, days) =>
    daysBefore(Number(days), now).toLocaleDateString("en-GB", { weekday: "long" }),
  );

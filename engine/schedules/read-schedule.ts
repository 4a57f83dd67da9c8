/*
 * Turns a person's own words into a schedule, and a schedule back into words they can confirm. The
 * text is held in a `Words` object, from which each step takes the part it recognises, so the
 * order of the steps matters. Spans and intervals come first, then repetition, dates, days and the
 * clock time. A reading counts only if nothing but filler is left at the end and the schedule
 * still has a next time. Anything else gives null, so a half-understood wish is never planned.
 */
import { nextTime, type Schedule } from "./schedule";
import { instantOf, localTimeOf } from "./zones";

/**
 * Sunday is 0, and the position in this list is the number used in `weekdays`.
 */
const dayNames = ["sunday", "monday", "tuesday", "wednesday", "thursday", "friday", "saturday"];
const monthNames = ["jan", "feb", "mar", "apr", "may", "jun", "jul", "aug", "sep", "oct", "nov", "dec"];
const partsOfDay: Record<string, string> = {
  ...{ noon: "12:00", midday: "12:00", midnight: "00:00", morning: "09:00", afternoon: "14:00" },
  ...{ evening: "18:00", tonight: "20:00", night: "20:00" },
};
/**
 * The first group holds the short name, from which `takeDays` finds the number.
 */
const dayPattern = "(sun|mon|tues?|wed(?:nes)?|thu(?:rs)?|fri|sat(?:ur)?)(?:day)?s?";
const monthPattern = "(jan|feb|mar|apr|may|jun|jul|aug|sep|oct|nov|dec)[a-z]*";
const minutesOf: Record<string, number> = { m: 1, h: 60, d: 24 * 60, w: 7 * 24 * 60 };
const day = 24 * 60 * 60_000;
const two = (number: number) => String(number).padStart(2, "0");

/** Takes what it knows out of a text. What is left at the end was not understood. */
class Words {
  constructor(private text: string) {}

  /**
   * Matches whole words only, and no piece of a clock time, since a colon on either side also
   * rules a match out. The space put in its place keeps the neighbours from growing together into
   * a new word.
   */
  take(pattern: RegExp | string): RegExpExecArray | null {
    const found = new RegExp(`(?<![\\w:])(?:${typeof pattern === "string" ? pattern : pattern.source})(?![\\w:])`).exec(
      this.text,
    );
    if (found) this.text = `${this.text.slice(0, found.index)} ${this.text.slice(found.index + found[0].length)}`;
    return found;
  }

  isUsedUp(): boolean {
    // "Every month at 9am" is read as daily at 09:00 up to here, but "month" is left over and the
    // whole text is refused.
    return !this.text.replace(/\b(at|on|in|the|a|an|and|of|every|each|next|this|once|o'clock|from|now)\b|[\s,.&]/g, "");
  }
}

/**
 * Null means that no time was named, and an empty string that one was named which no clock shows,
 * such as 25:00. The caller goes on after the first and gives up after the second.
 */
function takeTime(words: Words): string | null {
  // From the most to the least certain form. A bare number counts as an hour only after "at", so
  // "7" in "daily at 7" is a time and other numbers are left alone.
  const clock = words.take(/(\d\d?)(?::(\d\d))?\s*(am|pm)/) ?? words.take(/(\d\d?):(\d\d)/) ?? words.take(/at (\d\d?)/);
  if (!clock) {
    const part = words.take(Object.keys(partsOfDay).join("|"));
    return part ? (partsOfDay[part[0]] ?? null) : null;
  }
  const [, hour = "", minutes = "00", half] = clock;
  if (half && (Number(hour) < 1 || Number(hour) > 12)) return "";
  // 12 am gives 0 and 12 pm gives 12, because 12 % 12 is 0. For 8:15 pm it is 8 + 12, so 20:15.
  const hours = half ? (Number(hour) % 12) + (half === "pm" ? 12 : 0) : Number(hour);
  return hours < 24 && Number(minutes) < 60 ? `${two(hours)}:${minutes}` : "";
}

function takeDays(words: Words): number[] {
  if (words.take(/week ?days?|working days?|work ?days?/)) return [1, 2, 3, 4, 5];
  if (words.take(/week ?ends?/)) return [0, 6];
  const days = new Set<number>();
  // Takes one name after another until none is left. "Tues" is cut to "tue", which begins
  // "tuesday" and gives 2.
  for (let found = words.take(dayPattern); found; found = words.take(dayPattern))
    days.add(dayNames.findIndex((name) => name.startsWith(found?.[1]?.slice(0, 3) ?? "?")));
  return [...days].sort((one, other) => one - other);
}

/** A date that is named, as the UTC midnight of that day. */
function takeDate(words: Words, today: number): number | null {
  const iso = words.take(/(\d{4})-(\d\d)-(\d\d)/);
  if (iso) return dateOf(Number(iso[1]), Number(iso[2]) - 1, Number(iso[3]));
  if (words.take("tomorrow")) return today + day;
  if (words.take("today")) return today;
  // Month first, as in "March 2nd", or day first, as in "24 December". The year may be missing in
  // both.
  const named =
    words.take(`${monthPattern} (?<day>\\d\\d?)(?:st|nd|rd|th)?(?:,? (?<year>\\d{4}))?`) ??
    words.take(`(?<day>\\d\\d?)(?:st|nd|rd|th|\\.)?(?: of)? ${monthPattern}(?:,? (?<year>\\d{4}))?`);
  if (!named?.groups) return null;
  // The month's group stands in a different position in each pattern, so it is found by its
  // content.
  const month = monthNames.findIndex((name) => named.slice(1).includes(name));
  const date = (year: number) => dateOf(year, month, Number(named.groups?.day));
  if (named.groups.year) return date(Number(named.groups.year));
  // 29 February may be years away.
  const years = Array.from({ length: 9 }, (_, ahead) => new Date(today).getUTCFullYear() + ahead);
  // The first year whose date is not before today. Not a number fails the comparison, so years
  // without that day are passed over. June 31 fails in all of them and gives NaN, which differs
  // from null, where no date was named.
  return years.map(date).find((one) => one >= today) ?? Number.NaN;
}

/** Not a number for a day that the month does not have. */
function dateOf(year: number, month: number, date: number): number {
  // `Date.UTC` rolls over: June 31 becomes July 1, whose day is 1 and not 31.
  const at = new Date(Date.UTC(year, month, date));
  return at.getUTCDate() === date ? at.getTime() : Number.NaN;
}

/** Reads when something is to happen from a person's own words. Null for what it does not understand or has passed. */
export function readSchedule(text: string, timezone: string, now: number): Schedule | null {
  // "8:15 p.m." becomes "8:15 pm", so the patterns need to know only one spelling.
  const words = new Words(text.toLowerCase().replace(/([ap])\.m\.?/g, "$1m"));
  const schedule = read(words, timezone, now);
  // `nextTime` has the last word on what has passed: "today at 9am" reads well but has no next
  // time at noon.
  return schedule && words.isUsedUp() && nextTime(schedule, now) !== null ? schedule : null;
}

function read(words: Words, timezone: string, now: number): Schedule | null {
  const once = (at: number): Schedule | null => {
    // A day that no calendar has, or one so far away that none reaches it.
    const date = new Date(at);
    // `toISOString` throws for an invalid date, so this comes first. 99999999 weeks lie beyond
    // what a `Date` can hold.
    const isDate = !Number.isNaN(date.getTime());
    return isDate ? { schedule_kind: "once", schedule_value: date.toISOString(), timezone } : null;
  };
  const interval = (minutes: number): Schedule => ({
    ...{ schedule_kind: "interval", schedule_value: String(minutes), timezone },
  });

  // Before "every" is taken out below, since "every 90 minutes" needs that word to be known as an
  // interval.
  const span = words.take(/in (\d+|an?) (m|h|d|w)[a-z]*/);
  // "In an hour" has no number: `Number("an")` is NaN and falls back to 1.
  if (span) return once(now + (Number(span[1]) || 1) * (minutesOf[span[2] ?? ""] ?? 0) * 60_000);
  if (words.take(/(every )?half (an )?hour/)) return interval(30);
  if (words.take(/hourly|(every|each) hour/)) return interval(60);
  const every = words.take(/every (\d+) ?(m|h|d|w)[a-z]*/);
  // "Every 3 days at 9am" ends here as an interval of 4320 minutes, but the time is left over, so
  // `readSchedule` refuses it.
  if (every) return interval(Number(every[1]) * (minutesOf[every[2] ?? ""] ?? 0));

  const repeats = words.take(/(?:every|each)(?: other)?|daily/);
  if (repeats?.[0].endsWith("other")) return null;
  const isEveryDay = Boolean(repeats && (repeats[0] === "daily" || words.take("days?")));
  // Today by the clocks of the time zone, written as a UTC midnight. Shortly after midnight in
  // Berlin the UTC date is still the day before.
  const date = takeDate(words, Math.floor(localTimeOf(now, timezone).getTime() / day) * day);
  // A plural repeats even without "every": "Tuesdays" means each Tuesday, while "Tuesday" alone is
  // the next one.
  const plural = words.take(/(?:sun|mon|tues|wednes|thurs|fri|satur|week)days|week ?ends/);
  const days = plural ? takeDays(new Words(plural[0])) : takeDays(words);
  const time = takeTime(words);
  if (time === "") return null;

  if (repeats || plural) {
    // A fixed date can't repeat, and "every" alone says too little. "Every morning" passes,
    // because it names a time.
    if (date !== null || (!isEveryDay && days.length === 0 && time === null)) return null;
    const weekdays = days.length && days.length < 7 ? days.join(",") : null;
    return { schedule_kind: "daily", schedule_value: time ?? "09:00", timezone, weekdays };
  }
  // A day without a time means 09:00.
  const [hours = 9, minutes = 0] = time?.split(":").map(Number) ?? [];
  // From a wall clock to an instant: 09:00 on June 4 in Berlin is 07:00 UTC.
  const at = (midnight: number) => instantOf(midnight + (hours * 60 + minutes) * 60_000, timezone);
  // A date together with a day name is refused and not checked for agreement. NaN goes on to
  // `once`, which turns it into null.
  if (date !== null) return days.length ? null : once(Number.isNaN(date) ? date : at(date));
  // Several days without "every" leave open which one is meant, and with neither day nor time
  // there is nothing to plan.
  if (days.length > 1 || (days.length === 0 && time === null)) return null;
  // A time alone is the next time that clocks show it, and a day the next one of that name.
  const next = nextTime(
    {
      schedule_kind: "daily",
      schedule_value: `${two(hours)}:${two(minutes)}`,
      timezone,
      weekdays: days.join(",") || null,
    },
    now,
  );
  return next === null ? null : once(next);
}

/** The schedule in words, for the person who confirms it. */
export function describeSchedule({ schedule_kind: kind, schedule_value: value, weekdays, timezone }: Schedule): string {
  // Shown in the schedule's own time zone, so the person reads the time they asked for. The year
  // is not part of it.
  if (kind === "once")
    return new Intl.DateTimeFormat("en-US", {
      ...{ weekday: "long", month: "long", day: "numeric", hour: "numeric", minute: "2-digit", timeZone: timezone },
    }).format(new Date(value));
  if (kind === "interval") {
    // Uses the largest unit that divides evenly: 120 gives "Every 2 hours", while 90 stays "Every
    // 90 minutes".
    const minutes = Number(value);
    const [count, unit] =
      minutes % 1440 === 0
        ? [minutes / 1440, "day"]
        : minutes % 60 === 0
          ? [minutes / 60, "hour"]
          : [minutes, "minute"];
    return count === 1 ? `Every ${unit}` : `Every ${count} ${unit}s`;
  }
  if (!weekdays) return `Every day at ${value}`;
  if (weekdays === "1,2,3,4,5") return `Every weekday at ${value}`;
  // `"0,6"` becomes "Sunday and Saturday", in the order of the numbers and not of the person's
  // words.
  const names = weekdays.split(",").map((index) => {
    const name = dayNames[Number(index)] ?? "";
    return name.charAt(0).toUpperCase() + name.slice(1);
  });
  return `Every ${new Intl.ListFormat("en-US").format(names)} at ${value}`;
}

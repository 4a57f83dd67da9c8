import { parseEngineTime, type Time } from "./parse-engine-time";

export type DateFormat = Pick<Intl.DateTimeFormat, "format" | "formatToParts">;

/** Made when it is first used: the browser takes longer for the first one than for a whole sidebar. */
export function dateFormat(locale: string | undefined, options: Intl.DateTimeFormatOptions): DateFormat {
  let made: Intl.DateTimeFormat | undefined;
  const format = () => {
    made ??= new Intl.DateTimeFormat(locale, options);
    return made;
  };
  return { format: (time) => format().format(time), formatToParts: (time) => format().formatToParts(time) };
}

/** "Mar 5", and "Mar 5, 10:00 PM". */
export const SHORT_DAY = dateFormat("en-US", { month: "short", day: "numeric" });
export const SHORT_DAY_TIME = dateFormat("en-US", {
  ...{ month: "short", day: "numeric" },
  ...{ hour: "2-digit", minute: "2-digit" },
});

/** As people write it where this computer is: a day, and a day with its time. */
export const LOCAL_DATE = dateFormat(undefined, {});
export const LOCAL_DATE_TIME = dateFormat(undefined, {
  ...{ year: "numeric", month: "numeric", day: "numeric" },
  ...{ hour: "numeric", minute: "numeric", second: "numeric" },
});

/** A time as `format` writes it, or `otherwise` for what is none. */
export function timeText(format: DateFormat, time: Time | null | undefined, otherwise = ""): string {
  const at = parseEngineTime(time);
  return at === null ? otherwise : format.format(at);
}

/** Some systems name none. */
export function deviceTimeZone(): string {
  try {
    return Intl.DateTimeFormat().resolvedOptions().timeZone || "UTC";
  } catch {
    return "UTC";
  }
}

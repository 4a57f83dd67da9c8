const formats = new Map<string, Intl.DateTimeFormat>();

function formatOf(timezone: string): Intl.DateTimeFormat {
  // People may write it as they like.
  const name = timezone.toLowerCase();
  const known = formats.get(name);
  if (known) return known;
  const format = new Intl.DateTimeFormat("en-US", {
    ...{ timeZone: timezone, hourCycle: "h23", year: "numeric", month: "numeric", day: "numeric" },
    ...{ hour: "numeric", minute: "numeric", second: "numeric" },
  });
  formats.set(name, format);
  return format;
}

export function isTimeZone(timezone: string): boolean {
  try {
    return Boolean(formatOf(timezone));
  } catch {
    return false;
  }
}

/** What clocks in the zone show at an instant, as a date whose UTC fields hold it. */
export function localTimeOf(at: number, timezone: string): Date {
  const parts = formatOf(timezone).formatToParts(at);
  const part = (type: string) => Number(parts.find((known) => known.type === type)?.value);
  const days = [part("year"), part("month") - 1, part("day")] as const;
  return new Date(Date.UTC(...days, part("hour"), part("minute"), part("second")));
}

const day = 24 * 60 * 60_000;

/**
 * When clocks in the zone show a local time, given as if it were UTC. An hour that comes twice counts the first time;
 * one that is left out in spring, as much later as the clocks are put forward.
 */
export function instantOf(local: number, timezone: string): number {
  const offsetAt = (at: number) => localTimeOf(at, timezone).getTime() - at;
  const before = local - offsetAt(local - day);
  const after = local - offsetAt(local + day);
  const fits = (at: number) => localTimeOf(at, timezone).getTime() === local;
  return [before, after].sort((one, other) => one - other).find(fits) ?? before;
}

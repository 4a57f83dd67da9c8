const HAS_ZONE = /(?:z|[+-]\d{2}:?\d{2})$/i;

export type Time = string | number | Date;

/** Milliseconds of a time as the engine writes it: a text without a zone means UTC. Null when it is no time. */
export function parseEngineTime(time: Time | null | undefined): number | null {
  const isWithoutZone = typeof time === "string" && !HAS_ZONE.test(time);
  const at = new Date(isWithoutZone ? `${time.replace(" ", "T")}Z` : (time ?? Number.NaN)).getTime();
  return Number.isNaN(at) ? null : at;
}

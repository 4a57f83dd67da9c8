const HAS_ZONE = /(?:z|[+-]\d{2}:?\d{2})$/i;

/** Milliseconds of a time as the engine writes it: a text without a zone means UTC. Null when it is no time. */
export function parseEngineTime(text: string | null | undefined): number | null {
  if (!text) return null;
  const time = Date.parse(HAS_ZONE.test(text) ? text : `${text.replace(" ", "T")}Z`);
  return Number.isNaN(time) ? null : time;
}

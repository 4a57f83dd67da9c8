import { recordOf } from "../session";

export interface Merged {
  value: unknown;
  /** Others have changed the same thing in another way. */
  isClash: boolean;
}

/** For whoever is changing the same text. */
export const clashText = (what: string) =>
  `Somebody has changed the ${what} meanwhile. Saving replaces what they wrote.`;

/** A list goes by its items' ids; one without is a single thing. */
function byId(value: unknown): Map<unknown, unknown> | null {
  if (!Array.isArray(value)) return null;
  const items = new Map(value.map((item: unknown) => [recordOf(item)["id"], item]));
  return items.size === value.length && !items.has(undefined) ? items : null;
}

const isRecord = (value: unknown) => typeof value === "object" && value !== null && !Array.isArray(value);
const isSame = (one: unknown, other: unknown) => JSON.stringify(one) === JSON.stringify(other);

function mergeRecords(from: unknown, mine: unknown, now: unknown): Merged {
  const [before, own, theirs] = [recordOf(from), recordOf(mine), recordOf(now)];
  const parts = Object.keys({ ...theirs, ...own }).map(
    (name) => [name, mergeChanges(before[name], own[name], theirs[name])] as const,
  );
  return {
    value: Object.fromEntries(parts.map(([name, { value }]) => [name, value])),
    isClash: parts.some(([, { isClash }]) => isClash),
  };
}

/** The own order; what others have added comes behind what it follows with them. */
function mergeLists(from: Map<unknown, unknown>, mine: Map<unknown, unknown>, now: Map<unknown, unknown>): Merged {
  let isClash = false;
  const merged = [...mine].flatMap(([id, item]) => {
    if (!from.has(id)) return [{ id, item }];
    if (!now.has(id)) return isSame(item, from.get(id)) ? [] : [{ id, item }];
    const one = mergeChanges(from.get(id), item, now.get(id));
    isClash ||= one.isClash;
    return [{ id, item: one.value }];
  });
  let last: unknown;
  for (const [id, item] of now) {
    if (!from.has(id) && !mine.has(id)) merged.splice(merged.findIndex((one) => one.id === last) + 1, 0, { id, item });
    if (merged.some((one) => one.id === id)) last = id;
  }
  return { value: merged.map(({ item }) => item), isClash };
}

/** What one's own changes of something make of it now that others have changed it, too. In a clash the own one stays. */
export function mergeChanges(from: unknown, mine: unknown, now: unknown): Merged {
  if (isSame(mine, now) || isSame(mine, from)) return { value: now, isClash: false };
  if (isSame(now, from)) return { value: mine, isClash: false };
  const [before, own, theirs] = [byId(from), byId(mine), byId(now)];
  if (before && own && theirs) return mergeLists(before, own, theirs);
  if ([from, mine, now].every(isRecord)) return mergeRecords(from, mine, now);
  return { value: mine, isClash: true };
}

import { z } from "zod";

/** How many entries a page may have; anything that is no number asks for the usual count. */
export const limit = (usual: number, most: number) =>
  z.coerce
    .number()
    .int()
    .min(1)
    .catch(usual)
    .transform((count) => Math.min(count, most));

export const offset = z.coerce.number().int().min(0).catch(0);

export type Place = (string | number)[];

const place = z.array(z.union([z.string(), z.number()])).nullable();

export const writeCursor = (values: Place): string => Buffer.from(JSON.stringify(values)).toString("base64url");

/** The place that a cursor marks; null for none, and for one that is not ours: the list then begins anew. */
export function readCursor(cursor: string | undefined): Place | null {
  if (!cursor) return null;
  try {
    return place.catch(null).parse(JSON.parse(Buffer.from(cursor, "base64url").toString()));
  } catch {
    return null;
  }
}

function compare(left: Place, right: Place): number {
  for (const [index, value] of left.entries()) {
    const other = right[index];
    if (other === undefined || value === other) continue;
    return value < other ? -1 : 1;
  }
  return 0;
}

/**
 * One page of a list. `placeOf` gives the values that the list is sorted by, the id last. The cursor holds those of
 * the last entry and not a count, so entries may leave the list while somebody pages through it.
 */
export function pageOf<T>(
  entries: T[],
  placeOf: (entry: T) => Place,
  { direction, count, cursor }: { direction: "up" | "down"; count: number; cursor?: string },
): { page: T[]; nextCursor: string | null } {
  const sign = direction === "up" ? 1 : -1;
  const after = readCursor(cursor);
  const rest = entries
    .map((entry) => ({ entry, at: placeOf(entry) }))
    .filter(({ at }) => !after || compare(at, after) * sign > 0)
    .sort((left, right) => compare(left.at, right.at) * sign);
  const last = rest.length > count ? rest[count - 1] : undefined;
  return { page: rest.slice(0, count).map(({ entry }) => entry), nextCursor: last ? writeCursor(last.at) : null };
}

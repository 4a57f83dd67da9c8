import { holdsTooMany } from "./limits/most-values";
import { Refusal } from "./refusal";
import type { Store } from "./store";

/**
 * Keeps plain things that need no table of their own: each is one JSON record under its id, listed by the scope that
 * it belongs to (a user, a channel, an agent) in the order of `position`, oldest first.
 */
export interface Records<T extends { id: string }> {
  /** With a scope, only when it belongs there. */
  get(id: string, scope?: string): T | undefined;
  /** Those of one scope, or all. */
  list(scope?: string): T[];
  /** Those of one scope, each in a step of its own, for lists that may be long. */
  steps(scope: string): Generator<void, T[]>;
  /** The same by their ids, without those that are gone meanwhile. */
  each(ids: string[]): Generator<void, T[]>;
  /** Those that meet a condition, by the index of `schema.ts` that is made for it. */
  find(index: string, condition: string, ...values: string[]): T[];
  /** Those that hold something. */
  scopes(): string[];
  count(scope: string): number;
  /** In bytes: of all, or of those that meet a condition. */
  size(scope: string, condition?: string): number;
  /** The ones that stand last in a scope, the very last first, without reading the others. */
  newest(scope: string, most: number): T[];
  /** Removes the ones before those. */
  keepNewest(scope: string, most: number): void;
  last(scope: string): T | undefined;
  first(scope: string): T | undefined;
  /** Adds or replaces. Without a position a known record keeps its place and a new one comes last. */
  put(scope: string, record: T, position?: string): void;
  /**
   * Puts one that members write as long as they like: what a scope holds is read and sent at once, and has an end. With a
   * condition only those that meet it count.
   */
  putBounded(scope: string, record: T, most?: number, counted?: string): void;
  remove(id: string): boolean;
  /** Removes all of a scope, or so many of them. Answers how many these were. */
  clear(scope: string, most?: number): number;
}

/** Bytes that a scope of such records can hold. */
const mostInScope = 16 * 1024 * 1024;
/** Of shorter ones only the number counts: adding up their bytes takes longer than writing them. */
const countedFrom = 1000;
const mostRecords = 20_000;
export const noRoom = () => new Refusal(413, "There is no room for more here until something is deleted.");

/** To read a value takes as long as a hundred letters: a record may hold some, and more where they say something. */
const fewValues = 250;
const lettersOfValue = 10;

const ISO_LENGTH = new Date(0).toISOString().length;
let lastMoment = "";
let inLastMoment = 0;

/** After all that came before it, also within one moment. */
function nextPlace(): string {
  const now = new Date().toISOString();
  inLastMoment = now === lastMoment ? inLastMoment + 1 : 0;
  lastMoment = now;
  return inLastMoment ? `${now}${String(inLastMoment).padStart(6, "0")}` : now;
}

/** After the last one of its scope, also when the time of day has been set back since. */
function placeAfter(last: string | undefined): string {
  const now = nextPlace();
  if (last === undefined || last < now) return now;
  const at = Date.parse(last.slice(0, ISO_LENGTH));
  return Number.isNaN(at) ? now : new Date(at + 1).toISOString();
}

export function recordsOf<T extends { id: string }>(store: Store, kind: string): Records<T> {
  const parse = (row: { data: string }): T => JSON.parse(row.data);
  const lastPlace = (scope: string) =>
    store.get<{ position: string }>(
      "SELECT position FROM records WHERE kind = ? AND scope = ? ORDER BY position DESC LIMIT 1",
      kind,
      scope,
    )?.position;
  const records: Records<T> = {
    get(id, scope) {
      const row = store.get<{ data: string }>(
        "SELECT data FROM records WHERE kind = :kind AND id = :id AND (:scope IS NULL OR scope = :scope)",
        { kind, id, scope: scope ?? null },
      );
      return row && parse(row);
    },
    list(scope) {
      const rows =
        scope === undefined
          ? store.all<{ data: string }>("SELECT data FROM records WHERE kind = ? ORDER BY position, id", kind)
          : store.all<{ data: string }>(
              "SELECT data FROM records WHERE kind = ? AND scope = ? ORDER BY position, id",
              kind,
              scope,
            );
      return rows.map(parse);
    },
    *steps(scope) {
      const all = store.all<{ id: string }>(
        "SELECT id FROM records INDEXED BY records_by_scope WHERE kind = ? AND scope = ? ORDER BY position, id",
        kind,
        scope,
      );
      return yield* records.each(all.map(({ id }) => id));
    },
    *each(ids) {
      const found: T[] = [];
      for (const id of ids) {
        const record = records.get(id);
        if (record) found.push(record);
        yield;
      }
      return found;
    },
    find(index, condition, ...values) {
      const rows = store.all<{ data: string }>(
        `SELECT data FROM records INDEXED BY ${index} WHERE kind = '${kind}' AND ${condition} ORDER BY position, id`,
        ...values,
      );
      return rows.map(parse);
    },
    newest(scope, most) {
      const rows = store.all<{ data: string }>(
        "SELECT data FROM records WHERE kind = ? AND scope = ? ORDER BY position DESC, id DESC LIMIT ?",
        kind,
        scope,
        most,
      );
      return rows.map(parse);
    },
    keepNewest(scope, most) {
      store.run(
        `DELETE FROM records WHERE kind = :kind AND id IN (
           SELECT id FROM records WHERE kind = :kind AND scope = :scope ORDER BY position DESC, id DESC LIMIT -1 OFFSET :most)`,
        { kind, scope, most },
      );
    },
    last: (scope) => records.newest(scope, 1)[0],
    first(scope) {
      const row = store.get<{ data: string }>(
        "SELECT data FROM records WHERE kind = ? AND scope = ? ORDER BY position, id LIMIT 1",
        kind,
        scope,
      );
      return row && parse(row);
    },
    scopes: () =>
      store.all<{ scope: string }>("SELECT DISTINCT scope FROM records WHERE kind = ?", kind).map(({ scope }) => scope),
    count: (scope) =>
      store.get<{ held: number }>("SELECT count(*) AS held FROM records WHERE kind = ? AND scope = ?", kind, scope)
        ?.held ?? 0,
    size: (scope, condition = "TRUE") =>
      store.get<{ bytes: number | null }>(
        // By itself it would read all scopes of this kind.
        `SELECT sum(octet_length(data)) AS bytes FROM records INDEXED BY records_by_scope
         WHERE kind = ? AND scope = ? AND ${condition}`,
        kind,
        scope,
      )?.bytes ?? 0,
    put(scope, record, position) {
      store.run(
        `INSERT INTO records (kind, id, scope, position, data) VALUES (:kind, :id, :scope, :place, :data)
         ON CONFLICT DO UPDATE SET data = :data, scope = :scope, position = coalesce(:position, position)`,
        {
          kind,
          id: record.id,
          scope,
          place: position ?? placeAfter(lastPlace(scope)),
          position: position ?? null,
          data: JSON.stringify(record),
        },
      );
    },
    putBounded: (scope, record, most = mostInScope, counted) =>
      store.write(() => {
        const text = JSON.stringify(record);
        if (text.length < countedFrom) {
          if (records.count(scope) >= mostRecords && !records.get(record.id)) throw noRoom();
          return records.put(scope, record);
        }
        if (holdsTooMany(text, fewValues + text.length / lettersOfValue))
          throw new Refusal(413, "This holds too many single values.");
        const before = records.size(scope, counted);
        records.put(scope, record);
        const after = records.size(scope, counted);
        if (after > before && after > most) throw noRoom();
      }),
    remove: (id) => store.run("DELETE FROM records WHERE kind = ? AND id = ?", kind, id) > 0,
    clear: (scope, most = -1) =>
      store.run(
        `DELETE FROM records WHERE kind = :kind AND id IN (
           SELECT id FROM records WHERE kind = :kind AND scope = :scope LIMIT :most)`,
        { kind, scope, most },
      ),
  };
  return records;
}

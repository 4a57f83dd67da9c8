import type { ViewBounds } from "./bridge";
import { isRecord, type UnknownRecord } from "./is-record";

/** Takes a value that came from outside: gives it as the program may use it, or raises. */
export type Reader<T> = (value: unknown) => T;

function unfit(expected: string): never {
  throw new TypeError(`${expected} expected`);
}

const LONGEST_TEXT = 1_000_000;
const LONGEST_ID = 2_048;

export const anything: Reader<unknown> = (value) => value;
export const text =
  (longest = LONGEST_TEXT): Reader<string> =>
  (value) =>
    typeof value === "string" && value.length <= longest ? value : unfit(`a text of at most ${longest} characters`);
export const flag: Reader<boolean> = (value) => (typeof value === "boolean" ? value : unfit("true or false"));
export const number: Reader<number> = (value) => (Number.isFinite(value) ? Number(value) : unfit("a number"));
export const bytes: Reader<Uint8Array> = (value) => (value instanceof Uint8Array ? value : unfit("bytes"));
export const anyRecord: Reader<UnknownRecord> = (value) => (isRecord(value) ? value : unfit("a record"));

const MOST_LEVELS = 50;
const isWithin = (levels: number, value: unknown): boolean =>
  typeof value !== "object" ||
  value === null ||
  (levels > 0 && Object.values(value).every((item) => isWithin(levels - 1, item)));

/** For what is kept until it can be sent: nested without end it could never be written, and would hold up all after it. */
export const shallowRecord: Reader<UnknownRecord> = (value) =>
  isWithin(MOST_LEVELS, value) ? anyRecord(value) : unfit(`a record of at most ${MOST_LEVELS} levels`);

/** For what is shown and may lose its end: anything but a text counts as an empty one. */
export const cutText =
  (longest = LONGEST_TEXT): Reader<string> =>
  (value) =>
    typeof value === "string" ? value.slice(0, longest) : "";

export const filled =
  (read: Reader<string>): Reader<string> =>
  (value) =>
    read(value) || unfit("a text that is not empty");
/** A name by which something is found: of a channel, an agent, an app, a run. */
export const id = filled(text(LONGEST_ID));

export const matching =
  (pattern: RegExp, read: Reader<string>): Reader<string> =>
  (value) => {
    const found = read(value);
    return pattern.test(found) ? found : unfit(`a text like ${pattern}`);
  };

export const oneOf =
  <const Choice>(...choices: Choice[]): Reader<Choice> =>
  (value) =>
    choices.find((choice) => choice === value) ?? unfit(`one of ${choices.join(", ")}`);

export const optional =
  <T>(read: Reader<T>): Reader<T | undefined> =>
  (value) =>
    value === undefined ? undefined : read(value);
export const nullable =
  <T>(read: Reader<T>): Reader<T | null> =>
  (value) =>
    value === null ? null : read(value);

/** For what a request can do without: a value that does not fit is as good as none. */
export const orElse =
  <T, Other>(read: Reader<T>, other: Other): Reader<T | Other> =>
  (value) => {
    try {
      return read(value);
    } catch {
      return other;
    }
  };
export const either =
  <First, Second>(first: Reader<First>, second: Reader<Second>): Reader<First | Second> =>
  (value) => {
    try {
      return first(value);
    } catch {
      return second(value);
    }
  };

export const list =
  <T>(read: Reader<T>): Reader<T[]> =>
  (value) =>
    Array.isArray(value) ? value.map((item) => read(item)) : unfit("a list");
export const mapOf =
  <T>(read: Reader<T>): Reader<Record<string, T>> =>
  (value) =>
    Object.fromEntries(Object.entries(anyRecord(value)).map(([name, item]) => [name, read(item)]));

export type Fields<T> = { [Name in keyof T]-?: Reader<T[Name]> };

/** Gives the named fields and no other. */
export function record<T extends object>(fields: Fields<T>): Reader<T>;
export function record(fields: Record<string, Reader<unknown>>): Reader<UnknownRecord> {
  return (value) => {
    const given = anyRecord(value);
    const read = Object.entries(fields).map(([name, readField]) => [name, readField(given[name])] as const);
    return Object.fromEntries(read.filter(([, item]) => item !== undefined));
  };
}

/** A place on the window in whole pixels; what is missing or no number counts as 0. */
export const bounds: Reader<ViewBounds> = (value) => {
  const given = anyRecord(value);
  const whole = (name: keyof ViewBounds) => Math.round(orElse(number, 0)(given[name]));
  return { x: whole("x"), y: whole("y"), width: Math.max(0, whole("width")), height: Math.max(0, whole("height")) };
};

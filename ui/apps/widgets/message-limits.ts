export const MAX_MESSAGES = 60;
export const WINDOW_MS = 10_000;
const MAX_DEPTH = 20;
const MAX_BYTES = 64 * 1024;

const isObject = (value: unknown): value is object => typeof value === "object" && value !== null;

/** Buffers hold numbers alone, but millions of them. */
const partsOf = (value: object): unknown[] => (ArrayBuffer.isView(value) ? [] : Object.values(value));

/**
 * How many levels of objects and lists a value has; endless when it holds itself. A part that stands in many places is
 * looked at once: twenty levels of ten references to the same would else take for ever.
 */
function levelsOf(value: unknown, above: number, known: Map<object, number>): number {
  if (!isObject(value)) return 0;
  const seen = known.get(value);
  if (seen !== undefined) return seen;
  known.set(value, Number.POSITIVE_INFINITY);
  if (above >= MAX_DEPTH) return Number.POSITIVE_INFINITY;
  let deepest = 0;
  for (const part of partsOf(value)) deepest = Math.max(deepest, levelsOf(part, above + 1, known));
  known.set(value, deepest + 1);
  return deepest + 1;
}

/** What is left of the bytes after a value, which may take more of them than are counted here but never fewer. */
function bytesLeft(value: unknown, left: number): number {
  if (typeof value === "string") return left - value.length;
  if (!isObject(value)) return left;
  if (ArrayBuffer.isView(value)) return left - value.byteLength / 8;
  let rest = left - (Array.isArray(value) ? value.length : 0) - 1;
  for (const [name, part] of rest < 0 ? [] : Object.entries(value)) {
    // What has no value is not written down.
    if (part !== undefined) rest = bytesLeft(part, Array.isArray(value) ? rest : rest - name.length);
    if (rest < 0) break;
  }
  return rest;
}

/** Why a message of a widget ends the talk with it, or null. */
export function messageBreach(message: unknown): string | null {
  if (levelsOf(message, 0, new Map()) > MAX_DEPTH) return "message nesting exceeded the safety limit.";
  const tooLarge = "message exceeded the 64 KiB safety limit.";
  // A text of that length is better never made.
  if (bytesLeft(message, MAX_BYTES) < 0) return tooLarge;
  try {
    const text = JSON.stringify(message);
    if (text === undefined) return "message was not serializable.";
    return new TextEncoder().encode(text).length > MAX_BYTES ? tooLarge : null;
  } catch {
    return "message was not serializable.";
  }
}

/*
 * Turns an unknown value into a mouse, wheel or key message that holds only known fields, with
 * numbers rounded and clamped and strings cut. A bad epoch or kind gives null directly, while a
 * missing number raises further down and becomes null at the top, so a caller gets a whole message
 * or none.
 */
import { isRecord, type UnknownRecord } from "../../shared/is-record";

const MOUSE_TYPES = ["mousePressed", "mouseReleased", "mouseMoved"];
const KEY_TYPES = ["keyDown", "keyUp", "char"];
const MAX_EPOCH = 1_000_000;
const MAX_POINT = 4096;
const MAX_WHEEL = 3000;
const MAX_NAME = 32;
const MAX_TEXT = 8;
const ALL_MODIFIERS = 15;

export type ComputerInput = { t: string; epoch: number } & UnknownRecord;

/** Raises for what is no number: nobody may send half a message. */
function within(value: unknown, least: number, most: number): number {
  // Number() would turn a blank string or null into 0, a valid coordinate, so both become NaN
  // first.
  const number = typeof value === "string" && !value.trim() ? Number.NaN : Number(value ?? Number.NaN);
  if (!Number.isFinite(number)) throw new TypeError("a number is missing");
  return Math.min(Math.max(Math.round(number), least), most);
}

const cut = (value: unknown, longest: number) => (typeof value === "string" ? value.slice(0, longest) : "");

/** Builds the message anew from the fields that the cloud browser knows, or gives null. */
export function normalizeInput(message: unknown): ComputerInput | null {
  if (!isRecord(message)) return null;
  const epoch = Number(message.epoch);
  // Refused and not clamped: a changed number would name a different epoch.
  if (!Number.isInteger(epoch) || epoch < 1 || epoch > MAX_EPOCH) return null;
  try {
    return rebuilt(message, epoch);
  } catch {
    return null;
  }
}

function rebuilt(message: UnknownRecord, epoch: number): ComputerInput | null {
  // Defaults replace only undefined, so a null `dx` still raises; `dy` has none and must be given.
  const { t, type, dx = 0, modifiers = 0 } = message;
  // A function, so that key messages need no coordinates.
  const point = () => ({ x: within(message.x, 0, MAX_POINT), y: within(message.y, 0, MAX_POINT) });
  if (t === "mouse" && MOUSE_TYPES.includes(String(type)))
    return { t, type, ...point(), button: "left", clickCount: type === "mouseMoved" ? 0 : 1, epoch };
  if (t === "wheel")
    return {
      t,
      ...point(),
      dx: within(dx, -MAX_WHEEL, MAX_WHEEL),
      dy: within(message.dy, -MAX_WHEEL, MAX_WHEEL),
      epoch,
    };
  if (t !== "key" || !KEY_TYPES.includes(String(type))) return null;
  const text = cut(message.text, MAX_TEXT);
  return {
    t,
    type,
    key: cut(message.key, MAX_NAME),
    code: cut(message.code, MAX_NAME),
    ...(text && { text }),
    modifiers: within(modifiers, 0, ALL_MODIFIERS),
    epoch,
  };
}

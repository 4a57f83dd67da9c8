/*
 * Turns pointer, wheel and key events into the messages that steer the cloud browser. Positions
 * are scaled from the canvas's box on the page to the fixed picture size, so the canvas may be
 * shown at another size. The builders return lists, empty when the pointer is outside the box.
 */
import type { ComputerInputMessage } from "@shared/bridge";

/** The size of the pictures; the user's pointer is told in the same points. */
export const PICTURE = { width: 1024, height: 768 };
const MAX_WHEEL = 3000;

type Box = Pick<DOMRect, "left" | "top" | "width" | "height">;
type Pointer = Pick<MouseEvent, "clientX" | "clientY">;

export function pointIn(box: Box, { clientX, clientY }: Pointer): { x: number; y: number } | null {
  const [across, down] = [(clientX - box.left) / box.width, (clientY - box.top) / box.height];
  // Also false for a box without a size.
  if (!(across >= 0 && across <= 1 && down >= 0 && down <= 1)) return null;
  // Rounding can reach the full width or height, one past the last point: with across = 1, 1024
  // becomes 1023.
  return {
    x: Math.min(Math.round(across * PICTURE.width), PICTURE.width - 1),
    y: Math.min(Math.round(down * PICTURE.height), PICTURE.height - 1),
  };
}

export function mouseInput(type: "mousePressed" | "mouseReleased", box: Box, at: Pointer): ComputerInputMessage[] {
  const point = pointIn(box, at);
  return point ? [{ t: "mouse", type, ...point }] : [];
}

export function wheelInput(box: Box, event: Pointer & Pick<WheelEvent, "deltaY">): ComputerInputMessage[] {
  const point = pointIn(box, event);
  // Keeps the direction but limits the size: a deltaY of -5000 becomes -3000.
  const dy = Math.max(-MAX_WHEEL, Math.min(MAX_WHEEL, Math.round(event.deltaY)));
  return point ? [{ t: "wheel", ...point, dx: 0, dy }] : [];
}

type Key = Pick<KeyboardEvent, "key" | "code" | "altKey" | "ctrlKey" | "metaKey" | "shiftKey">;

export function keyInput(type: "keyDown" | "keyUp", event: Key): ComputerInputMessage[] {
  const { key, code, altKey, ctrlKey, metaKey, shiftKey } = event;
  // One bit for each modifier, so sums stay distinct: Ctrl+Shift is 2 + 8 = 10.
  const modifiers = Number(altKey) + 2 * Number(ctrlKey) + 4 * Number(metaKey) + 8 * Number(shiftKey);
  const pressed = { t: "key", key, code, modifiers };
  // Named keys such as "Enter" or "F5" are longer than one character and write nothing here; with
  // Ctrl or Meta a letter is a shortcut, not text.
  const writes = type === "keyDown" && key.length === 1 && !ctrlKey && !metaKey;
  return [{ ...pressed, type }, ...(writes ? [{ ...pressed, type: "char", text: key }] : [])];
}

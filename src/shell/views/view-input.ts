import type { Protocol } from "puppeteer-core";
import type { DevToolsSession } from "../browser/devtools";

interface Keys {
  key: string;
  code: string;
  keyCode: number;
  modifiers: number;
  isRepeat: boolean;
}

/** What a person does on a view, as the layer over the page tells it. */
export type ViewInput =
  | ["mouse", type: "mousePressed" | "mouseReleased" | "mouseMoved", at: Point, clicks: number, button: number]
  | ["wheel", at: Point, deltaX: number, deltaY: number]
  | ["key", type: "keyDown" | "keyUp", keys: Keys]
  /** Pasted, or written with an input method. */
  | ["text", text: string]
  /** Its user closed a window that the tool had opened. */
  | ["close"];

export interface Point {
  x: number;
  y: number;
  modifiers: number;
  /** All that are held, as the browser counts them. */
  buttons: number;
}

const BUTTONS: Protocol.Input.MouseButton[] = ["left", "middle", "right", "back", "forward"];
const CONTROL = 2;
const META = 4;
/** Other systems know these by the keys alone. */
const MAC_COMMANDS: { [key: string]: string } = { a: "selectAll", c: "copy", x: "cut", z: "undo" };

const SELECTED_TEXT = `(() => {
  const { activeElement: field } = document;
  const { value, selectionStart, selectionEnd, type } = field ?? {};
  if (type === "password") return "";
  return typeof value === "string" && selectionEnd > selectionStart
    ? value.slice(selectionStart, selectionEnd)
    : String(getSelection() ?? "");
})()`;

/** Gives the text that a copying key would copy, since the tool's browser has a clipboard of its own. */
export async function copiedText(session: DevToolsSession, [kind, type, keys]: ViewInput): Promise<string> {
  if (kind !== "key" || type !== "keyDown" || typeof keys !== "object" || !("key" in keys)) return "";
  if (!(keys.modifiers & (CONTROL | META)) || !/^[cx]$/i.test(keys.key)) return "";
  const { result } = await session.send("Runtime.evaluate", { expression: SELECTED_TEXT, returnByValue: true });
  return String(result.value ?? "");
}

/** The browser without a display shows no pointer, so its page is asked what it would be. */
const cursorAt = (x: number, y: number) => `(() => {
  const element = document.elementFromPoint(${x}, ${y});
  const cursor = element ? getComputedStyle(element).cursor : "auto";
  if (cursor !== "auto") return cursor.replace(/url\\([^)]*\\)[^,]*,/g, "").trim();
  return element.matches("input:not([type=button],[type=submit],[type=checkbox],[type=radio]),textarea,[contenteditable]")
    ? "text" : "default";
})()`;

export async function cursorFor(session: DevToolsSession, at: Point): Promise<string> {
  const expression = cursorAt(Number(at.x), Number(at.y));
  const { result } = await session.send("Runtime.evaluate", { expression, returnByValue: true });
  return typeof result.value === "string" ? result.value : "default";
}

export async function passOn(session: DevToolsSession, input: ViewInput): Promise<void> {
  switch (input[0]) {
    case "mouse": {
      const [, type, at, clickCount, button] = input;
      const name = type === "mouseMoved" && !at.buttons ? "none" : (BUTTONS[button] ?? "none");
      await session.send("Input.dispatchMouseEvent", { type, ...at, clickCount, button: name });
      return;
    }
    case "wheel": {
      const [, at, deltaX, deltaY] = input;
      await session.send("Input.dispatchMouseEvent", { type: "mouseWheel", ...at, deltaX, deltaY });
      return;
    }
    case "key": {
      const [, type, { key, code, keyCode, modifiers, isRepeat }] = input;
      const isTyped = key.length === 1 && !(modifiers & (CONTROL | META));
      const command = process.platform === "darwin" && modifiers & META ? MAC_COMMANDS[key.toLowerCase()] : undefined;
      await session.send("Input.dispatchKeyEvent", {
        type,
        key,
        code,
        modifiers,
        autoRepeat: isRepeat,
        windowsVirtualKeyCode: keyCode,
        text: type === "keyUp" ? undefined : key === "Enter" ? "\r" : isTyped ? key : undefined,
        commands: type === "keyDown" && command ? [command] : undefined,
      });
      return;
    }
    case "text":
      await session.send("Input.insertText", { text: input[1] });
  }
}

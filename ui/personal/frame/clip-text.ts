import { cutText, stripControlChars } from "@core";

/** A text that somebody else wrote, no longer than it has room for. */
export function clipText(value: unknown, max: number): string {
  const text = stripControlChars(value);
  return text.length > max ? `${cutText(text, max)}...` : text;
}

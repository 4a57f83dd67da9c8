/** Text from outside, fit to be shown in one line: without control characters, trimmed and cut. Null when nothing is left. */
export function displayText(value: unknown, maxChars: number): string | null {
  if (typeof value !== "string") return null;
  const text = value.replace(/[\u0000-\u001f\u007f-\u009f]/g, "").trim();
  return text ? text.slice(0, maxChars) : null;
}

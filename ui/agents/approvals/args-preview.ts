import { isRecord } from "@shared/is-record";

export const SECRET_ARG_KEY_PATTERN =
  /token|secret|password|passwd|api[_-]?key|authorization|auth|bearer|credential|private[_-]?key/i;
const REDACTED = "••• redacted •••";

/** A copy in which the values of telling keys are hidden, however deep they lie. */
export function redactSecretArgs(value: unknown): unknown {
  if (Array.isArray(value)) return value.map(redactSecretArgs);
  if (!isRecord(value)) return value;
  return Object.fromEntries(
    Object.entries(value).map(([key, field]) => [
      key,
      SECRET_ARG_KEY_PATTERN.test(key) ? REDACTED : redactSecretArgs(field),
    ]),
  );
}

function parsed(text: string): { value: unknown } | null {
  try {
    return { value: JSON.parse(text) };
  } catch {
    return null;
  }
}

/** A call's arguments or its result, to be read by the person who decides. */
export function formatArgsPreview(value: unknown): string {
  const json = typeof value === "string" ? parsed(value) : { value };
  if (!json) return String(value);
  try {
    return JSON.stringify(redactSecretArgs(json.value), null, 2) ?? "[unserializable]";
  } catch {
    return "[unserializable]";
  }
}

/** What a tool needs before it can run: an account of the user's, or an operator. */
export type ConnectionRequired =
  | { kind: "connect"; action: "connect" | "reconnect"; provider: string; providerName: string }
  | { kind: "note"; reason: "no_user" | "reapprove"; providerName: string }
  | { kind: "operator"; code: string | null };

const MAX_RESULT_TEXT = 16_384;
const MAX_PROVIDER_NAME = 80;
/**
 * One to 64 characters, the first a letter or digit, so a slash, dot or space anywhere rules the
 * id out.
 */
const PROVIDER = /^[A-Za-z0-9][A-Za-z0-9_-]{0,63}$/;
const FLAGS = ["connection_required", "operator_action_required"];
const TEXTS = ["reason", "action", "provider", "provider_name", "code"];

type Fields = Record<string, unknown>;

/** A result that was cut off is no JSON any more, yet its first fields still say what is needed. */
function searchFields(text: string): Fields {
  const flags = FLAGS.filter((name) => new RegExp(`"${name}"\\s*:\\s*true`).test(text)).map((name) => [name, true]);
  // A value counts only with its closing quote and without a backslash: a text cut off after
  // "provider":"git leaves provider undefined rather than giving half an id.
  const texts = TEXTS.map((name) => [name, new RegExp(`"${name}"\\s*:\\s*"([^"\\\\]*)"`).exec(text)?.[1]]);
  return Object.fromEntries([...flags, ...texts]);
}

function readFields(result: unknown): Fields | null {
  if (typeof result === "object" && result !== null) return { ...result };
  // Text over the limit or not starting with a brace is no structured result, so neither the
  // parser nor the search runs on it.
  if (typeof result !== "string" || result.length > MAX_RESULT_TEXT || !result.trimStart().startsWith("{")) return null;
  try {
    return JSON.parse(result);
  } catch {
    return searchFields(result);
  }
}

const textIn = (value: unknown): string | null => (typeof value === "string" && value ? value : null);

/**
 * connection_required wins when both flags are true; the operator kind is looked at only without
 * it.
 */
export function parseConnectionRequired(result: unknown): ConnectionRequired | null {
  const fields = readFields(result);
  if (!fields) return null;
  if (fields.connection_required !== true) {
    return fields.operator_action_required === true ? { kind: "operator", code: textIn(fields.code) } : null;
  }
  const provider = textIn(fields.provider);
  const providerName = textIn(fields.provider_name)?.slice(0, MAX_PROVIDER_NAME) ?? provider ?? "This tool";
  const { reason } = fields;
  if (reason === "no_user" || reason === "reapprove") return { kind: "note", reason, providerName };
  // Only the connect kind carries an id to start a connection with, so the notes above get by
  // without a valid one.
  if (!provider || !PROVIDER.test(provider)) return null;
  // Any action other than reconnect, a missing one included, counts as connect.
  return { kind: "connect", action: fields.action === "reconnect" ? "reconnect" : "connect", provider, providerName };
}

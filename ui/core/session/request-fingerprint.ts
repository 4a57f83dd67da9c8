/**
 * Turns a POST into a text that is equal for a repeat of the same action, covering approval
 * decisions and chat turns. The URL is cut down to its path and matched first; a chat body is then
 * parsed for the ids that tell one turn from another.
 */
const DECISION = /^\/api\/admin\/approvals\/[^/?#]+\/(approve|reject)$/;
const CHAT = /^\/api\/chat\/([^/?#]+)$/;

function pathOf(url: string): string {
  try {
    // The base only lets a relative path parse; host and query drop out of the result.
    return new URL(url, "http://engine").pathname;
  } catch {
    return "";
  }
}

const textOf = (record: object, field: string): string | null => {
  const value: unknown = Reflect.get(record, field);
  return typeof value === "string" ? value : null;
};

function chatTurn(slug: string, body: string): string | null {
  let turn: unknown;
  try {
    turn = JSON.parse(body);
  } catch {
    return null;
  }
  if (typeof turn !== "object" || turn === null || !("messages" in turn) || !Array.isArray(turn.messages)) return null;
  // An empty list gives undefined here, so the turn ends up without a fingerprint.
  const last: unknown = turn.messages.at(-1);
  const lastId = typeof last === "object" && last !== null ? textOf(last, "id") : null;
  if (lastId === null) return null;
  const operation = textOf(turn, "trigger") === "regenerate-message" ? "chat.regenerate" : "chat.send";
  // Missing ids become empty strings, so the later parts keep their places:
  // `chat.send|ossen|c1||m2`.
  const conversation = textOf(turn, "conversationId") ?? textOf(turn, "id") ?? "";
  return [operation, slug, conversation, textOf(turn, "messageId") ?? "", lastId].join("|");
}

/** Names an action that must not be applied twice, so that a repeat is known as the same one; null for all others. */
export function requestFingerprint(method: string | undefined, url: string, body: unknown): string | null {
  if (method?.toUpperCase() !== "POST") return null;
  const path = pathOf(url);
  const text = typeof body === "string" ? body : "";
  if (DECISION.test(path)) return ["approval.decide", path, text].join("|");
  const slug = CHAT.exec(path)?.[1];
  return slug ? chatTurn(slug, text) : null;
}

export const SLUG_RE = /^[A-Za-z0-9][A-Za-z0-9_-]{0,63}$/;
export const TICKET_RE = /^[A-Za-z0-9_-]{20,256}$/;
export const CODE_RE = /^[a-z][a-z0-9_]{0,63}$/;

const MAX_URL_CHARS = 2048;
/** Control characters, the space, the backslash and fragments have no place in such a link. */
const FORBIDDEN_RE = /[\u0000-\u0020\u007f-\u009f\\#]/;
const LINK_RE = /^qor:\/\/connections((?:\/[A-Za-z0-9_-]{1,64}){0,4})\/?(?:\?(.*))?$/i;
const ALLOWED_KEYS = ["provider", "status", "ticket", "code"];

/** The ticket is a secret that works once: it goes to the engine and nowhere else. */
export type ConnectionsLink =
  | { kind: "open"; provider: string | null }
  | { kind: "authorized"; provider: string | null; ticket: string }
  | { kind: "error"; provider: string | null; code: string };

export function isProviderSlug(slug: unknown): slug is string {
  return typeof slug === "string" && SLUG_RE.test(slug);
}

/** Where the engine sends the browser after the user has decided at the provider. */
export function connectReturnTo(slug: unknown): string | null {
  return isProviderSlug(slug) ? `qor://connections/${slug}` : null;
}

/** Anything on the machine can open such a link, so it is accepted as a whole or not at all. */
export function parseConnectionsDeepLink(url: unknown): ConnectionsLink | null {
  if (typeof url !== "string" || url.length > MAX_URL_CHARS || FORBIDDEN_RE.test(url)) return null;
  const match = LINK_RE.exec(url);
  const query = match && readQuery(match[2] ?? "");
  if (!query) return null;
  const firstSegment = match[1]?.split("/")[1];
  return readKind(query, isProviderSlug(firstSegment) ? firstSegment : null);
}

function readKind(query: Map<string, string>, pathProvider: string | null): ConnectionsLink | null {
  const provider = query.get("provider");
  const ticket = query.get("ticket");
  const code = query.get("code");
  switch (query.get("status")) {
    case undefined:
      if (ticket !== undefined || code !== undefined) return null;
      if (provider !== undefined && !isProviderSlug(provider)) return null;
      return { kind: "open", provider: provider ?? pathProvider };
    case "authorized":
      if (provider !== undefined || code !== undefined || !ticket || !TICKET_RE.test(ticket)) return null;
      return { kind: "authorized", provider: pathProvider, ticket };
    case "error":
      if (provider !== undefined || ticket !== undefined || !code || !CODE_RE.test(code)) return null;
      return { kind: "error", provider: pathProvider, code };
    default:
      return null;
  }
}

/** Each known key once, each with a value; null for any other query. */
function readQuery(query: string): Map<string, string> | null {
  const values = new Map<string, string>();
  for (const piece of query ? query.split("&") : []) {
    const equals = piece.indexOf("=");
    const key = piece.slice(0, Math.max(equals, 0));
    const value = decode(piece.slice(equals + 1));
    if (!ALLOWED_KEYS.includes(key) || values.has(key) || !value) return null;
    values.set(key, value);
  }
  return values;
}

function decode(text: string): string | null {
  try {
    return decodeURIComponent(text);
  } catch {
    return null;
  }
}

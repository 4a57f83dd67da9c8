function claims(token: string): object | null {
  try {
    const payload = (token.split(".")[1] ?? "").replaceAll("-", "+").replaceAll("_", "/");
    const bytes = Uint8Array.from(atob(payload.padEnd(Math.ceil(payload.length / 4) * 4, "=")), (c) => c.charCodeAt(0));
    const parsed: unknown = JSON.parse(new TextDecoder().decode(bytes));
    return typeof parsed === "object" ? parsed : null;
  } catch {
    return null;
  }
}

/** What the token says is shown, never trusted: the engine checks the signature and the right. */
export function decodeTokenRole(token: string): string | null {
  const read = claims(token);
  return read && "role" in read && typeof read.role === "string" ? read.role : null;
}

/** Seconds since 1970. */
export function decodeTokenExpiry(token: string): number | null {
  const read = claims(token);
  return read && "exp" in read && typeof read.exp === "number" ? read.exp : null;
}

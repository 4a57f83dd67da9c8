import { PRODUCTION_MAIL_DOMAIN } from "./origins";

const LOCAL_PART = /^[a-z0-9]([a-z0-9._-]{0,62}[a-z0-9])?$/;

export const isLocalPart = (text: string): boolean => LOCAL_PART.test(text) && !text.includes("..");

/** Somebody's mailbox. The domain that they sign in with plays no part, and neither does a tag behind "+". */
export function ownTeamAddress(user: { email?: unknown } | null): string | null {
  const email = typeof user?.email === "string" ? user.email.trim().toLowerCase() : "";
  const at = email.indexOf("@");
  if (at < 1) return null;
  const name = email.slice(0, at).split("+", 1)[0] ?? "";
  return isLocalPart(name) ? `${name}@${PRODUCTION_MAIL_DOMAIN}` : null;
}

import { replaceSelection, type TextEdit } from "./text-edit";

export type LinkCheck = { ok: true; url: string } | { ok: false; reason: string };

const MAIL_ADDRESS = /^[^\s@,]+@[^\s@,]+\.[^\s@,]+$/;

function decoded(text: string): string | null {
  try {
    return decodeURIComponent(text);
  } catch {
    return null;
  }
}

/** Why an address cannot be a link, in words for the user. */
function refusal(url: string): string | null {
  if (!url) return "Enter a link.";
  if (/[\s\u0000-\u001f\u007f<>"\\]/.test(url)) return "The link contains characters that are not allowed.";
  if (/%(?![\da-f]{2})/i.test(url)) return "The link has a broken % escape.";
  if (!URL.canParse(url)) return "Start the link with https://, http:// or mailto:.";
  const { protocol, pathname, hostname, username, password } = new URL(url);
  if (protocol === "mailto:") {
    return MAIL_ADDRESS.test(decoded(pathname) ?? "") ? null : "Enter a valid email address after mailto:.";
  }
  if (protocol !== "http:" && protocol !== "https:") return "Only https://, http:// and mailto: links are allowed.";
  if (!hostname) return "The link needs a host name.";
  return username || password ? "Links with a user name or password are not allowed." : null;
}

export function validateLinkUrl(text: string): LinkCheck {
  const url = text.trim();
  try {
    const reason = refusal(url);
    return reason ? { ok: false, reason } : { ok: true, url };
  } catch {
    return { ok: false, reason: "Enter a valid link." };
  }
}

/** Puts a link in place of the selection; null when the address is none. */
export function buildMarkdownLink(edit: TextEdit, label: string, link: string): TextEdit | null {
  const checked = validateLinkUrl(link);
  if (!checked.ok) return null;
  const { url } = checked;
  const shown = (label.trim() || url).replace(/\s+/g, " ").replace(/[\\[\]]/g, "\\$&");
  const address = url.replaceAll("(", "%28").replaceAll(")", "%29");
  return replaceSelection(edit, `[${shown}](${address})`);
}

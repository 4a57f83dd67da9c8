import { sanitizeText } from "@core";
import { type ChannelMessage, withoutTrailingMarks } from "../record";
import { timestampMs } from "./engine-dates";

export const CHANNEL_LINKS_MAX = 200;

const MAX_TEXT = 20_000;
const MAX_URL = 2000;
const MAX_LABEL = 120;
const MAX_AUTHOR = 80;
const LINK = /https?:\/\/[^\s<>()[\]"'`]+/gi;

/** A web address that somebody has posted. */
export interface ChannelLink {
  url: string;
  /** Without "www.". */
  host: string;
  label: string;
  authorName: string;
  createdAt: string;
  messageId: string;
}

const hostOf = (url: URL) => url.hostname.replace(/^www\./i, "");

/** The address as browsers write it; null for one that cannot be opened or brings a password. */
export function safeHttpUrl(text: string): URL | null {
  const address = text.replace(/[\0-\x1f\x7f]/g, "").trim();
  if (!address || address.length > MAX_URL || !URL.canParse(address)) return null;
  const url = new URL(address);
  const isWeb = url.protocol === "http:" || url.protocol === "https:";
  return isWeb && !url.username && !url.password && url.hostname ? url : null;
}

const linksIn = (content: string): URL[] =>
  Array.from(content.slice(0, MAX_TEXT).matchAll(LINK), ([link]) => safeHttpUrl(withoutTrailingMarks(link))).filter(
    (url) => url !== null,
  );

export const firstLinkHost = (content: string): string | undefined => {
  const first = linksIn(content)[0];
  return first && hostOf(first);
};

type LinkingMessage = Pick<ChannelMessage, "id" | "content" | "authorName" | "createdAt">;

/** The addresses in a channel's messages, newest first. One that was posted again belongs to the later message. */
export function extractChannelLinks(messages: readonly LinkingMessage[]): ChannelLink[] {
  const links = new Map<string, ChannelLink>();
  for (const { id: messageId, content, authorName: name, createdAt } of messages) {
    const authorName = sanitizeText(name, MAX_AUTHOR).trim() || "Unknown";
    for (const url of linksIn(content)) {
      const known = links.get(url.href);
      if (known && timestampMs(known.createdAt) >= timestampMs(createdAt)) continue;
      const host = hostOf(url);
      const label = sanitizeText(host + (url.pathname === "/" ? "" : url.pathname), MAX_LABEL);
      links.set(url.href, { url: url.href, host, label, authorName, createdAt, messageId });
    }
  }
  return [...links.values()]
    .sort((a, b) => timestampMs(b.createdAt) - timestampMs(a.createdAt))
    .slice(0, CHANNEL_LINKS_MAX);
}

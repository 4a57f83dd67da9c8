import { stripControlChars } from "@core";
import type { ChannelMessage } from "./message";

const ATTACHMENT_TOKEN = /\[attachment:att_[A-Za-z0-9_-]+\]/g;

export const withoutAttachmentTokens = (content: string): string => content.replace(ATTACHMENT_TOKEN, "");

/** Only the files that a message brings, as its text names them. */
export const attachmentTokensOf = (content: string): string => (content.match(ATTACHMENT_TOKEN) ?? []).join(" ");

export const attachmentIdsOf = (content: string): string[] =>
  (content.match(ATTACHMENT_TOKEN) ?? []).map((token) => token.slice("[attachment:".length, -1));

/** A message's text as it is shown: its files stand below it. */
export const cleanMessageText = (content: string): string =>
  withoutAttachmentTokens(stripControlChars(content))
    .replace(/(?<![ \t])[ \t]+\n/g, "\n")
    .replace(/\n{3,}/g, "\n\n")
    .trim();

/** A message's words where its files don't show. */
export const messageWords = (content: string): string =>
  cleanMessageText(content) || (attachmentIdsOf(content).length > 0 ? "Sent a file" : "");

/** What a message that only brings files is called by. */
export const fileNamesOf = ({ attachments = [] }: Pick<ChannelMessage, "attachments">): string =>
  attachments.map(({ fileName }) => fileName).join(", ");

/** An address in a text without what ends the sentence or the formatting around it. */
export const withoutTrailingMarks = (address: string): string => address.replace(/(?<![.,;:!?*_~])[.,;:!?*_~]+$/, "");

/** A message without the marks of its formatting, for lists that only hint at it. */
export const withoutFormatting = (content: string): string =>
  content
    .replace(/```\w*/g, " ")
    .replace(/\[([^[\]]*)\]\([^()\s]*\)/g, "$1")
    .replace(/(\*\*|~~|\*|`)(?=\S)([^*~`]*)(?<=\S)\1/g, "$2")
    .replace(/(?<!\w)_(?=\S)([^_]*)(?<=\S)_(?!\w)/g, "$1");

/** What opens a heading, a quote or an item of a list. */
const LINE_MARKS = /^(?:\s*(?:#{1,6}|>|[-*+]|\[[ xX]\])\s)+/;

/** The first line of a message that says something, as a title: without marks. */
export const titleLineOf = (content: string): string =>
  withoutFormatting(cleanMessageText(content))
    .split("\n")
    .map((line) => line.replace(LINE_MARKS, "").trim())
    .find(Boolean) ?? "";

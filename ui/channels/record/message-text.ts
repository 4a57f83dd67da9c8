import { stripControlChars } from "@core";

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

/** An address in a text without what ends the sentence or the formatting around it. */
export const withoutTrailingMarks = (address: string): string => address.replace(/(?<![.,;:!?*_~])[.,;:!?*_~]+$/, "");

/** A message without the marks of its formatting, for lists that only hint at it. */
export const withoutFormatting = (content: string): string =>
  content
    .replace(/```\w*/g, " ")
    .replace(/\[([^[\]]*)\]\([^()\s]*\)/g, "$1")
    .replace(/(\*\*|~~|\*|`)(?=\S)([^*~`]*)(?<=\S)\1/g, "$2")
    .replace(/(?<!\w)_(?=\S)([^_]*)(?<=\S)_(?!\w)/g, "$1");

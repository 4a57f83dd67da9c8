import { withoutTrailingMarks } from "../record";

const WEB_ADDRESS = /https?:\/\/[^\s<>)"',`]+/g;

export const isHumanAuthorType = (authorType: string): boolean => !["agent", "system", "bot"].includes(authorType);

/** The web addresses of a text, each once. */
export const unfurlUrlsOf = (text: string): string[] => [
  ...new Set(Array.from(text.matchAll(WEB_ADDRESS), ([address]) => withoutTrailingMarks(address))),
];

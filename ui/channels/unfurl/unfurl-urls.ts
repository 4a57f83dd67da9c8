const WEB_ADDRESS = /https?:\/\/[^\s<>)"',`]+/g;
/** What ends a sentence or a piece of markup rather than the address in it. */
const TRAILING = /[.,;:!?*_~]+$/;

export const isHumanAuthorType = (authorType: string): boolean => !["agent", "system", "bot"].includes(authorType);

/** The web addresses of a text, each once. */
export const unfurlUrlsOf = (text: string): string[] => [
  ...new Set(Array.from(text.matchAll(WEB_ADDRESS), ([address]) => address.replace(TRAILING, ""))),
];

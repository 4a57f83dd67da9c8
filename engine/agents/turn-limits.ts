import type { Said } from "./agent-mind";

/** Turns of one person under way at once, also those that wait for an answer: each keeps what it was given. */
export const mostOpen = 100;
/** In channels, where nothing makes room for the next while a question is left aside. */
export const mostOpenInChannels = 500;

export const tooManyOpen = "So many agents wait for you that no other can begin. Answer or stop one of them.";

/** In letters. No agent could take in more. */
export const longestGiven = 200_000;

export const lettersIn = (history: Said[]): number => history.reduce((sum, { text }) => sum + text.length, 0);

/** The newest part of what was said before. */
export function withinReach(history: Said[]): Said[] {
  let length = 0;
  const tooFar = history.findLastIndex(({ text }) => {
    length += text.length;
    return length > longestGiven;
  });
  return history.slice(tooFar + 1);
}

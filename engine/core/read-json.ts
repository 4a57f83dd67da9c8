const HALF_LETTER = /\p{Surrogate}/gu;
const mayHoldHalves = /\\ud[89a-f]/i;

const withWholeLetters = (_: string, value: unknown): unknown =>
  typeof value === "string" ? value.replace(HALF_LETTER, "\ufffd") : value;

/**
 * What somebody has sent. Half of a letter pair is no letter: written down again it takes six times the room, one by one,
 * whenever somebody reads it.
 */
export const readJson = (text: string): unknown =>
  JSON.parse(text, mayHoldHalves.test(text) ? withWholeLetters : undefined);

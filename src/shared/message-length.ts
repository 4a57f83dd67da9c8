/** In characters: the engine takes no longer message, and closes the socket on which something far longer comes. */
export const LONGEST_MESSAGE = 100_000;

export const tooLongWords = (text: string): string | null =>
  text.length > LONGEST_MESSAGE
    ? `This message is too long: ${text.length.toLocaleString("en")} characters, and ${LONGEST_MESSAGE.toLocaleString("en")} are the most.`
    : null;

/** In characters: the engine takes no longer message, and closes the socket on which something far longer comes. */
export const LONGEST_MESSAGE = 100_000;

/** How long a text or frame may be on its way on the slowest line that anybody works on. Its answer may come so much later. */
export const timeToSend = (sent: unknown): number => Math.floor(JSON.stringify(sent ?? "").length / 1000) * 2000;

/** What a picture adds to the text when it is uploaded. */
const PICTURE_REFERENCE = `\n[attachment:att_${"0".repeat(32)}]`;

/** All readers are sent the names of all of them with each look at the channel. */
export const MOST_FILES = 100;

export function tooLongWords(text: string, pictures = 0): string | null {
  if (pictures > MOST_FILES) return `A message takes up to ${MOST_FILES} files.`;
  const length = text.length + pictures * PICTURE_REFERENCE.length;
  return length > LONGEST_MESSAGE
    ? `This message is too long: ${length.toLocaleString("en")} characters, and ${LONGEST_MESSAGE.toLocaleString("en")} are the most.`
    : null;
}

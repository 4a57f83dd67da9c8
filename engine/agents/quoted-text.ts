/** A text that somebody else wrote, for an agent to read: each line is marked, so that none passes for an instruction. */
export const quotedText = (text: string): string =>
  text
    .split(/\r\n?|[\n\v\f\u0085\u2028\u2029]/)
    .map((line) => `> ${line}`)
    .join("\n");

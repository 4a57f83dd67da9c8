/** Pages show no more of a block, so a long text stands in several, cut between lines or words where there are any. */
const pieces = /[\s\S]{1,3000}(?=\n|$)|[\s\S]{1,3000}(?=\s)|[\s\S]{1,3000}/g;

/** A text as blocks, whose markup knows less than a message's and writes it otherwise. */
export const sectionsOf = (text: string): { type: "section"; text: string }[] =>
  (text.match(pieces) ?? []).map((piece) => ({
    type: "section",
    text: piece
      .replace(/\*\*([^*\n]{1,500})\*\*/g, "*$1*")
      .replace(/\[([^[\]\n]{1,500})\]\((https?:[^\s()<>|]{1,2000})\)/g, "<$2|$1>")
      .trim(),
  }));

/** A text as a block, whose markup knows less than a message's and writes it otherwise. */
export function sectionOf(text: string): { type: "section"; text: string } {
  const marked = text
    .replace(/\*\*([^*\n]{1,500})\*\*/g, "*$1*")
    .replace(/\[([^[\]\n]{1,500})\]\((https?:[^\s()<>|]{1,2000})\)/g, "<$2|$1>");
  return { type: "section", text: marked.slice(0, 3000) };
}

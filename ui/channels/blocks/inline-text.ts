export type InlinePart =
  { type: "plain" | "bold" | "code" | "struck"; text: string } | { type: "link"; text: string; url: string };

/** `*bold*`, code between back quotes, `<address|label>` and `~struck~`, each within one line and none inside another. */
const MARKED = /\*([^\n]+?)\*|`([^\n]+?)`|<([^<|>\n]+)\|([^>\n]{1,2000})>|~([^\n]+?)~/g;

/** A channel full of texts with nothing but links would else stop the window. */
const MOST_MARKED = 50;

/** The parts of a text of the block kit, which has a small markup of its own. What is beyond stands there as written. */
export function inlineParts(text: string): InlinePart[] {
  const parts: InlinePart[] = [];
  let end = 0;
  let marked = 0;
  for (const match of text.matchAll(MARKED)) {
    if (++marked > MOST_MARKED) break;
    const [whole, bold, code, url, label, struck] = match;
    if (match.index > end) parts.push({ type: "plain", text: text.slice(end, match.index) });
    if (bold) parts.push({ type: "bold", text: bold });
    else if (code) parts.push({ type: "code", text: code });
    else if (struck) parts.push({ type: "struck", text: struck });
    else if (url && label) parts.push({ type: "link", text: label, url });
    end = match.index + whole.length;
  }
  if (end < text.length) parts.push({ type: "plain", text: text.slice(end) });
  return parts;
}

/** A browser takes seconds to type a thousand lines, yet inserts them at once as markup. It leaves out the last break. */
const asMarkup = (lines: string) =>
  lines.replaceAll("&", "&amp;").replaceAll("<", "&lt;").replace(/\n$/, "\n\n").replaceAll("\n", "<br>");

/** Writes in the focused box for several lines as if the user had typed: the box can undo it, and its change handling runs. */
export function typeText(text: string): void {
  if (text.includes("\n")) document.execCommand("insertHTML", false, asMarkup(text));
  else document.execCommand("insertText", false, text);
}

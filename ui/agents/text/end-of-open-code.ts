/** Behind the marks of quotes and lists, in which code may stand too. */
const OPENING = /^([ \t>*+\-\d.)]*)(`{3,}(?=[^`]*$)|~{3,})/;
const CLOSING = /^([ \t>]*)(`{3,}|~{3,})[ \t]*$/;
/** Marks that stand further in than the code itself belong to it. */
const FURTHER_IN = 3;
/** A line that matters here says so in its first letters. */
const LOOKED_AT = 200;

interface OpenCode {
  around: string;
  marks: string;
}

function closes(line: string, { around, marks }: OpenCode): boolean {
  const [, before = "", found = ""] = CLOSING.exec(line) ?? [];
  return found.startsWith(marks) && before.length <= around.length + FURTHER_IN;
}

/** Code ends with the quote or the point of a list that it stands in. */
function leaves(line: string, { around }: OpenCode): boolean {
  const before = /^[ \t>]*/.exec(line)?.[0] ?? "";
  if (around.includes(">")) return !before.includes(">");
  return /\S/.test(around) && line.trim() !== "" && before.length < around.length;
}

/** Where the code ends in whose middle a place lies, or the place itself. */
export function endOfOpenCode(text: string, place: number): number {
  let code: OpenCode | undefined;
  for (let start = 0; start < text.length; ) {
    const end = text.indexOf("\n", start) + 1 || text.length;
    const line = text.slice(start, Math.min(end, start + LOOKED_AT)).trimEnd();
    if (code && leaves(line, code)) {
      if (start > place) return start;
      code = undefined;
    }
    if (!code) {
      if (start >= place) return place;
      const [, around = "", marks] = OPENING.exec(line) ?? [];
      if (marks) code = { around, marks };
    } else if (closes(line, code)) {
      if (end > place) return end;
      code = undefined;
    }
    start = end;
  }
  return code ? text.length : place;
}

import { diffLines } from "../../../agents";

/** Lines `from` up to `to` of the common text, and what stands there now. */
interface Hunk {
  from: number;
  to: number;
  lines: string[];
}

function hunksOf(base: string, now: string): Hunk[] {
  const hunks: Hunk[] = [];
  let at = 0;
  let open: Hunk | null = null;
  for (const { op, text } of diffLines(base, now)) {
    if (op === "same") {
      open = null;
      at++;
      continue;
    }
    if (!open) {
      open = { from: at, to: at, lines: [] };
      hunks.push(open);
    }
    if (op === "add") open.lines.push(text);
    else open.to = ++at;
  }
  return hunks;
}

/** A call takes only so many arguments, and a text can have a million lines. */
function append(lines: string[], ...more: readonly (readonly string[])[]): void {
  for (const part of more) for (const line of part) lines.push(line);
}

/** The lines `from` up to `to` as one side has them. */
function sideOf(base: readonly string[], hunks: readonly Hunk[], from: number, to: number): string[] {
  const lines: string[] = [];
  let at = from;
  for (const hunk of hunks) {
    append(lines, base.slice(at, hunk.from), hunk.lines);
    at = hunk.to;
  }
  return [...lines, ...base.slice(at, to)];
}

const lengthOf = (lines: readonly string[]) => lines.reduce((sum, line) => sum + line.length + 1, 0);

/** Whether all that one side added stands among what the other did, in this order. */
function holds(all: readonly string[], part: readonly string[]): boolean {
  let at = 0;
  return part.every((line) => {
    if (!line.trim()) return true;
    at = all.indexOf(line, at) + 1;
    return at > 0;
  });
}

/** Where both changed the same lines, both versions stay, which is a clash; what both only added is none. */
export function mergeContents(base: string, mine: string, theirs: string): { content: string; clashAt: number | null } {
  if (theirs === base || theirs === mine) return { content: mine, clashAt: null };
  if (mine === base) return { content: theirs, clashAt: null };
  const lines = base.split(/\r?\n/);
  const sides = [hunksOf(base, theirs), hunksOf(base, mine)] as const;
  const merged: string[] = [];
  let clashAt: number | null = null;
  let at = 0;
  for (;;) {
    const from = Math.min(...sides.map((hunks) => hunks[0]?.from ?? Number.POSITIVE_INFINITY));
    if (from === Number.POSITIVE_INFINITY) break;
    append(merged, lines.slice(at, from));
    // All changes that touch each other, of either side, are one place.
    const place: [Hunk[], Hunk[]] = [[], []];
    let to = from;
    for (let grows = true; grows; ) {
      grows = false;
      for (const [side, hunks] of sides.entries()) {
        const next = hunks[0];
        if (!next || !(next.from < to || next.from === from)) continue;
        hunks.shift();
        place[side]?.push(next);
        to = Math.max(to, next.to);
        grows = true;
      }
    }
    const their = sideOf(lines, place[0], from, to);
    const own = sideOf(lines, place[1], from, to);
    const isNew = !lines.slice(from, to).some((line) => line.trim());
    if (!place[1].length || their.join("\n") === own.join("\n")) append(merged, their);
    else if (!place[0].length || (isNew && holds(own, their))) append(merged, own);
    else if (isNew && holds(their, own)) append(merged, their);
    else {
      const start = lengthOf(merged);
      append(merged, their, own);
      if (!isNew) clashAt ??= start;
    }
    at = to;
  }
  return { content: [...merged, ...lines.slice(at)].join("\n"), clashAt };
}

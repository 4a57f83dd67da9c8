export interface DiffLine {
  op: "same" | "add" | "del";
  text: string;
}

/** Above it, the table would take too long and too much memory. */
const PAIRS_MAX = 4_000_000;

const linesOf = (text: string): string[] => text.split(/\r?\n/);
const all = (op: DiffLine["op"], lines: readonly string[]): DiffLine[] => lines.map((text) => ({ op, text }));

/** What became of a text, line by line: as much as possible stays. */
export function diffLines(before: string, after: string): DiffLine[] {
  const old = linesOf(before);
  const now = linesOf(after);
  // Most of a long text stays as it is: only what lies between is compared.
  const shorter = Math.min(old.length, now.length);
  let head = 0;
  while (head < shorter && old[head] === now[head]) head++;
  let tail = 0;
  while (tail < shorter - head && old.at(-1 - tail) === now.at(-1 - tail)) tail++;
  const end = old.length - tail;
  return [
    ...all("same", old.slice(0, head)),
    ...diffMiddle(old.slice(head, end), now.slice(head, now.length - tail)),
    ...all("same", old.slice(end)),
  ];
}

function diffMiddle(old: readonly string[], now: readonly string[]): DiffLine[] {
  if (old.length * now.length > PAIRS_MAX) return [...all("del", old), ...all("add", now)];

  // At (i, j): how many lines the rests of both texts have in common.
  const width = now.length + 1;
  const common = new Uint32Array((old.length + 1) * width);
  const at = (i: number, j: number) => common[i * width + j] ?? 0;
  for (let i = old.length - 1; i >= 0; i--)
    for (let j = now.length - 1; j >= 0; j--)
      common[i * width + j] = old[i] === now[j] ? at(i + 1, j + 1) + 1 : Math.max(at(i + 1, j), at(i, j + 1));

  const lines: DiffLine[] = [];
  let i = 0;
  let j = 0;
  while (i < old.length && j < now.length) {
    if (old[i] === now[j]) {
      lines.push(...all("same", old.slice(i, i + 1)));
      i++;
      j++;
    } else if (at(i + 1, j) >= at(i, j + 1)) lines.push(...all("del", old.slice(i, ++i)));
    else lines.push(...all("add", now.slice(j, ++j)));
  }
  return [...lines, ...all("del", old.slice(i)), ...all("add", now.slice(j))];
}

export const diffSummary = (lines: readonly DiffLine[]): { added: number; removed: number } => ({
  added: lines.filter(({ op }) => op === "add").length,
  removed: lines.filter(({ op }) => op === "del").length,
});

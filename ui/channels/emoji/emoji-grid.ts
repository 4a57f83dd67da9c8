export const EMOJI_COLUMNS = 9;
const PAGE_ROWS = 5;

/** Rows of cell indexes that run on from section to section; each section begins a row. */
export function gridRows(sectionSizes: readonly number[], columns = EMOJI_COLUMNS): number[][] {
  const rows: number[][] = [];
  let next = 0;
  for (const size of sectionSizes) {
    for (const end = next + size; next < end; next += rows.at(-1)!.length) {
      rows.push(Array.from({ length: Math.min(columns, end - next) }, (_, at) => next + at));
    }
  }
  return rows;
}

/** The cell that a key leads to. Upwards out of the first row lies the search field. */
export function moveInEmojiGrid(rows: readonly (readonly number[])[], index: number, key: string): number | "search" {
  const at = rows.findIndex((row) => row.includes(index));
  const row = rows[at];
  if (!row) return "search";
  const column = row.indexOf(index);
  const last = rows.at(-1)!.at(-1)!;
  const vertical = (by: number) => {
    if (at === 0 && by < 0) return "search";
    const target = rows[Math.max(0, Math.min(at + by, rows.length - 1))]!;
    return target[Math.min(column, target.length - 1)]!;
  };
  switch (key) {
    case "ArrowLeft":
      return Math.max(0, index - 1);
    case "ArrowRight":
      return Math.min(last, index + 1);
    case "ArrowUp":
      return vertical(-1);
    case "ArrowDown":
      return vertical(1);
    case "PageUp":
      return vertical(-PAGE_ROWS);
    case "PageDown":
      return vertical(PAGE_ROWS);
    case "Home":
      return row[0]!;
    case "End":
      return row.at(-1)!;
    default:
      return index;
  }
}

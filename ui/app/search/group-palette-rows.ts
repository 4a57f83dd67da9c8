export interface PaletteRowGroup<R> {
  group: string;
  /** `index` counts all rows. */
  rows: { row: R; index: number }[];
}

/** Rows that follow each other and have the same group, together. */
export function groupPaletteRows<R extends { group: string }>(rows: readonly R[]): PaletteRowGroup<R>[] {
  const groups: PaletteRowGroup<R>[] = [];
  for (const [index, row] of rows.entries()) {
    if (groups.at(-1)?.group !== row.group) groups.push({ group: row.group, rows: [] });
    groups.at(-1)?.rows.push({ row, index });
  }
  return groups;
}
